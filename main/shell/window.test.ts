/*
 * Checks with a fake window that `leaveFullScreen` holds back the next step until the full screen
 * is left, and takes it at once when there is none.
 */
import { EventEmitter, once } from 'node:events';
import type { BrowserWindow } from 'electron';
import { expect, test } from 'vitest';
import { leaveFullScreen } from './window';

/** Takes its time to leave the full screen, as on macOS. */
class SlowWindow extends EventEmitter {
  isFull = true;
  isFullScreen = () => this.isFull;
  isDestroyed = () => false;
  setFullScreen(): void {
    setTimeout(() => {
      this.isFull = false;
      this.emit('leave-full-screen');
    });
  }
}

test('what follows the full screen waits until it is left', async () => {
  const window = new SlowWindow();
  const sizes: boolean[] = [];
  const next = () => {
    sizes.push(window.isFull);
    window.emit('next');
  };
  // Listens before the call, as `once` hears only later events.
  const isDone = once(window, 'next');
  leaveFullScreen(window as unknown as BrowserWindow, next);
  expect(sizes).toEqual([]);
  await isDone;
  // Now `isFull` is false, so `next` runs before this call returns.
  leaveFullScreen(window as unknown as BrowserWindow, next);
  expect(sizes).toEqual([false, false]);
});
