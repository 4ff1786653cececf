import type { Point, Rectangle } from 'electron';
import { words, X11Connection } from './x11-connection';

export interface X11 {
  /** Every monitor, the primary one first. */
  monitors(): Promise<{ bounds: Rectangle; workArea: Rectangle }[]>;
  pointer(): Promise<Point>;
}

const getProperty = 20;
const internAtom = 16;
const queryPointer = 38;
const queryExtension = 98;

export async function connectX11(): Promise<X11 | undefined> {
  const x11 = await X11Connection.open();
  if (!x11) return undefined;
  const { root, size } = x11;

  const named = (name: string) => {
    const body = Buffer.alloc(4 + name.length);
    body.writeUInt16LE(name.length, 0);
    body.write(name, 4);
    return body;
  };
  const atom = async (name: string) =>
    (await x11.ask(internAtom, 0, named(name)))?.readUInt32LE(8) ?? 0;
  const extension = async (name: string) => {
    const reply = await x11.ask(queryExtension, 0, named(name));
    return reply?.readUInt8(8) ? reply.readUInt8(9) : undefined;
  };
  const property = async (window: number, name: number) => {
    const reply = await x11.ask(getProperty, 0, words(window, name, 0, 0, 1024));
    return reply?.subarray(32, 32 + (reply.readUInt32LE(16) * reply.readUInt8(1)) / 8);
  };

  async function monitorBounds(): Promise<Rectangle[]> {
    const whole = [{ x: 0, y: 0, ...size }];
    const randr = await extension('RANDR');
    if (randr === undefined) return whole;
    await x11!.ask(randr, 0, words(1, 5));
    const reply = await x11!.ask(randr, 42, words(root, 1));
    if (!reply) return whole;
    const found: (Rectangle & { primary: number })[] = [];
    for (let left = reply.readUInt32LE(12), at = 32; left > 0; left--) {
      found.push({
        primary: reply.readUInt8(at + 4),
        x: reply.readInt16LE(at + 8),
        y: reply.readInt16LE(at + 10),
        width: reply.readUInt16LE(at + 12),
        height: reply.readUInt16LE(at + 14),
      });
      at += 24 + reply.readUInt16LE(at + 6) * 4;
    }
    found.sort((a, b) => b.primary - a.primary);
    return found.length > 0 ? found.map(({ primary: _, ...bounds }) => bounds) : whole;
  }

  return {
    async monitors() {
      const area = await property(root, await atom('_NET_WORKAREA'));
      const [x, y, width, height] =
        area && area.length >= 16
          ? ([0, 4, 8, 12].map((at) => area.readUInt32LE(at)) as [number, number, number, number])
          : [0, 0, size.width, size.height];
      const free = { x, y, width, height };
      return (await monitorBounds()).map((bounds) => ({ bounds, workArea: common(bounds, free) }));
    },
    async pointer() {
      const reply = await x11.ask(queryPointer, 0, words(root));
      return reply ? { x: reply.readInt16LE(16), y: reply.readInt16LE(18) } : { x: 0, y: 0 };
    },
  };
}

function common(a: Rectangle, b: Rectangle): Rectangle {
  const x = Math.max(a.x, b.x);
  const y = Math.max(a.y, b.y);
  const width = Math.min(a.x + a.width, b.x + b.width) - x;
  const height = Math.min(a.y + a.height, b.y + b.height) - y;
  return width > 0 && height > 0 ? { x, y, width, height } : a;
}
