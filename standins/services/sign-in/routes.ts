import { bearer, fields, type Incoming, type Reply, text } from '../http';
import { GoogleSignIn } from './google';
import { describeUser, type Sessions } from './sessions';
import type { Tokens } from './tokens';
import { newUser, type User, type Users } from './users';

const MIN_PASSWORD_LENGTH = 8;
const EMAILS_AN_HOUR = 30;
const HOUR_MS = 60 * 60 * 1000;

interface SignInParts {
  users: Users;
  tokens: Tokens;
  sessions: Sessions;
  log: (line: string) => void;
}

/** The sign-in service: what its official client calls under /auth/v1. */
export function createSignInRoutes({ users, tokens, sessions, log }: SignInParts) {
  const google = new GoogleSignIn(users);
  let sentAt: number[] = [];

  async function withPassword({ email, password }: Record<string, unknown>): Promise<Reply> {
    const user = users.find(text(email));
    if (!user || !(await users.hasPassword(user, text(password)))) {
      return refuse(400, 'invalid_credentials', 'Invalid login credentials');
    }
    if (!user.confirmedAt) return refuse(400, 'email_not_confirmed', 'Email not confirmed');
    return { status: 200, body: await sessions.start(user) };
  }

  async function withRefreshToken(body: Record<string, unknown>): Promise<Reply> {
    const result = await sessions.refresh(text(body.refresh_token));
    if (result === 'unknown') return refuseRefresh();
    if (result === 'used') {
      return refuse(400, 'refresh_token_already_used', 'Invalid Refresh Token: Already Used');
    }
    return { status: 200, body: result };
  }

  async function withGoogleCode(body: Record<string, unknown>): Promise<Reply> {
    const result = google.redeem(text(body.auth_code), text(body.code_verifier));
    if (result === 'unknown') {
      return refuse(404, 'flow_state_not_found', 'Invalid flow state, no valid flow state found');
    }
    if (result === 'wrong-verifier') {
      const message = 'code challenge does not match previously saved code verifier';
      return refuse(400, 'bad_code_verifier', message);
    }
    return { status: 200, body: await sessions.start(result) };
  }

  async function signUp(body: Record<string, unknown>): Promise<Reply> {
    const email = text(body.email);
    const password = text(body.password);
    if (!/^\S+@\S+\.\S+$/.test(email)) {
      return refuse(400, 'validation_failed', 'Unable to validate email address: invalid format');
    }
    if (password.length < MIN_PASSWORD_LENGTH) {
      const message = `Password should be at least ${MIN_PASSWORD_LENGTH} characters.`;
      return refuse(422, 'weak_password', message, { weak_password: { reasons: ['length'] } });
    }
    let user = users.find(email);
    // Who has an account is nobody's business: the answer looks like a new user's, but for one thing.
    if (user?.confirmedAt)
      return {
        status: 200,
        body: {
          ...describeUser(newUser(email, { provider: 'email', metadata: {} })),
          identities: [],
        },
      };
    user ??= await users.add(email, { provider: 'email', metadata: {} });
    user.metadata = fields(body.data);
    await users.setPassword(user, password);
    return sendCode(user) ?? { status: 200, body: describeUser(user) };
  }

  async function verifyCode(body: Record<string, unknown>): Promise<Reply> {
    const user = users.find(text(body.email));
    const isRight = user?.code?.digits === text(body.token) && user.code.expiresAt > Date.now();
    if (!user || !isRight) {
      return refuse(403, 'otp_expired', 'Token has expired or is invalid');
    }
    users.confirm(user);
    return { status: 200, body: await sessions.start(user) };
  }

  /** Answers alike for every address, so that it tells nobody who has an account. */
  async function resendCode(body: Record<string, unknown>): Promise<Reply> {
    const user = users.find(text(body.email));
    const refusal = user && !user.confirmedAt ? sendCode(user) : undefined;
    return refusal ?? { status: 200, body: {} };
  }

  /** Answers why no code was sent, if so. */
  function sendCode(user: User): Reply | undefined {
    const now = Date.now();
    sentAt = sentAt.filter((time) => time > now - HOUR_MS);
    if (sentAt.length >= EMAILS_AN_HOUR) {
      return refuse(429, 'over_email_send_rate_limit', 'email rate limit exceeded');
    }
    sentAt.push(now);
    log(`E-mail to ${user.email}: your Tindral code is ${users.newCode(user)}`);
  }

  async function forUser(incoming: Incoming): Promise<Reply> {
    const claims = await tokens.readAccess(bearer(incoming.request));
    const user = claims && users.get(claims.userId);
    if (!claims || !user) return refuseToken();
    if (incoming.path === '/auth/v1/logout') {
      const scope = incoming.query.get('scope') ?? 'global';
      if (scope === 'global') sessions.endAll(user.id);
      else if (scope === 'local') sessions.end(claims.sessionId);
      return { status: 204 };
    }
    if (!sessions.has(claims.sessionId)) {
      const message = 'Session from session_id claim in JWT does not exist';
      return refuse(403, 'session_not_found', message);
    }
    return { status: 200, body: describeUser(user) };
  }

  const grants = new Map([
    ['password', withPassword],
    ['refresh_token', withRefreshToken],
    ['pkce', withGoogleCode],
  ]);

  return async (incoming: Incoming): Promise<Reply> => {
    const body = fields(incoming.body);
    switch (`${incoming.method} ${incoming.path.slice('/auth/v1'.length)}`) {
      // The user's browser comes here by itself, so it can show no application key.
      case 'GET /authorize':
        return google.showConsent(incoming.query);
      case 'POST /consent':
        return google.consent(body);
    }
    if (!(await tokens.isAnonKey(text(incoming.request.headers.apikey)))) {
      return { status: 401, body: { message: 'Invalid API key' } };
    }
    switch (`${incoming.method} ${incoming.path.slice('/auth/v1'.length)}`) {
      case 'POST /token': {
        const grant = grants.get(incoming.query.get('grant_type') ?? '');
        return grant?.(body) ?? refuse(400, 'validation_failed', 'unsupported_grant_type');
      }
      case 'POST /signup':
        return signUp(body);
      case 'POST /verify':
        return verifyCode(body);
      case 'POST /resend':
        return resendCode(body);
      case 'GET /user':
      case 'POST /logout':
        return forUser(incoming);
      default:
        return refuse(404, 'not_found', 'No such route');
    }
  };
}

/** An error in the sign-in service's own form. */
function refuse(status: number, code: string, message: string, more: object = {}): Reply {
  return { status, body: { code, message, ...more }, headers: API_VERSION };
}

// The client reads `code` only from answers that name this version.
const API_VERSION = { 'x-supabase-api-version': '2024-01-01' };

export const refuseToken = () => refuse(401, 'bad_jwt', 'invalid JWT: unable to verify the token');

export const refuseRefresh = () =>
  refuse(400, 'refresh_token_not_found', 'Invalid Refresh Token: Refresh Token Not Found');
