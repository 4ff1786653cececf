import { spawn } from 'node:child_process';
import { existsSync, mkdirSync, renameSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { madeUpCall, speakCall } from './made-up-call';
import { userData } from './paths';

/** What pages hear where the machine has no sound: the two sides of a call, as files. */
interface Call {
  folder: string;
  you: string;
  other: string;
}

/** TINDRAL_CALL names a folder with another call, for machines with sound too. */
function call(): Call | undefined {
  if (!process.env.TINDRAL_CALL && hasSound()) return undefined;
  const folder = process.env.TINDRAL_CALL || join(userData(), 'made-up-call');
  return { folder, you: join(folder, 'you.wav'), other: join(folder, 'other.wav') };
}

const hasSound = () => process.platform !== 'linux' || existsSync('/dev/snd') || hasSoundServer();

/** PulseAudio, or PipeWire, which speaks its language. */
const hasSoundServer = () =>
  Boolean(process.env.PULSE_SERVER) ||
  existsSync(join(process.env.XDG_RUNTIME_DIR ?? '', 'pulse', 'native'));

/** Makes Chromium's microphone hear the call. */
export function microphoneSwitches(): string[] {
  const made = call();
  return made
    ? ['--use-fake-device-for-media-stream', `--use-file-for-fake-audio-capture=${made.you}%noloop`]
    : [];
}

let speaking: Promise<void> | undefined;

/** Whether the microphone hears anything; the first time, the call has to be spoken. */
export async function hasMicrophone(): Promise<boolean> {
  const made = call();
  if (!made || existsSync(made.folder)) return true;
  speaking ??= speak(made.folder);
  try {
    await speaking;
    return true;
  } catch (error) {
    console.error(`This machine has no sound, nor can it make some up: ${error}`);
    return false;
  } finally {
    speaking = undefined;
  }
}

/** Whether one can hear what the computer plays. */
export async function hasSystemSound(): Promise<boolean> {
  return call() ? hasMicrophone() : hasSoundServer();
}

/** Its name comes last: a folder that is there is whole. */
async function speak(folder: string): Promise<void> {
  const draft = `${folder}.new`;
  rmSync(draft, { recursive: true, force: true });
  mkdirSync(draft, { recursive: true });
  await speakCall(madeUpCall, draft);
  renameSync(draft, folder);
}

/** 16-bit samples of what the computer plays, 48,000 a second, until one stops it. */
export function hearSystem(onSound: (samples: Buffer) => void): () => void {
  const made = call();
  const source = made ? ['-re', '-i', made.other] : ['-f', 'pulse', '-i', '@DEFAULT_MONITOR@'];
  const format = ['-ar', '48000', '-ac', '1', '-f', 's16le', '-'];
  const player = spawn('ffmpeg', ['-v', 'error', ...source, ...format], {
    stdio: ['ignore', 'pipe', 'inherit'],
  });
  player.on('error', (error) => console.error(`The system's sound can't be heard: ${error}`));
  let odd = Buffer.alloc(0);
  player.stdout.on('data', (data: Buffer) => {
    const whole = Buffer.concat([odd, data]);
    const end = whole.length - (whole.length % 2);
    odd = whole.subarray(end);
    if (end > 0) onSound(whole.subarray(0, end));
  });
  return () => player.kill();
}
