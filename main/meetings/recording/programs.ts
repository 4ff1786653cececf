import { type ChildProcess, execFile } from 'node:child_process';
import { existsSync } from 'node:fs';
import { homedir } from 'node:os';
import { delimiter, join } from 'node:path';
import { app } from 'electron';

/** Transcribing must leave the computer usable: no more of its programs run side by side. */
const MOST_AT_ONCE = 2;
const MAX_OUTPUT = 10 * 1024 * 1024;

/** Where an executable lies; its first place when it lies nowhere. */
export function resolveBin(name: string): string {
  const arch = process.arch === 'arm64' ? 'arm64' : 'x86_64';
  const file = process.platform === 'win32' ? `${name}.exe` : name;
  const shipped = resourceFolders().flatMap((folder) => [
    join(folder, 'bin', `${name}-${arch}`),
    join(folder, 'bin', file),
  ]);
  const installed = ['/opt/homebrew/bin', '/usr/local/bin', ...searchPath()];
  return firstThatExists([...shipped, ...installed.map((folder) => join(folder, file))]);
}

export function resolveModel(file: string): string {
  return firstThatExists([
    ...resourceFolders().map((folder) => join(folder, 'models', file)),
    join(homedir(), '.local/share/whisper-cpp/models', file),
  ]);
}

const resourceFolders = () => [
  join(app.getAppPath(), 'resources'),
  ...(process.resourcesPath ? [process.resourcesPath] : []),
];

const searchPath = () => (process.env.PATH ?? '').split(delimiter).filter(Boolean);

const firstThatExists = (files: string[]) => files.find((file) => existsSync(file)) ?? files[0]!;

const MODEL = 'ggml-base.en.bin';

interface Whisper {
  program: string;
  model: string;
}

/** The program that writes down what it hears, and the model it needs for that. */
export function findWhisper(): Whisper {
  const installed = { program: resolveBin('whisper-cli'), model: resolveModel(MODEL) };
  const other = process.env.TINDRAL_WHISPER_DIR;
  if (!other || isThere(installed)) return installed;
  return { program: join(other, 'whisper-cli'), model: join(other, MODEL) };
}

const isThere = ({ program, model }: Whisper) => existsSync(program) && existsSync(model);

export const isWhisperAvailable = () => isThere(findWhisper());
export const isFfmpegAvailable = () => existsSync(resolveBin('ffmpeg'));

const running = new Set<ChildProcess>();
const waiting: (() => void)[] = [];
let free = MOST_AT_ONCE;

/** Runs a program to its end and yields what it printed. Fails when the program does, or takes longer. */
export async function run(program: string, args: string[], timeout: number): Promise<string> {
  if (free > 0) free--;
  else await new Promise<void>((resolve) => waiting.push(resolve));
  try {
    return await new Promise((resolve, reject) => {
      const child = execFile(
        program,
        args,
        { timeout, maxBuffer: MAX_OUTPUT, windowsHide: true },
        (error, stdout) => {
          running.delete(child);
          if (error) reject(error);
          else resolve(stdout);
        },
      );
      running.add(child);
    });
  } finally {
    const next = waiting.shift();
    if (next) next();
    else free++;
  }
}

/** Ends what still runs: nobody is there any more to read it. */
export function stopPrograms(): void {
  waiting.length = 0;
  for (const child of running) child.kill();
}
