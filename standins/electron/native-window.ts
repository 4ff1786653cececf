import { setTimeout as pause } from 'node:timers/promises';
import type { Rectangle, Size } from 'electron';
import { windowSystem } from './screen';
import type { Frame, X11 } from './x11';

/** What Chromium can't do with its windows, and the window system can. */
export interface NativeWindow {
  id: number;
  /** False where no window manager would maximise it. */
  managed: boolean;
  show(): void;
  hide(): void;
  setAlwaysOnTop(on: boolean): void;
  setSkipTaskbar(on: boolean): void;
  setOnEveryWorkspace(on: boolean): void;
  setClickThrough(on: boolean): void;
  removeFrame(): void;
  /** The width of the frame's sides, once the window is shown in one. */
  sides(): Promise<Frame>;
  setParent(parent: NativeWindow): void;
  /** The least size that the user can give the window; with `fixed`, the only one. */
  limitSize(size: Size, fixed: boolean): void;
  /** Leaves only these parts of the window. */
  setShape(parts: Rectangle[]): void;
  refuseFocus(): void;
}

const tries = 50;

/** Finds a new window and hides it; none where the window system is out of reach. */
export async function findHidden(name: string): Promise<NativeWindow | undefined> {
  const x11 = windowSystem();
  if (!x11) return undefined;
  for (let left = tries; left > 0; left--) {
    const id = await x11.find(name);
    if (id !== undefined) {
      await x11.withdraw(id);
      return control(x11, id, await x11.isManaged());
    }
    await pause(20);
  }
  return undefined;
}

const control = (x11: X11, id: number, managed: boolean): NativeWindow => ({
  id,
  managed,
  show: () => x11.map(id),
  hide: () => void x11.withdraw(id),
  setAlwaysOnTop: (on) => void x11.setStates(id, on, ['ABOVE']),
  setSkipTaskbar: (on) => void x11.setStates(id, on, ['SKIP_TASKBAR']),
  setOnEveryWorkspace: (on) => void x11.setStates(id, on, ['STICKY']),
  setClickThrough: (on) => void x11.setClickThrough(id, on),
  removeFrame: () => void x11.removeFrame(id),
  async sides() {
    for (let left = managed ? tries : 0; left > 0; left--) {
      const frame = await x11.frameOf(id);
      if (frame) return frame;
      await pause(10);
    }
    return { left: 0, right: 0, top: 0, bottom: 0 };
  },
  setParent: (parent) => x11.setParent(id, parent.id),
  limitSize: (size, fixed) => x11.limitSize(id, size, fixed),
  setShape: (parts) => void x11.setShape(id, parts),
  refuseFocus: () => x11.refuseFocus(id),
});
