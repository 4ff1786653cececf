import type { SupabaseClient } from '@supabase/supabase-js';
import { app } from 'electron';
import { openOutside } from '../shell/open-outside';
import { CallbackServer } from './callback-server';

const OAUTH_TIMEOUT_MS = 5 * 60 * 1000;
const LINK_ADDRESS = 'tindral://auth/callback';

/** What a sign-in callback link carries. */
export type LinkResult = { code: string } | { error: string };

export interface GoogleSignInOptions {
  /** Whether the result comes back to a local page; to an installed application on macOS, a link. */
  useLocalhostRedirect?: boolean;
  port?: number;
  openExternal?: (url: string) => Promise<void>;
}

/** Sends the user to Google in their own browser and waits for the one-time code. */
export class GoogleSignIn {
  private server: CallbackServer | null = null;
  private attempt = 0;
  private link: { end: (result: LinkResult | null) => void } | null = null;
  private readonly useLocalhostRedirect: boolean;

  constructor(private readonly options: GoogleSignInOptions = {}) {
    // macOS knows only the links of installed applications.
    const getsLinks = process.platform === 'darwin' && app.isPackaged;
    this.useLocalhostRedirect = options.useLocalhostRedirect ?? !getsLinks;
  }

  /**
   * Runs one attempt, which ends an earlier one. `signIn` makes a session of the code, if the attempt
   * `isWanted` by then; the attempt ends with its answer, with nothing when cancelled or timed out, or
   * fails.
   */
  async run<T>(
    client: SupabaseClient,
    signIn: (code: string, isWanted: () => boolean) => Promise<T | null>,
  ): Promise<T | null> {
    this.cancel();
    const { attempt } = this;
    const signInIfWanted = (code: string) => signIn(code, () => attempt === this.attempt);
    return this.useLocalhostRedirect
      ? this.overPage(client, signInIfWanted)
      : this.overLink(client, signInIfWanted);
  }

  isPending(): boolean {
    return this.link !== null;
  }

  /** Answers false for a link that nothing waits for. */
  deliverLink(result: LinkResult): boolean {
    if (!this.link) {
      console.warn('[Auth] Deep link received with no pending OAuth — ignoring');
      return false;
    }
    this.link.end(result);
    return true;
  }

  cancel(): void {
    this.attempt++;
    this.server?.stop();
    this.server = null;
    this.link?.end(null);
  }

  private async overPage<T>(
    client: SupabaseClient,
    signIn: (code: string) => Promise<T | null>,
  ): Promise<T | null> {
    const server = new CallbackServer();
    this.server = server;
    try {
      const address = await server.listen(this.options.port);
      if (address) await this.open(await googleAddress(client, address));
      const result = await server.result;
      if (!result) return null;
      let user: T | null = null;
      try {
        user = await signIn(result.code);
        return user;
      } finally {
        result.finish(user !== null);
      }
    } catch (error) {
      server.stop();
      throw error;
    }
  }

  private async overLink<T>(
    client: SupabaseClient,
    signIn: (code: string) => Promise<T | null>,
  ): Promise<T | null> {
    const url = await googleAddress(client, LINK_ADDRESS);
    const result = this.waitForLink();
    await this.open(url).catch((error) => {
      this.cancel();
      throw error;
    });
    const link = await result;
    if (!link) return null;
    if ('error' in link) throw new Error(link.error);
    return signIn(link.code);
  }

  private waitForLink(): Promise<LinkResult | null> {
    return new Promise((resolve) => {
      const timer = setTimeout(() => {
        console.log('[Auth] macOS OAuth timed out');
        wait.end(null);
      }, OAUTH_TIMEOUT_MS);
      const wait = {
        end: (result: LinkResult | null) => {
          clearTimeout(timer);
          if (this.link === wait) this.link = null;
          resolve(result);
        },
      };
      this.link = wait;
    });
  }

  private open(url: string | null): Promise<void> {
    return url
      ? openOutside(url, ['https:', 'http:'], this.options.openExternal)
      : Promise.resolve();
  }
}

async function googleAddress(client: SupabaseClient, redirectTo: string): Promise<string | null> {
  const { data, error } = await client.auth.signInWithOAuth({
    provider: 'google',
    options: {
      redirectTo,
      skipBrowserRedirect: true,
      queryParams: { access_type: 'offline', prompt: 'consent' },
    },
  });
  if (error) throw error;
  return data.url;
}
