import { mkdirSync, renameSync, rmSync, writeFileSync } from 'node:fs';
import { dirname } from 'node:path';

/**
 * Replaces a file whole or not at all: the text goes to a temporary file beside it, which then takes
 * its name. Missing folders are made.
 */
export function writeFileWhole(
  path: string,
  data: string | Uint8Array,
  { mode }: { mode?: number } = {},
): void {
  mkdirSync(dirname(path), { recursive: true });
  const temporary = `${path}.${process.pid}-${Date.now().toString(36)}.tmp`;
  try {
    writeFileSync(temporary, data, { mode, flush: true });
    renameSync(temporary, path);
  } catch (error) {
    rmSync(temporary, { force: true });
    throw error;
  }
}

export function writeJsonFile(path: string, value: unknown, options?: { mode?: number }): void {
  writeFileWhole(path, JSON.stringify(value, null, 2), options);
}
