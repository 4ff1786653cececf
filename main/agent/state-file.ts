import { copyFileSync, readFileSync } from 'node:fs';
import { isObject, type JsonObject, parseJson } from '../../bridge/shared/json';
import { damagedName, writeJsonFile } from '../shell/write-file';

/** The file's content; an empty object when it is missing or damaged. */
export function readJsonFile(path: string): JsonObject {
  return parseObject(readText(path)) ?? {};
}

/**
 * Changes a JSON file that the gateway shares with us: `edit` gets its whole content, and the file is
 * written back only when that made a difference. What the gateway writes meanwhile is not lost: `edit`
 * then gets the new content. Of a damaged file a copy stays beside it. Returns whether the file was
 * written.
 */
export function editJsonFile(
  path: string,
  edit: (content: JsonObject) => void,
  options?: { mode?: number },
): boolean {
  const text = readText(path);
  const parsed = parseObject(text);
  const content = parsed ?? {};
  const before = JSON.stringify(content);
  edit(content);
  if (JSON.stringify(content) === before) return false;

  const mayReplace = () => {
    if (readText(path) !== text) return false;
    if (text !== undefined && !parsed) keepDamagedCopy(path);
    return true;
  };
  return (
    writeJsonFile(path, content, { ...options, mayReplace }) || editJsonFile(path, edit, options)
  );
}

/** The object under `key`, put there when anything else is. */
export function objectAt(parent: JsonObject, key: string): JsonObject {
  if (!isObject(parent[key])) parent[key] = {};
  return parent[key] as JsonObject;
}

function readText(path: string): string | undefined {
  try {
    return readFileSync(path, 'utf8');
  } catch (error) {
    // A file that is there but can't be read must not be taken for an empty one and replaced.
    if ((error as NodeJS.ErrnoException).code === 'ENOENT') return undefined;
    throw error;
  }
}

function parseObject(text: string | undefined): JsonObject | undefined {
  const value = parseJson(text);
  return isObject(value) ? value : undefined;
}

function keepDamagedCopy(path: string): void {
  const copy = damagedName(path);
  copyFileSync(path, copy);
  console.warn(`[Config] ${path} is damaged; a copy was kept as ${copy}`);
}
