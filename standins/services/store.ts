import { mkdirSync, readdirSync, readFileSync, renameSync, rmSync } from 'node:fs';
import { open, rename } from 'node:fs/promises';
import { join } from 'node:path';

/** How long a change may wait to be written, so that a burst of changes is one write. */
const WRITE_DELAY_MS = 1000;
/** How much text is made at a time: requests get their turn between two pieces. */
const PIECE_LENGTH = 64 * 1024;

/**
 * Named JSON documents, one file each. Read and change the object that `document` returns, then
 * call `changed`. Without a directory everything stays in memory.
 */
export interface Store {
  document<T extends object>(name: string, initial: () => T): T;
  changed(name: string): void;
  /** Writes what is waiting, now. */
  flush(): Promise<void>;
}

export function openStore(directory?: string, fresh = false): Store {
  const documents = new Map<string, object>();
  const waiting = new Set<string>();
  let timer: NodeJS.Timeout | undefined;
  let written = Promise.resolve();
  let isFailing = false;

  if (directory) {
    mkdirSync(directory, { recursive: true, mode: 0o700 });
    // Only what is ours: the directory is the caller's and may hold other things.
    for (const file of fresh ? readdirSync(directory) : []) {
      if (/\.json(\.damaged-\d+)?$/.test(file)) rmSync(join(directory, file));
    }
  }

  const writeWaiting = async () => {
    const names = [...waiting];
    waiting.clear();
    try {
      for (const name of names) {
        await writeWhole(join(directory!, `${name}.json`), documents.get(name)!);
      }
      isFailing = false;
    } catch (error) {
      // A disk that is full today may have room in a second.
      if (!isFailing) console.error(`Nothing is kept for now: ${(error as Error).message}`);
      isFailing = true;
      for (const name of names) changed(name);
    }
  };

  const flush = () => {
    clearTimeout(timer);
    timer = undefined;
    written = written.then(writeWaiting);
    return written;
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
    const value = JSON.parse(text);
    if (value && typeof value === 'object') return value;
  } catch {
    // Half a document, or none.
  }
  const copy = `${file}.damaged-${Date.now()}`;
  renameSync(file, copy);
  console.error(
    `The local services begin one of their files anew. It was damaged, and is now ${copy}`,
  );
}

/**
 * All documents may hold secrets (keys, password hashes), so all are the owner's alone. A change that
 * comes while one is written may be in the file only in part; it is whole with the next write, which
 * every change asks for.
 */
async function writeWhole(path: string, value: object) {
  const file = await open(`${path}.tmp`, 'w', 0o600);
  try {
    let piece = '';
    for (const part of jsonOf(value)) {
      piece += part;
      if (piece.length < PIECE_LENGTH) continue;
      await file.writeFile(piece);
      piece = '';
    }
    await file.writeFile(piece);
    await file.sync();
  } finally {
    await file.close();
  }
  await rename(`${path}.tmp`, path);
}

/** A value's JSON, each item of its lists by itself. */
function* jsonOf(value: unknown): Generator<string> {
  if (!value || typeof value !== 'object') {
    yield JSON.stringify(value);
  } else if (Array.isArray(value)) {
    yield '[';
    for (const [index, item] of value.entries()) {
      yield `${index ? ',' : ''}\n${JSON.stringify(item ?? null)}`;
    }
    yield ']';
  } else {
    let mark = '{';
    for (const [name, item] of Object.entries(value)) {
      if (item === undefined) continue;
      yield `${mark}${JSON.stringify(name)}:`;
      yield* jsonOf(item);
      mark = ',\n';
    }
    yield mark === '{' ? '{}' : '}';
  }
}
