/*
 * Runs small scripts in place of the user's login shell to check how its PATH is found, merged
 * with ours, or given up.
 */
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { newFolder } from '../../bridge/shared/folder-fixture';
import { askLoginShell, readLoginShellPath, useLoginShellPath } from './login-shell-path';

const folder = newFolder('shells');

/**
 * The script gets `-ilc` as `$1` and the command that prints the path as `$2`, hence the `eval
 * "$2"` in the tests.
 */
function shell(name: string, script: string): string {
  const file = join(folder, name);
  writeFileSync(file, `#!/bin/sh\n${script}\n`, { mode: 0o700 });
  return file;
}

test('the path is found among what the start-up files print', async () => {
  const chatty = shell('chatty', 'PATH=/tools:$PATH; echo "Welcome!"; eval "$2"; echo');
  expect(await readLoginShellPath(chatty)).toBe(`/tools:${process.env.PATH}`);
});

test('the login shell’s folders come first, and what only ours names stays', async () => {
  // Both stubs must be set before `askLoginShell`, which starts the shell at once.
  vi.stubEnv('SHELL', shell('resets', 'PATH=/tools:/usr/bin:/bin; eval "$2"'));
  vi.stubEnv('PATH', '/usr/bin:/bin:/conda');
  askLoginShell();
  await useLoginShellPath();
  // Read before the stubs are lifted, which brings the old PATH back.
  const { PATH } = process.env;
  vi.unstubAllEnvs();
  expect(PATH).toBe('/tools:/usr/bin:/bin:/conda');
});

// The first is cut off at the 200 ms limit, the second closes without an answer.
test.each([
  ['hangs and ignores requests to end', 'trap "" TERM; sleep 60'],
  ['fails', 'exit 1'],
])('a shell that %s is given up', async (name, script) => {
  expect(await readLoginShellPath(shell(name.slice(0, 5), script), 200)).toBeUndefined();
});

test('a shell that is not there is given up', async () => {
  expect(await readLoginShellPath(join(folder, 'none'))).toBeUndefined();
});
