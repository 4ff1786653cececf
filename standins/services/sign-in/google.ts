import { createHash, randomBytes } from 'node:crypto';
import { type Reply, text } from '../http';
import { pageReply } from '../page';
import { consentPage, refusalPage } from './consent-page';
import type { User, Users } from './users';

const CODE_LIFETIME_MS = 5 * 60 * 1000;

/** What waits between the consent page and the application that redeems its code. */
interface Grant {
  user: User;
  challenge: string;
  method: string;
  expiresAt: number;
}

/** Sign-in with Google, played by a local page. Bound to the application by PKCE. */
export class GoogleSignIn {
  private readonly grants = new Map<string, Grant>();

  constructor(private readonly users: Users) {}

  showConsent(query: URLSearchParams): Reply {
    const flow = readFlow((name) => query.get(name) ?? '');
    if (query.get('provider') !== 'google')
      return pageReply(refusalPage('Only Google is offered here.'), 400);
    if (typeof flow === 'string') return pageReply(refusalPage(flow), 400);
    return pageReply(consentPage(flow));
  }

  async consent(form: Record<string, unknown>): Promise<Reply> {
    const flow = readFlow((name) => text(form[name]));
    if (typeof flow === 'string') return pageReply(refusalPage(flow), 400);
    if (form.choice === 'cancel') {
      return redirect(flow.redirect_to, {
        error: 'access_denied',
        error_description: 'The sign-in was cancelled',
      });
    }
    const email = text(form.email).trim();
    if (!/^\S+@\S+\.\S+$/.test(email)) {
      return pageReply(consentPage(flow, 'Please enter an e-mail address.'), 400);
    }
    const name = text(form.name).trim();
    const user =
      this.users.find(email) ??
      (await this.users.add(email, {
        provider: 'google',
        metadata: { email, email_verified: true, ...(name && { full_name: name, name }) },
      }));
    this.users.confirm(user);
    const code = randomBytes(24).toString('base64url');
    this.grants.set(code, {
      user,
      challenge: flow.code_challenge,
      method: flow.code_challenge_method.toLowerCase(),
      expiresAt: Date.now() + CODE_LIFETIME_MS,
    });
    return redirect(flow.redirect_to, { code });
  }

  /** A code works once, and only for whoever knows the secret behind its challenge. */
  redeem(code: string, verifier: string): User | 'unknown' | 'wrong-verifier' {
    const grant = this.grants.get(code);
    this.grants.delete(code);
    if (!grant || grant.expiresAt < Date.now()) return 'unknown';
    const answer =
      grant.method === 's256'
        ? createHash('sha256').update(verifier).digest('base64url')
        : verifier;
    return answer === grant.challenge ? grant.user : 'wrong-verifier';
  }
}

/** What the page must carry from the application's request to the answer. */
export interface Flow {
  redirect_to: string;
  code_challenge: string;
  code_challenge_method: string;
}

function readFlow(read: (name: string) => string): Flow | string {
  const flow: Flow = {
    redirect_to: read('redirect_to'),
    code_challenge: read('code_challenge'),
    code_challenge_method: read('code_challenge_method') || 'plain',
  };
  if (!isOurApplication(flow.redirect_to)) {
    return 'This sign-in doesn’t lead back to Tindral Assistant.';
  }
  if (!flow.code_challenge) return 'This sign-in carries no code challenge.';
  return flow;
}

/** A sign-in is only ever handed to a program on this machine. */
function isOurApplication(address: string): boolean {
  if (!URL.canParse(address)) return false;
  const { protocol, hostname } = new URL(address);
  return (
    protocol === 'tindral:' ||
    (protocol === 'http:' && (hostname === '127.0.0.1' || hostname === 'localhost'))
  );
}

function redirect(address: string, answer: Record<string, string>): Reply {
  const target = new URL(address);
  for (const [name, value] of Object.entries(answer)) target.searchParams.set(name, value);
  // Errors are told in the fragment too, for pages that read only that.
  if (answer.error) target.hash = new URLSearchParams(answer).toString();
  return { status: 303, headers: { location: target.href } };
}
