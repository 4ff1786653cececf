import { mkdtempSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

/** Gives a run of the tests or the benchmark one place for temporary files, which goes with it. */
export default function setup() {
  const folder = mkdtempSync(join(tmpdir(), 'tindral-tests-'));
  process.env.TMPDIR = folder;
  return () =>
    rm(folder, { recursive: true, force: true, maxRetries: 5 }).catch(() => {
      console.warn(`${folder} is still in use and stays.`);
    });
}
