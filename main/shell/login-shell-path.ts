import { execFile } from 'node:child_process';

/**
 * The PATH of the user's login shell. An application started from the dock has a short one of its
 * own, on which the tools the agent uses are not found.
 */
export function readLoginShellPath(): Promise<string | undefined> {
  const shell = process.env.SHELL;
  if (process.platform === 'win32' || !shell) return Promise.resolve(undefined);
  return new Promise((resolve) => {
    // The markers tell the answer from whatever the user's start-up files print.
    execFile(
      shell,
      ['-ilc', 'printf "<path>%s</path>" "$PATH"'],
      { timeout: 3000, encoding: 'utf8' },
      (_error, output) => resolve(/<path>(.+)<\/path>/s.exec(output ?? '')?.[1]),
    );
  });
}
