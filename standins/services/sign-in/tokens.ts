import { createHmac, randomBytes, timingSafeEqual } from 'node:crypto';
import { jwtVerify, SignJWT } from 'jose';
import type { Store } from '../store';

interface AccessClaims {
  userId: string;
  sessionId: string;
}

/** Everything that is signed, with one key that is made at first use and kept. */
export class Tokens {
  private readonly key: Buffer;

  constructor(
    store: Store,
    private readonly lifetimeSeconds: () => number,
  ) {
    const kept = store.document('signing-key', () => ({ key: randomBytes(32).toString('base64') }));
    this.key = Buffer.from(kept.key, 'base64');
  }

  /** The key that an application carries to be let in at all; it names no user. */
  anonKey(): Promise<string> {
    return new SignJWT({ role: 'anon' })
      .setProtectedHeader({ alg: 'HS256', typ: 'JWT' })
      .sign(this.key);
  }

  async isAnonKey(token: string): Promise<boolean> {
    const claims = await this.verify(token);
    return claims?.role === 'anon';
  }

  async issueAccess(user: { id: string; email: string }, sessionId: string) {
    const expiresIn = this.lifetimeSeconds();
    const expiresAt = Math.floor(Date.now() / 1000) + expiresIn;
    const accessToken = await new SignJWT({
      email: user.email,
      role: 'authenticated',
      session_id: sessionId,
    })
      .setProtectedHeader({ alg: 'HS256', typ: 'JWT' })
      .setSubject(user.id)
      .setAudience('authenticated')
      .setIssuedAt()
      .setExpirationTime(expiresAt)
      // Two tokens of one second must differ, or a renewed one would look like the old.
      .setJti(randomBytes(8).toString('hex'))
      .sign(this.key);
    return { accessToken, expiresIn, expiresAt };
  }

  /** Nothing for a token that is forged, old or no user's. */
  async readAccess(token: string): Promise<AccessClaims | undefined> {
    const claims = await this.verify(token);
    if (claims?.role !== 'authenticated' || !claims.sub) return undefined;
    return { userId: claims.sub, sessionId: String(claims.session_id) };
  }

  /**
   * A refresh token is its session and its turn, signed: so none has to be stored, and a used one
   * is still recognised.
   */
  refreshToken(sessionId: string, turn: number): string {
    const content = `${sessionId}.${turn}`;
    return `${content}.${this.sign(content).toString('base64url')}`;
  }

  readRefresh(token: string): { sessionId: string; turn: number } | undefined {
    const [sessionId = '', turn = '', signature = ''] = token.split('.');
    const given = Buffer.from(signature, 'base64url');
    const right = this.sign(`${sessionId}.${turn}`);
    if (given.length !== right.length || !timingSafeEqual(given, right)) return undefined;
    return { sessionId, turn: Number(turn) };
  }

  private sign(content: string): Buffer {
    return createHmac('sha256', this.key).update(`refresh:${content}`).digest();
  }

  private async verify(token: string) {
    try {
      return (await jwtVerify(token, this.key, { algorithms: ['HS256'] })).payload;
    } catch {
      return undefined;
    }
  }
}
