/*
 * Runs a fresh registry per test on a fake clock, which drives both its time stamps and its sweep.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { RunRegistry } from './run-registry';

const task = (digit: number) => `${digit}0000000-0000-4000-8000-00000000000A`;
let registry: RunRegistry;
beforeEach(() => {
  vi.useFakeTimers();
  registry = new RunRegistry();
});
afterEach(() => vi.useRealTimers());

test('a run unknown so far goes to the conversation it names, and to no other that waits for one', () => {
  expect(registry.resolve('a', task(1))).toBe(task(1));
  // The first binding of a run wins: it stays with task 1, so task 3 never shows up as busy.
  registry.bind('a', task(3));
  registry.addPendingSend(task(2));
  expect(registry.resolve('routine', 'main')).toBeUndefined();
  expect(registry.resolve('unnamed', undefined)).toBeUndefined();
  expect(registry.runningTaskIds()).toEqual([task(1), task(2)]);
});

test('every change is announced, with each busy conversation once', () => {
  const heard: string[][] = [];
  registry.onChange = (ids) => heard.push(ids);
  registry.addPendingSend('x');
  registry.bind('a', 'x');
  registry.bind('b', 'x');
  registry.releaseConversation('x');
  // Nothing is left to release this time, so no fifth announcement follows.
  registry.releaseConversation('x');
  expect(heard).toEqual([['x'], ['x'], ['x'], []]);
});

test('what is not heard of for long no longer counts as busy', () => {
  registry.startSweep();
  registry.bind('quiet', 'x');
  registry.bind('alive', 'y');
  registry.addPendingSend('z');
  // The sweep comes every 30 seconds and drops a pending send only once it is past 60, so z goes
  // at 90.
  vi.advanceTimersByTime(91_000);
  expect(registry.runningTaskIds()).toEqual(['x', 'y']);
  vi.advanceTimersByTime(300_000);
  registry.conversationOf('alive');
  // At 631 seconds the silent run has gone with the sweep at 630; the other was last heard at 391.
  vi.advanceTimersByTime(240_000);
  expect(registry.runningTaskIds()).toEqual(['y']);
});

test('after a lost connection a run that stays silent is over soon', () => {
  registry.startSweep();
  registry.bind('ended unheard', 'x');
  registry.bind('goes on', 'y');
  // Sets both runs back to 540 seconds idle, so the silent one is past 600 at the sweep after 90
  // seconds.
  registry.doubtRuns();
  registry.conversationOf('goes on');
  vi.advanceTimersByTime(91_000);
  expect(registry.runningTaskIds()).toEqual(['y']);
});
