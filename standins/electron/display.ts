import { spawn } from 'node:child_process';
import type { Readable, Writable } from 'node:stream';

export interface VirtualDisplay {
  /** The value for DISPLAY. */
  name: string;
  close(): void;
}

/** Ends the screen when its input ends, which it does with the process that asked for it. */
const UNTIL_INPUT_ENDS = 'Xvfb "$@" & cat >/dev/null; kill $!';

/** Starts a virtual screen on a free display number. It ends with this process, however that ends. */
async function startDisplay(size = '1440x900'): Promise<VirtualDisplay> {
  const options = ['-displayfd', '3', '-screen', '0', `${size}x24`, '-nolisten', 'tcp', '-noreset'];
  const server = spawn('sh', ['-c', UNTIL_INPUT_ENDS, 'sh', ...options], {
    stdio: ['pipe', 'ignore', 'ignore', 'pipe'],
    // A Ctrl+C is the application's to handle, which still needs its screen then.
    detached: true,
  });
  const [input, , , answer] = server.stdio as unknown as [Writable, null, null, Readable];
  const number = await new Promise<string>((resolve, reject) => {
    let text = '';
    answer.on('data', (chunk: Buffer) => {
      text += chunk;
      if (text.includes('\n')) resolve(text.trim());
    });
    answer.on('end', () => reject(new Error("There's no screen, and no Xvfb to make one.")));
    server.on('error', reject);
  });
  for (const handle of [server, input, answer]) (handle as unknown as { unref(): void }).unref();
  return { name: `:${number}`, close: () => input.end() };
}

/** Sees to it that there is a screen; the one it makes is put into DISPLAY. */
export async function ensureDisplay(): Promise<VirtualDisplay | undefined> {
  if (process.env.DISPLAY || process.platform !== 'linux') return undefined;
  const display = await startDisplay();
  process.env.DISPLAY = display.name;
  return display;
}
