import { readFileSync } from 'node:fs';
import type { NativeImage } from 'electron';
import { strict } from './strict';

type Size = { width: number; height: number };

/** Images as far as the application asks about them: PNG and JPEG, as in Electron, and their size. */
export const nativeImage = strict<typeof import('electron').nativeImage>('nativeImage', {
  createFromBuffer: fromBytes,
  createFromPath(path: string) {
    try {
      return fromBytes(readFileSync(path));
    } catch {
      return fromBytes(Buffer.alloc(0));
    }
  },
});

function fromBytes(bytes: Buffer): NativeImage {
  const size = sizeOf(Buffer.from(bytes));
  return strict<NativeImage>('NativeImage', {
    isEmpty: () => size === undefined,
    getSize: () => size ?? { width: 0, height: 0 },
  });
}

function sizeOf(bytes: Buffer): Size | undefined {
  if (bytes.length >= 24 && bytes.subarray(1, 4).toString() === 'PNG')
    return { width: bytes.readUInt32BE(16), height: bytes.readUInt32BE(20) };
  if (bytes.length < 4 || bytes.readUInt16BE(0) !== 0xffd8) return undefined;
  // JPEG: a row of segments, one of which begins the picture.
  for (let at = 2; at + 9 <= bytes.length; at += 2 + bytes.readUInt16BE(at + 2)) {
    const kind = bytes.readUInt8(at + 1);
    const beginsFrame = kind >= 0xc0 && kind <= 0xcf && ![0xc4, 0xc8, 0xcc].includes(kind);
    if (beginsFrame)
      return { width: bytes.readUInt16BE(at + 7), height: bytes.readUInt16BE(at + 5) };
  }
  return undefined;
}
