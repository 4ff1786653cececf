import { spawn } from 'node:child_process';

const LIMIT_MS = 3000;

let answer: Promise<string | undefined> | undefined;

/** Asks the user's login shell for its PATH, ahead of its use: some shells take a second to start. */
export function askLoginShell(): void {
  const { SHELL } = process.env;
  if (process.platform !== 'win32' && SHELL) answer = readLoginShellPath(SHELL);
}

/**
 * Puts the PATH of the user's login shell before ours. An application started from the dock has a short
 * one, on which the tools the agent uses are not found; one started from a terminal may have more there.
 */
export async function useLoginShellPath(): Promise<void> {
  const path = await answer;
  if (!path) return;
  const folders = `${path}:${process.env.PATH ?? ''}`.split(':').filter(Boolean);
  process.env.PATH = [...new Set(folders)].join(':');
}

/** Resolves with nothing when the shell can't be asked, or is still busy at the limit. */
export function readLoginShellPath(shell: string, limitMs = LIMIT_MS): Promise<string | undefined> {
  return new Promise((resolve) => {
    // In a session of its own, an interactive shell can't take the terminal that we were started from.
    const child = spawn(shell, ['-ilc', 'printf "<path>%s</path>" "$PATH"'], {
      detached: true,
      stdio: ['ignore', 'pipe', 'ignore'],
    });
    const settle = (path?: string) => {
      clearTimeout(timer);
      child.stdout.destroy();
      resolve(path);
    };
    const timer = setTimeout(() => {
      settle();
      try {
        // Interactive shells ignore polite requests. What it has started goes with it.
        if (child.pid) process.kill(-child.pid, 'SIGKILL');
      } catch {
        // It has ended, and left something behind that goes its own way.
      }
    }, limitMs);
    let output = '';
    child.stdout.setEncoding('utf8').on('data', (text: string) => {
      output += text;
      // The markers tell the answer from whatever the user's start-up files print.
      const path = /<path>(.+)<\/path>/s.exec(output)?.[1];
      if (path) settle(path);
    });
    child.on('close', () => settle());
    child.on('error', () => settle());
  });
}
