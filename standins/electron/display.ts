import { spawn } from 'node:child_process';

export interface VirtualDisplay {
  /** The value for DISPLAY. */
  name: string;
  close(): void;
}

/** Starts a virtual screen on a free display number. It ends with this process. */
export async function startDisplay(size = '1440x900'): Promise<VirtualDisplay> {
  const options = ['-displayfd', '3', '-screen', '0', `${size}x24`, '-nolisten', 'tcp', '-noreset'];
  // A Ctrl+C must not take the screen away before the windows on it have closed.
  const server = spawn('Xvfb', options, {
    stdio: ['ignore', 'ignore', 'ignore', 'pipe'],
    detached: true,
  });
  const close = () => {
    process.off('exit', close);
    server.kill();
  };
  process.once('exit', close);
  const number = await new Promise<string>((resolve, reject) => {
    let text = '';
    server.stdio[3]!.on('data', (chunk: Buffer) => {
      text += chunk;
      if (text.includes('\n')) resolve(text.trim());
    });
    server.on('error', () => reject(new Error("There's no screen, and no Xvfb to make one.")));
    server.on('exit', () => reject(new Error('The virtual screen ended as it started.')));
  });
  server.unref();
  (server.stdio[3] as unknown as { unref(): void }).unref();
  return { name: `:${number}`, close };
}

/** Sees to it that there is a screen; the one it makes is put into DISPLAY. */
export async function ensureDisplay(): Promise<VirtualDisplay | undefined> {
  if (process.env.DISPLAY || process.platform !== 'linux') return undefined;
  const display = await startDisplay();
  process.env.DISPLAY = display.name;
  return display;
}
