import { mkdirSync, readdirSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';

/** How long a change may wait to be written, so that a burst of changes is one write. */
const WRITE_DELAY_MS = 200;

/**
 * Named JSON documents, one file each. Read and change the object that `document` returns, then
 * call `changed`. Without a directory everything stays in memory.
 */
export interface Store {
  document<T extends object>(name: string, initial: () => T): T;
  changed(name: string): void;
  /** Writes what is waiting, now. */
  flush(): void;
}

export function openStore(directory?: string, fresh = false): Store {
  const documents = new Map<string, object>();
  const waiting = new Set<string>();
  let timer: NodeJS.Timeout | undefined;

  if (directory) {
    mkdirSync(directory, { recursive: true, mode: 0o700 });
    // Only what is ours: the directory is the caller's and may hold other things.
    for (const file of fresh ? readdirSync(directory) : []) {
      if (file.endsWith('.json')) rmSync(join(directory, file));
    }
  }

  const flush = () => {
    clearTimeout(timer);
    timer = undefined;
    for (const name of waiting) {
      writeWhole(join(directory!, `${name}.json`), JSON.stringify(documents.get(name), null, 2));
      waiting.delete(name);
    }
  };

  const changed = (name: string) => {
    if (!directory) return;
    waiting.add(name);
    timer ??= setTimeout(flush, WRITE_DELAY_MS);
  };

  return {
    document<T extends object>(name: string, initial: () => T): T {
      let value = documents.get(name);
      if (!value) {
        const stored = directory && readJson(join(directory, `${name}.json`));
        value = stored || initial();
        documents.set(name, value);
        if (!stored) changed(name);
      }
      return value as T;
    },
    changed,
    flush,
  };
}

function readJson(file: string): object | undefined {
  let text: string;
  try {
    text = readFileSync(file, 'utf8');
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'ENOENT') return undefined;
    throw error;
  }
  try {
    return JSON.parse(text);
  } catch {
    throw new Error(`${file} holds no JSON. Repair it, or begin anew with --fresh.`);
  }
}

/** All documents may hold secrets (keys, password hashes), so all are the owner's alone. */
function writeWhole(file: string, text: string) {
  writeFileSync(`${file}.tmp`, text, { mode: 0o600 });
  renameSync(`${file}.tmp`, file);
}
