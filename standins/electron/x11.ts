import type { Point, Rectangle, Size } from 'electron';
import { words, X11Connection } from './x11-connection';

export interface X11 {
  /** Every monitor, the primary one first. */
  monitors(): Promise<{ bounds: Rectangle; workArea: Rectangle }[]>;
  pointer(): Promise<Point>;
  /** Whether a window manager runs: without one, windows have no states. */
  isManaged(): Promise<boolean>;
  /** The window whose class holds a name; none while it hasn't appeared. */
  find(name: string): Promise<number | undefined>;
  map(window: number): void;
  /** Takes a window off the screen and off the task bar. */
  withdraw(window: number): Promise<void>;
  /** Asks the window manager to keep a window in certain states, or no longer. */
  setStates(window: number, on: boolean, states: WindowState[]): Promise<void>;
  removeFrame(window: number): Promise<void>;
  /** How far a window's frame reaches beyond it; none while no window manager has framed it. */
  frameOf(window: number): Promise<Frame | undefined>;
  setParent(window: number, parent: number): void;
  limitSize(window: number, size: Size, fixed: boolean): void;
  /** Lets the mouse through to what lies below. */
  setClickThrough(window: number, on: boolean): Promise<void>;
  /** Leaves only these parts of a window. */
  setShape(window: number, parts: Rectangle[]): Promise<void>;
  /** Keeps the keyboard where it is when a window is clicked. */
  refuseFocus(window: number): void;
}

export type Frame = { left: number; right: number; top: number; bottom: number };
type WindowState = 'ABOVE' | 'SKIP_TASKBAR' | 'STICKY';

const mapWindow = 8;
const unmapWindow = 10;
const queryTree = 15;
const internAtom = 16;
const changeProperty = 18;
const deleteProperty = 19;
const getProperty = 20;
const sendEvent = 25;
const queryPointer = 38;
const queryExtension = 98;

const atomType = 4;
const windowType = 33;
const hintsProperty = 35;
const sizeProperty = 40;
const sizeType = 41;
/** Tells a window manager to leave the window where it is. */
const chosenPlace = 5;
const leastSize = 16;
const mostSize = 32;
const classProperty = 67;
const parentProperty = 68;
/** The events that only a window manager listens for on the root window. */
const managerEvents = 0x180000;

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
  const atoms = new Map<string, Promise<number>>();
  const atom = (name: string) => {
    const known = atoms.get(name) ?? x11.ask(internAtom, 0, named(name)).then(numberOfAtom);
    atoms.set(name, known);
    return known;
  };
  const extension = async (name: string) => {
    const reply = await x11.ask(queryExtension, 0, named(name));
    return reply?.readUInt8(8) ? reply.readUInt8(9) : undefined;
  };
  const property = async (window: number, name: number) => {
    const reply = await x11.ask(getProperty, 0, words(window, name, 0, 0, 1024));
    return reply?.subarray(32, 32 + (reply.readUInt32LE(16) * reply.readUInt8(1)) / 8);
  };

  const replace = (window: number, name: number, type: number, values: number[]) =>
    x11.send(changeProperty, 0, words(window, name, type, 32, values.length, ...values));
  const append = (window: number, name: number, type: number, values: number[]) =>
    x11.send(changeProperty, 2, words(window, name, type, 32, values.length, ...values));
  const tellManager = (event: Buffer) => {
    const full = Buffer.alloc(32);
    event.copy(full);
    x11.send(sendEvent, 0, Buffer.concat([words(root, managerEvents), full]));
  };

  async function findBelow(
    parent: number,
    name: string,
    depth: number,
  ): Promise<number | undefined> {
    const tree = await x11!.ask(queryTree, 0, words(parent));
    if (!tree) return undefined;
    const children = Array.from({ length: tree.readUInt16LE(16) }, (_, index) =>
      tree.readUInt32LE(32 + index * 4),
    );
    const classes = await Promise.all(children.map((child) => property(child, classProperty)));
    const at = classes.findIndex((value) => value?.toString().includes(`_${name}_`));
    if (at >= 0) return children[at];
    // A window manager puts each window into a frame of its own.
    if (depth === 0) return undefined;
    const found = await Promise.all(children.map((child) => findBelow(child, name, depth - 1)));
    return found.find((window) => window !== undefined);
  }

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
    isManaged: async () =>
      Boolean((await property(root, await atom('_NET_SUPPORTING_WM_CHECK')))?.length),
    find: (name) => findBelow(root, name, 2),
    map: (window) => x11.send(mapWindow, 0, words(window)),
    async withdraw(window) {
      x11.send(unmapWindow, 0, words(window));
      tellManager(words(18, root, window, 0));
      // The frame is gone with it; the next one is told anew.
      x11.send(deleteProperty, 0, words(window, await atom('_NET_FRAME_EXTENTS')));
    },
    async setStates(window, on, states) {
      const [property, ...wanted] = await Promise.all(
        ['_NET_WM_STATE', ...states.map((state) => `_NET_WM_STATE_${state}`)].map(atom),
      );
      for (const state of wanted)
        tellManager(words(33 | (32 << 8), window, property!, on ? 1 : 0, state, 0, 1));
      // A window that isn't shown yet has no manager to ask: it reads this when it takes over.
      if (on) append(window, property!, atomType, wanted);
    },
    async removeFrame(window) {
      const hints = await atom('_MOTIF_WM_HINTS');
      replace(window, hints, hints, [2, 0, 0, 0, 0]);
    },
    async frameOf(window) {
      const extents = await property(window, await atom('_NET_FRAME_EXTENTS'));
      if (!extents || extents.length < 16) return undefined;
      const [left, right, top, bottom] = [0, 4, 8, 12].map((at) => extents.readUInt32LE(at));
      return { left, right, top, bottom } as Frame;
    },
    setParent: (window, parent) => replace(window, parentProperty, windowType, [parent]),
    limitSize(window, { width, height }, fixed) {
      const hints = new Array<number>(18).fill(0);
      hints[0] = chosenPlace | leastSize | (fixed ? mostSize : 0);
      hints.splice(5, 4, width, height, width, height);
      replace(window, sizeProperty, sizeType, hints);
    },
    async setClickThrough(window, on) {
      const shape = await extension('SHAPE');
      if (shape === undefined) return;
      // The part that takes the mouse: no rectangle at all, or again the whole window.
      if (on) x11.send(shape, 1, words(2 << 8, window, 0));
      else x11.send(shape, 2, words(2 << 8, window, 0, 0));
    },
    async setShape(window, parts) {
      const shape = await extension('SHAPE');
      const corners = parts.flatMap(({ x, y, width, height }) => [
        x | (y << 16),
        width | (height << 16),
      ]);
      if (shape !== undefined) x11.send(shape, 1, words(0, window, 0, ...corners));
    },
    // The one thing it says is that the window takes no input.
    refuseFocus: (window) =>
      replace(window, hintsProperty, hintsProperty, [1, 0, 0, 0, 0, 0, 0, 0, 0]),
  };
}

const numberOfAtom = (reply: Buffer | undefined) => reply?.readUInt32LE(8) ?? 0;

function common(a: Rectangle, b: Rectangle): Rectangle {
  const x = Math.max(a.x, b.x);
  const y = Math.max(a.y, b.y);
  const width = Math.min(a.x + a.width, b.x + b.width) - x;
  const height = Math.min(a.y + a.height, b.y + b.height) - y;
  return width > 0 && height > 0 ? { x, y, width, height } : a;
}
