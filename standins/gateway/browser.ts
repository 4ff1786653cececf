import { type ChildProcess, spawn } from 'node:child_process';
import { setTimeout as wait } from 'node:timers/promises';
import type { Browser as ConnectedBrowser, Page } from 'playwright-core';
import { findChromium, openProfile } from '../electron/chromium';

const START_LIMIT_MS = 20_000;

interface BrowserOptions {
  /** Where the desktop application finds the browser, to put its window in place. */
  port: number;
  profile: string;
  log: (line: string) => void;
}

/** The agent's own browser: a window that the user can watch and take over. Each session has a tab. */
export class Browser {
  private connection: Promise<ConnectedBrowser> | undefined;
  private readonly pages = new Map<string, Page>();
  private child: ChildProcess | undefined;

  constructor(private readonly options: BrowserOptions) {}

  /** The session's page. The browser is started when it doesn't run. */
  async page(sessionKey: string): Promise<Page> {
    this.connection ??= this.start();
    const connection = await this.connection.catch((error) => {
      this.connection = undefined;
      throw error;
    });
    const known = this.pages.get(sessionKey);
    if (known && !known.isClosed()) return known;
    const context = connection.contexts()[0]!;
    const used = new Set(this.pages.values());
    const page = context.pages().find((one) => !used.has(one)) ?? (await context.newPage());
    page.setDefaultTimeout(5_000);
    this.pages.set(sessionKey, page);
    return page;
  }

  close(): void {
    this.child?.kill();
  }

  private async start(): Promise<ConnectedBrowser> {
    const { port, profile, log } = this.options;
    const switches = [`--remote-debugging-port=${port}`, '--remote-debugging-pipe'];
    if (process.platform === 'linux' && !process.env.DISPLAY) switches.push('--headless=new');
    // Over the pipe it notices the end of this process, however that comes, and quits.
    const child = spawn(findChromium(), [...openProfile(profile), ...switches, 'about:blank'], {
      stdio: ['ignore', 'ignore', 'ignore', 'pipe', 'pipe'],
    });
    child.on('error', (error) => log(`browser failed to start: ${error.message}`));
    this.child = child;
    const connection = await connect(child, port);
    connection.on('disconnected', () => {
      log('browser closed');
      this.connection = undefined;
      this.pages.clear();
    });
    return connection;
  }
}

async function connect(child: ChildProcess, port: number): Promise<ConnectedBrowser> {
  // Loaded with the first use: the agent starts faster without it.
  const { chromium } = await import('playwright-core');
  for (const end = Date.now() + START_LIMIT_MS; ; await wait(50)) {
    try {
      return await chromium.connectOverCDP(`http://127.0.0.1:${port}`);
    } catch (error) {
      if (Date.now() < end && child.exitCode === null && child.pid) continue;
      child.kill();
      throw new Error('The browser could not be started.', { cause: error });
    }
  }
}
