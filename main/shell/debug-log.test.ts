/*
 * Checks that the debug log is appended to across runs and emptied once it has passed its size
 * limit.
 */
import { readFileSync, truncateSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, expect, test, vi } from 'vitest';
import { newFolder } from '../../bridge/shared/folder-fixture';
import { traceLog } from './debug-log';

afterEach(() => vi.unstubAllEnvs());

test('the log goes on from day to day, and begins anew when it has grown large', () => {
  const folder = newFolder('log');
  // `traceLog` looks up the temporary folder at every write, so the stub takes effect at once.
  vi.stubEnv('TMPDIR', folder);
  const file = join(folder, 'tindral-debug.log');
  writeFileSync(file, 'yesterday\n');
  traceLog('today');
  expect(readFileSync(file, 'utf8')).toMatch(/^yesterday\n\[[\d-]+T[\d:.]+Z\] today\n$/);

  // One byte over the limit; exactly 10,000,000 would still be kept.
  truncateSync(file, 10_000_001);
  traceLog('tomorrow');
  expect(readFileSync(file, 'utf8')).toMatch(/^\[[^\]]+\] tomorrow\n$/);
});
