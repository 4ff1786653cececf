import type { Display, Point, Rectangle, Screen } from 'electron';
import { PlatformObject } from './emitter';
import { connectX11, type X11 } from './x11';

interface Monitor {
  bounds: Rectangle;
  workArea: Rectangle;
}

const unknown: Rectangle = { x: 0, y: 0, width: 1280, height: 800 };
let monitors: Monitor[] = [{ bounds: unknown, workArea: unknown }];
let pointer: Point = { x: 0, y: 0 };
let x11: X11 | undefined;

/** Learns the screen's size before the application is ready, as it may ask at once. */
export async function connectDisplay(): Promise<void> {
  x11 = await connectX11();
  if (!x11) return;
  monitors = await x11.monitors();
  await refreshPointer();
}

export const windowSystem = () => x11;

/**
 * The pointer's place can be asked for at any moment but must be there at once, so it is read
 * whenever a page has something to say: that is when the application acts.
 */
export async function refreshPointer(): Promise<void> {
  if (x11) pointer = await x11.pointer();
}

const display = ({ bounds, workArea }: Monitor, index: number) =>
  ({
    id: index + 1,
    bounds,
    workArea,
    size: { width: bounds.width, height: bounds.height },
    workAreaSize: { width: workArea.width, height: workArea.height },
    scaleFactor: 1,
  }) as Display;

const contains = ({ x, y, width, height }: Rectangle, point: Point) =>
  point.x >= x && point.x < x + width && point.y >= y && point.y < y + height;

class ScreenStandIn extends PlatformObject {
  constructor() {
    super('screen', []);
  }
  getAllDisplays = () => monitors.map(display);
  getPrimaryDisplay = () => display(monitors[0]!, 0);
  getCursorScreenPoint = () => ({ ...pointer });
  getDisplayNearestPoint = (point: Point) =>
    this.getAllDisplays().find(({ bounds }) => contains(bounds, point)) ?? this.getPrimaryDisplay();
  getDisplayMatching = ({ x, y, width, height }: Rectangle) =>
    this.getDisplayNearestPoint({ x: x + width / 2, y: y + height / 2 });
}

export const screen = new ScreenStandIn() as unknown as Screen;
