/*
 * Speaks the X11 wire protocol over a socket. `open` finds the display, greets the server with the
 * user's cookie and reads the root window and screen size from the answer; only then does the
 * instance take over the socket's data. Requests are numbered as they go out, and incoming replies
 * are matched to their waiting promises by that number. Failures show up as `undefined` rather
 * than as exceptions.
 */
import { readFileSync } from 'node:fs';
import { connect, type Socket } from 'node:net';
import { homedir } from 'node:os';
import { join } from 'node:path';

/** A connection to the X server: whole requests out, replies back in order. */
export class X11Connection {
  /**
   * The server counts requests too and puts the low 16 bits of its count into each reply. Every
   * request must therefore raise this by one, even one without a reply; after 65535 comes 0.
   */
  private sequence = 0;
  private readonly waiting = new Map<number, (reply: Buffer | undefined) => void>();
  private buffered: Buffer = Buffer.alloc(0);

  private constructor(
    private readonly socket: Socket,
    readonly root: number,
    readonly size: { width: number; height: number },
  ) {
    socket.on('data', (chunk: Buffer) => this.read(chunk));
    socket.on('close', () => {
      for (const resolve of this.waiting.values()) resolve(undefined);
      this.waiting.clear();
    });
    // An open connection alone doesn't keep the process running.
    socket.unref();
  }

  /** Connects to the display named in the environment; none where there is no X server. */
  static async open(display = process.env.DISPLAY): Promise<X11Connection | undefined> {
    // `:99.0` gives an empty host and number 99, so the local socket `X99`; `host:1` gives TCP
    // port 6001.
    const [, host, number] = /^(.*):(\d+)(?:\.\d+)?$/.exec(display ?? '') ?? [];
    if (number === undefined) return undefined;
    const local = !host || host === 'unix';
    const socket = connect(
      local
        ? { path: `/tmp/.X11-unix/X${number}` }
        : { host: host as string, port: 6000 + Number(number) },
    );
    try {
      const setup = await greet(socket, cookieFor(number));
      // The first screen follows the fixed part, the padded vendor name and 8 bytes per pixel
      // format. A 20-byte name and 7 formats give 40 + 20 + 56 = 116.
      const screens = 40 + pad(setup.readUInt16LE(24)) + setup.readUInt8(29) * 8;
      const size = {
        width: setup.readUInt16LE(screens + 20),
        height: setup.readUInt16LE(screens + 22),
      };
      return new X11Connection(socket, setup.readUInt32LE(screens), size);
    } catch {
      socket.destroy();
      return undefined;
    }
  }

  /** Sends a request that has no reply. */
  send(opcode: number, detail: number, body: Buffer): void {
    const padded = pad(body.length);
    const request = Buffer.alloc(4 + padded);
    request.writeUInt8(opcode, 0);
    request.writeUInt8(detail, 1);
    // The length counts 4-byte units, header included: an 8-byte body gives 3.
    request.writeUInt16LE(1 + padded / 4, 2);
    body.copy(request, 4);
    this.sequence = (this.sequence + 1) & 0xffff;
    if (this.socket.writable) this.socket.write(request);
  }

  /** Sends a request and awaits its reply; none when the server refuses it. */
  ask(opcode: number, detail: number, body: Buffer): Promise<Buffer | undefined> {
    if (!this.socket.writable) return Promise.resolve(undefined);
    this.send(opcode, detail, body);
    return new Promise((resolve) => this.waiting.set(this.sequence, resolve));
  }

  private read(chunk: Buffer): void {
    this.buffered = Buffer.concat([this.buffered, chunk]);
    // Chunks can split or join messages. Each takes at least 32 bytes, and a reply states how many
    // 4-byte units follow; an incomplete one waits for the next chunk.
    while (this.buffered.length >= 32) {
      const kind = this.buffered.readUInt8(0);
      const length = kind === 1 ? 32 + this.buffered.readUInt32LE(4) * 4 : 32;
      if (this.buffered.length < length) return;
      const message = this.buffered.subarray(0, length);
      this.buffered = this.buffered.subarray(length);
      // 0 is an error, 1 a reply; the rest are events, which nobody here asked for.
      if (kind > 1) continue;
      const sequence = message.readUInt16LE(2);
      this.waiting.get(sequence)?.(kind === 1 ? message : undefined);
      this.waiting.delete(sequence);
    }
  }
}

/** The body of a request, from 32-bit values. */
export const words = (...values: number[]) => Buffer.from(Uint32Array.from(values).buffer);

/**
 * Rounds up to a multiple of four: 5 becomes 8, while 0 and 8 stay.
 */
const pad = (length: number) => Math.ceil(length / 4) * 4;

function greet(socket: Socket, cookie: Buffer): Promise<Buffer> {
  const name = cookie.length > 0 ? 'MIT-MAGIC-COOKIE-1' : '';
  const hello = Buffer.alloc(12 + pad(name.length) + pad(cookie.length));
  // `l` announces little-endian numbers, which the reads and writes here rely on.
  hello.write('l', 0);
  hello.writeUInt16LE(11, 2);
  hello.writeUInt16LE(name.length, 6);
  hello.writeUInt16LE(cookie.length, 8);
  hello.write(name, 12);
  cookie.copy(hello, 12 + pad(name.length));
  socket.write(hello);

  return new Promise((resolve, reject) => {
    let received: Buffer = Buffer.alloc(0);
    const hear = (chunk: Buffer) => {
      received = Buffer.concat([received, chunk]);
      // The header's 8 bytes hold the length of the rest in 4-byte units.
      if (received.length < 8 || received.length < 8 + received.readUInt16LE(6) * 4) return;
      socket.off('data', hear);
      if (received.readUInt8(0) === 1) resolve(received);
      else reject(new Error('The X server refused the connection'));
    };
    socket.on('data', hear);
    socket.on('error', reject);
    socket.on('close', () => reject(new Error('The X server closed the connection')));
  });
}

/** The secret that lets this user in, from the file that the session keeps it in. */
function cookieFor(display: string): Buffer {
  let file: Buffer;
  try {
    file = readFileSync(process.env.XAUTHORITY || join(homedir(), '.Xauthority'));
  } catch {
    return Buffer.alloc(0);
  }
  // Skips the 2-byte family that opens each entry; the loop's step does so for later ones.
  let at = 2;
  const next = () => {
    const length = file.readUInt16BE(at);
    at += 2 + length;
    return file.subarray(at - length, at);
  };
  for (; at < file.length; at += 2) {
    // The calls must run in this order, as each moves `at` past one length-prefixed field. The
    // first, the address, is ignored.
    const [, number, name, data] = [next(), next(), next(), next()];
    // An entry without a number fits any display.
    const fits = number.length === 0 || number.toString() === display;
    if (fits && name.toString() === 'MIT-MAGIC-COOKIE-1') return data;
  }
  return Buffer.alloc(0);
}
