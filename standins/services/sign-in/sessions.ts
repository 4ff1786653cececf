import { randomUUID } from 'node:crypto';
import type { Store } from '../store';
import type { Tokens } from './tokens';
import type { User, Users } from './users';

/** Somebody's sign-in on one machine. `turn` counts its refreshes. */
interface Session {
  userId: string;
  turn: number;
}

type RefreshRefusal = 'unknown' | 'used';

export class Sessions {
  private readonly all: Record<string, Session>;

  constructor(
    private readonly store: Store,
    private readonly users: Users,
    private readonly tokens: Tokens,
  ) {
    this.all = store.document('sessions', () => ({}));
  }

  start(user: User) {
    const id = randomUUID();
    this.all[id] = { userId: user.id, turn: 0 };
    this.changed();
    return this.answer(id, user);
  }

  /**
   * Each refresh token works once. The one before the newest still gets the newest: its answer may
   * have been lost on the way. An older one has been copied, so the whole session ends.
   */
  async refresh(token: string): Promise<RefreshRefusal | object> {
    const given = this.tokens.readRefresh(token);
    const session = given && this.all[given.sessionId];
    const user = session && this.users.get(session.userId);
    if (!given || !session || !user) return 'unknown';
    if (given.turn < session.turn - 1) {
      this.end(given.sessionId);
      return 'used';
    }
    if (given.turn === session.turn) {
      session.turn++;
      this.changed();
    }
    return this.answer(given.sessionId, user);
  }

  has(id: string): boolean {
    return id in this.all;
  }

  end(id: string) {
    delete this.all[id];
    this.changed();
  }

  endAll(userId: string) {
    for (const [id, session] of Object.entries(this.all)) {
      if (session.userId === userId) delete this.all[id];
    }
    this.changed();
  }

  private async answer(id: string, user: User) {
    const { accessToken, expiresIn, expiresAt } = await this.tokens.issueAccess(user, id);
    return {
      access_token: accessToken,
      token_type: 'bearer',
      expires_in: expiresIn,
      expires_at: expiresAt,
      refresh_token: this.tokens.refreshToken(id, this.all[id]?.turn ?? 0),
      user: describeUser(user),
    };
  }

  private changed() {
    this.store.changed('sessions');
  }
}

/** The user as the sign-in service shows them. */
export function describeUser(user: User) {
  return {
    id: user.id,
    aud: 'authenticated',
    role: 'authenticated',
    email: user.email,
    phone: '',
    email_confirmed_at: user.confirmedAt,
    confirmed_at: user.confirmedAt,
    app_metadata: { provider: user.provider, providers: [user.provider] },
    user_metadata: user.metadata,
    identities: [{ id: user.id, user_id: user.id, provider: user.provider }],
    created_at: user.createdAt,
    updated_at: user.createdAt,
    is_anonymous: false,
  };
}
