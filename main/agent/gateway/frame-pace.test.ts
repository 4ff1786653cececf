import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { FramePace } from './frame-pace';

beforeEach(() => vi.useFakeTimers());
afterEach(() => vi.useRealTimers());

test('of quick steps the newest is handed on, and nothing overtakes it', () => {
  const heard: string[] = [];
  const pace = new FramePace((frame) => heard.push((frame as { event: string }).event));
  const take = (event: string, goesOn = false) => pace.take({ type: 'event', event }, goesOn);
  take('a');
  take('ab', true);
  take('abc', true);
  expect(heard).toEqual(['a']);
  vi.advanceTimersByTime(30);
  expect(heard).toEqual(['a', 'abc']);

  take('abcd', true);
  take('tool');
  expect(heard.slice(2)).toEqual(['abcd', 'tool']);
  vi.runAllTimers();
  take('abcde', true);
  expect(heard.slice(4)).toEqual(['abcde']);
});
