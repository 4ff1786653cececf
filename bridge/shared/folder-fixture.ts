import { mkdtempSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

/** An empty folder for a test. It goes when the run of the tests is over. */
export const newFolder = (name: string): string => mkdtempSync(join(tmpdir(), `${name}-`));
