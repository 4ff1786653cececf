// @vitest-environment happy-dom
import { act } from 'react';
import { beforeEach, expect, test, vi } from 'vitest';
import type { UpdateStartupStatus } from '../../../bridge/updates';
import { fakeBridge, mount } from '../page-fixture';
import { LoadingScreen } from '.';
import { HINTS } from './hints';

/**
 * Shared by all tests, so its calls and its answer are reset before each.
 */
const quitAndInstall = vi.fn<() => Promise<void>>();

beforeEach(() => {
  // Must come before the screen is mounted, or its timers would be real ones.
  vi.useFakeTimers();
  quitAndInstall.mockReset().mockResolvedValue();
  fakeBridge({ updater: { quitAndInstall } });
  // Vitest runs a function returned from `beforeEach` after the test.
  return () => vi.useRealTimers();
});

/**
 * The async variant also lets promises settle between timers, as the answer of `quitAndInstall`
 * needs.
 */
const pass = (milliseconds: number) => act(() => vi.advanceTimersByTimeAsync(milliseconds));

// The percentage is rounded, 42.6 to 43, and a missing one reads as 0%.
test.each<[UpdateStartupStatus | undefined, string]>([
  [undefined, 'This usually takes a few seconds'],
  [{ phase: 'downloading', percent: 42.6 }, 'Downloading update... 43%'],
  [{ phase: 'downloading', version: '1.4.0' }, 'Updating to v1.4.0... 0%'],
  [{ phase: 'ready' }, 'Restarting...'],
])('%j reads "%s"', (updateState, subtitle) => {
  const { container } = mount(<LoadingScreen updateState={updateState} />);
  expect(container.textContent).toContain(subtitle);
});

test('every hint is shown once, five seconds each', async () => {
  const { container } = mount(<LoadingScreen />);
  const title = () => container.querySelector('strong')?.textContent;
  const first = title();
  const seen = new Set<string | undefined>();
  // `rotateHints` changes hints at 5400 ms, 10400 and so on. Looking at 800, 5800 and 10800 falls
  // well between two changes, and one look after the last hint finds the first again.
  await pass(800);
  for (const _ of HINTS) {
    seen.add(title());
    await pass(5000);
  }
  expect(seen.size).toBe(HINTS.length);
  expect(title()).toBe(first);
  expect(quitAndInstall).not.toHaveBeenCalled();
});

test('a ready update restarts the application once, after a moment', async () => {
  const { container, render } = mount(<LoadingScreen updateState={{ phase: 'ready' }} />);
  // One millisecond short of the wait, to pin down its length of 1500.
  await pass(1499);
  expect(quitAndInstall).not.toHaveBeenCalled();
  await pass(1);
  expect(quitAndInstall).toHaveBeenCalledOnce();
  expect(container.textContent).toContain('Finishing up...');
  await pass(90_000);
  expect(container.textContent).toContain('Almost there');

  // Leaving the ready phase and coming back must not ask for a second restart.
  render(<LoadingScreen updateState={{ phase: 'downloading' }} />);
  render(<LoadingScreen updateState={{ phase: 'ready' }} />);
  await pass(2000);
  expect(quitAndInstall).toHaveBeenCalledOnce();
});

test('a restart that fails says so at once', async () => {
  // Keeps the expected failure out of the test's output.
  vi.spyOn(console, 'error').mockImplementation(() => {});
  quitAndInstall.mockRejectedValue(new Error('no update'));
  const { container } = mount(<LoadingScreen updateState={{ phase: 'ready' }} />);
  await pass(1500);
  // After a restart that was accepted, these words are looked for only 90 seconds later; here no
  // further time passes.
  expect(container.textContent).toContain('Almost there');
});

test('a restart is called off when the update is no longer ready', async () => {
  const { render } = mount(<LoadingScreen updateState={{ phase: 'ready' }} />);
  // Comes before the 1500 ms are over, so the waiting restart has to be dropped.
  render(<LoadingScreen updateState={{ phase: 'not-available' }} />);
  await pass(100_000);
  expect(quitAndInstall).not.toHaveBeenCalled();
});
