import { mkdirSync, renameSync, rmSync, writeFileSync } from 'node:fs';
import { dirname } from 'node:path';

interface WriteOptions {
  mode?: number;
  mayReplace?(): boolean;
}

/**
 * Replaces a file whole or not at all: the text goes to a temporary file beside it, which then takes
 * its name. Missing folders are made, for this user only. `mayReplace` has the last word before the
 * file is replaced. Returns whether it was.
 */
export function writeFileWhole(
  path: string,
  data: string | Uint8Array,
  { mode, mayReplace = () => true }: WriteOptions = {},
): boolean {
  mkdirSync(dirname(path), { recursive: true, mode: 0o700 });
  const temporary = `${path}.${process.pid}-${Date.now().toString(36)}.tmp`;
  try {
    writeFileSync(temporary, data, { mode, flush: true });
    if (mayReplace()) {
      renameSync(temporary, path);
      return true;
    }
    rmSync(temporary);
    return false;
  } catch (error) {
    rmSync(temporary, { force: true });
    throw error;
  }
}

export function writeJsonFile(path: string, value: unknown, options?: WriteOptions): boolean {
  return writeFileWhole(path, JSON.stringify(value, null, 2), options);
}

/** Where a file that can't be read is kept, beside its place. */
export const damagedName = (path: string): string => `${path}.damaged-${Date.now()}`;
