import { type FileHandle, open } from 'node:fs/promises';

/** 16-bit samples, one channel. */
export const SAMPLE_RATE = 16_000;
const BYTES_A_SECOND = SAMPLE_RATE * 2;
/** A thousandth of the loudest sample there can be. */
const FAINTEST = 33;
/** How far from the end a pause is looked for. */
const SEARCHED_S = 8;
const PAUSE_SAMPLES = SAMPLE_RATE / 5;
const STEP = PAUSE_SAMPLES / 4;

export async function secondsOf(path: string): Promise<number> {
  return withSound(path, async (_file, { length }) => length / BYTES_A_SECOND);
}

/** Whether there is nothing to hear at all, as on the track of a source that isn't there. */
export async function isSilent(path: string): Promise<boolean> {
  return withSound(path, async (file, { start }) => {
    for await (const bytes of file.createReadStream({ start, autoClose: false })) {
      const sound = bytes as Buffer;
      for (let at = 0; at + 1 < sound.length; at += 2) {
        if (Math.abs(sound.readInt16LE(at)) > FAINTEST) return false;
      }
    }
    return true;
  });
}

/**
 * Ends a piece of speech in the quietest moment near its end, so that no word is cut in two. The rest is
 * for the next piece to begin with; so is all of a piece that is too short to have such a moment.
 */
export async function endInQuiet(path: string): Promise<void> {
  await withSound(path, async (file, { start, length }) => {
    const searched = SEARCHED_S * BYTES_A_SECOND;
    const from = Math.max(0, length - searched);
    const bytes = new Uint8Array(searched);
    await file.read(bytes, 0, searched, start + from);
    const kept = from < searched ? 0 : from + 2 * quietestSample(new Int16Array(bytes.buffer));
    await writeNumber(file, 4, start - 8 + kept);
    await writeNumber(file, start - 4, kept);
    await file.truncate(start + kept);
  });
}

/** The middle of the quietest fifth of a second; of several alike, the last. */
function quietestSample(samples: Int16Array): number {
  let quietest = Number.POSITIVE_INFINITY;
  let place = samples.length;
  for (let at = samples.length - PAUSE_SAMPLES; at >= 0; at -= STEP) {
    let loudness = 0;
    for (let index = at; index < at + PAUSE_SAMPLES; index++) loudness += samples[index]! ** 2;
    if (loudness >= quietest) continue;
    quietest = loudness;
    place = at + PAUSE_SAMPLES / 2;
  }
  return place;
}

/** Where the samples lie in a file, in bytes. */
interface Sound {
  start: number;
  length: number;
}

async function withSound<Result>(
  path: string,
  use: (file: FileHandle, sound: Sound) => Promise<Result>,
): Promise<Result> {
  const file = await open(path, 'r+');
  try {
    const head = Buffer.alloc(4096);
    await file.read(head, 0, head.length, 0);
    const mark = head.indexOf('data');
    if (mark < 0) throw new Error(`${path} holds no sound`);
    const start = mark + 8;
    return await use(file, { start, length: (await file.stat()).size - start });
  } finally {
    await file.close();
  }
}

async function writeNumber(file: FileHandle, position: number, value: number): Promise<void> {
  const bytes = Buffer.alloc(4);
  bytes.writeUInt32LE(value);
  await file.write(bytes, 0, 4, position);
}
