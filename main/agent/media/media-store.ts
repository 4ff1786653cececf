import { constants, existsSync } from 'node:fs';
import { copyFile, mkdir } from 'node:fs/promises';
import { homedir } from 'node:os';
import { basename, extname, join } from 'node:path';
import { app } from 'electron';
import { imageSize } from 'image-size';
import type { MediaRef } from '../../../bridge/agent';
import type { Outcome } from '../../../bridge/results';
import { outcomeOf } from '../../shell/outcome';
import { writeFileWhole } from '../../shell/write-file';
import { MIME_TO_EXT, mediaFileName } from './media-files';

const MAX_ATTACHMENT_SIZE_BYTES = 5 * 1024 * 1024;

const STORED_NAME_RE = new RegExp(
  `^[0-9a-f]{64}\\.(?:${[...Object.values(MIME_TO_EXT), 'bin'].join('|')})$`,
);

/** The files that were attached to messages, each under the hash of what it holds. */
export function getMediaDir(): string {
  return join(app.getPath('userData'), 'media');
}

export function saveMedia(base64: string, mimeType: string): MediaRef {
  if (!Object.hasOwn(MIME_TO_EXT, mimeType)) throw new Error(`Unsupported MIME type: ${mimeType}`);
  const bytes = Buffer.from(base64.replace(/^data:[^,]{0,200};base64,/, ''), 'base64');
  if (bytes.length > MAX_ATTACHMENT_SIZE_BYTES) throw new Error('File exceeds 5 MB limit');
  const name = mediaFileName(bytes, mimeType);
  const path = join(getMediaDir(), name);
  if (!existsSync(path)) writeFileWhole(path, bytes, { mode: 0o600 });
  const [hash, ext] = name.split('.') as [string, string];
  return { hash, ext, ...sizeOf(bytes, mimeType) };
}

/** Where a file of this name in the store lies; nothing for other names and missing files. */
export function findMedia(name: string): string | undefined {
  const path = join(getMediaDir(), name);
  return isMediaName(name) && existsSync(path) ? path : undefined;
}

export function isMediaName(name: string): boolean {
  return STORED_NAME_RE.test(name);
}

export function resolveMedia(hash: string, ext: string): string | null {
  const name = `${hash}.${ext}`;
  return findMedia(name) ? `media://${name}` : null;
}

/** Copies a stored file into the user's Downloads folder, under a name that is still free there. */
export async function downloadMedia(
  hash: string,
  ext: string,
  fileName: string,
): Promise<Outcome<{ destPath: string }>> {
  const name = `${hash}.${ext}`;
  if (!isMediaName(name)) return { success: false, error: 'Invalid hash or extension' };
  const source = findMedia(name);
  if (!source) return { success: false, error: 'File not found in media store' };
  return outcomeOf(async () => {
    const folder = getDownloadsDir();
    await mkdir(folder, { recursive: true });
    return { destPath: await copyToFree(source, folder, ownName(fileName, ext)) };
  });
}

function getDownloadsDir(): string {
  try {
    return app.getPath('downloads');
  } catch {
    return join(homedir(), 'Downloads');
  }
}

/** A name's last part, whichever system it comes from: it names a file, never a place. */
function ownName(fileName: string, ext: string): string {
  const name = basename(String(fileName ?? '').replaceAll('\\', '/'));
  return /^\.{0,2}$/.test(name) ? `file.${ext}` : name;
}

async function copyToFree(source: string, folder: string, name: string): Promise<string> {
  const ending = extname(name);
  const base = name.slice(0, name.length - ending.length);
  for (let copy = 0; ; copy++) {
    const path = join(folder, copy === 0 ? name : `${base} (${copy})${ending}`);
    try {
      await copyFile(source, path, constants.COPYFILE_EXCL);
      return path;
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code !== 'EEXIST') throw error;
    }
  }
}

/** The size as the picture is shown: photos say themselves how they are to be turned. */
function sizeOf(bytes: Buffer, mimeType: string): { width: number; height: number } {
  try {
    if (!mimeType.startsWith('image/')) return { width: 0, height: 0 };
    const { width, height, orientation = 1 } = imageSize(bytes);
    return orientation > 4 ? { width: height, height: width } : { width, height };
  } catch {
    return { width: 0, height: 0 };
  }
}
