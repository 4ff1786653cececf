import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect } from 'vitest';
import { freePort, newHome, runApp, runServices, servicesEnv } from '../scripts/run-app.mjs';

type App = Awaited<ReturnType<typeof runApp>>;
type Services = Awaited<ReturnType<typeof runServices>>;

/** One user with a home of their own, who opens the application, quits and comes back. */
export class User {
  readonly home = newHome();
  services!: Services;
  private app: App | undefined;

  get application(): App {
    if (!this.app) throw new Error('The application is not open');
    return this.app;
  }

  get page(): Page {
    return this.application.page;
  }

  readonly button = (name: string | RegExp) => this.page.getByRole('button', { name, exact: true });
  readonly composer = () => this.page.getByRole('textbox', { name: 'Message', exact: true });
  readonly replies = () => this.page.getByRole('article', { name: 'Tindral' });

  /** Opens one of the rail's places. */
  readonly goTo = async (place: string): Promise<void> => {
    const rail = this.page.getByRole('navigation', { name: 'Main' });
    await rail.getByRole('button', { name: place, exact: true }).click();
    // The rail opens over the place while the pointer rests on it.
    await this.page.mouse.move(400, 300);
  };

  readonly say = async (text: string): Promise<void> => {
    await this.composer().fill(text);
    await this.composer().press('Enter');
  };

  /** What the agent reads of its user in one of its files. */
  readonly noteOf = (file: string): string =>
    readFileSync(join(this.home, '.tindral/agents/main/agent', file), 'utf8');

  async open(env: NodeJS.ProcessEnv = {}): Promise<void> {
    this.app = await runApp({ home: this.home, env: { ...servicesEnv(this.services), ...env } });
  }

  async quit(): Promise<void> {
    await this.app?.quit();
    this.app = undefined;
  }

  /** Ends the browser that shows the page, without a warning, and what is left of the application. */
  async crash(): Promise<void> {
    const session = await this.page.context().browser()!.newBrowserCDPSession();
    const { processInfo } = await session.send('SystemInfo.getProcessInfo');
    process.kill(processInfo.find(({ type }) => type === 'browser')!.id, 'SIGKILL');
    await this.quit();
  }

  async signIn(email = 'demo@tindral.local', password = 'tindral-demo'): Promise<void> {
    await this.page.getByPlaceholder('Work email').fill(email);
    await this.page.getByPlaceholder('Password').fill(password);
    await this.page.getByRole('button', { name: 'Sign in with email' }).click();
  }

  /** Ends in the sign-in screen, for which the page is loaded anew. */
  async signOut(): Promise<void> {
    await this.page.evaluate(() => void window.api.auth.logout());
    await this.page.getByPlaceholder('Work email').waitFor();
  }

  /** Makes an account, with the code that the local services send. */
  async signUp(email: string, name: string): Promise<void> {
    const { page, services } = this;
    const before = services.lines.length;
    await page.evaluate(
      ([email, name]) => window.api.auth.signup(email!, 'long enough', name),
      [email, name],
    );
    const code = () => /\b(\d{6})\b/.exec(services.lines.slice(before).join('\n'))?.[1];
    await expect.poll(code).toBeDefined();
    await page.evaluate(
      ([email, code]) => window.api.auth.verifyOtp(email!, code!),
      [email, code()],
    );
  }
}

/** A user for the tests of a file, with the local services running. */
export function withUser(env: NodeJS.ProcessEnv = {}): User {
  const user = new User();
  beforeAll(async () => {
    // Its port stays free while the services are away.
    user.services = await runServices({ home: user.home, port: await freePort(), env });
  });
  afterAll(async () => {
    await user.quit();
    await user.services.stop();
  });
  return user;
}
