// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { AnalyticsAction } from '../../bridge/analytics';
import { fakeBridge, mount } from '../app/page-fixture';
import { useDesktopAnalytics } from '.';

const logAction = vi.fn(async (_action: AnalyticsAction) => ({ success: true }));
const queueAction = vi.fn(async (_action: AnalyticsAction) => {});
/**
 * Takes the place of the console's own error function, so the test can count what still gets
 * written.
 */
const write = vi.fn();

// The console must be replaced before a screen is mounted, since capturing wraps whatever
// console.error it finds then. Clearing the mocks keeps calls of one test out of the next.
beforeEach(() => {
  vi.useFakeTimers();
  vi.clearAllMocks();
  vi.stubGlobal('console', { ...console, error: write });
  const info = { app_version: '1.2.3', electron_version: '40', os_platform: 'linux' };
  fakeBridge({ analytics: { logAction, queueAction, getAppInfo: async () => info } });
});
afterEach(() => void vi.useRealTimers());

function Screen() {
  useDesktopAnalytics();
  // Stops each click on its way down. Reports still arrive because the listener sits on window,
  // which the capture phase reaches first.
  return (
    <section onClickCapture={(event) => event.stopPropagation()}>
      <button type="button">
        Save <svg data-click="icon" />
      </button>
      <button type="button" aria-label="Close">
        <svg data-click="named" />
      </button>
      <p data-click="text">what the user wrote</p>
    </section>
  );
}

const sent = () => logAction.mock.calls.map(([action]) => action);

// The icon takes its name from the button's text and the other one from aria-label. The paragraph
// has no label, so its tag is reported and not what was written in it.
test.each([
  ['icon', 'button', 'Save', 'svg'],
  ['named', 'button', 'Close', 'svg'],
  ['text', 'p', 'p', 'p'],
])('a click on the %s is reported as %s "%s"', async (part, type, item, tag) => {
  const { container } = mount(<Screen />);
  // Lets the app info arrive before the click, as its version is copied into an action when that
  // is built.
  await vi.advanceTimersByTimeAsync(0);
  const target = container.querySelector(`[data-click="${part}"]`)!;
  target.dispatchEvent(new MouseEvent('click', { bubbles: true, clientX: 3, clientY: 4 }));
  // One action is below the batch size, so it waits for the five-second timer.
  await vi.advanceTimersByTimeAsync(5000);
  expect(sent()).toMatchObject([
    {
      action_type: 'click',
      item_type: type,
      item_id: item,
      success: true,
      metadata: {
        platform: 'desktop',
        app_version: '1.2.3',
        tag,
        mouse_position: { x: 3, y: 4 },
      },
    },
  ]);
});

test('errors are reported while the screen is shown, and kept when the main process fails', async () => {
  // Only the first send fails, which should put exactly that action into the main process's queue.
  logAction.mockRejectedValueOnce(new Error('no handler'));
  const { unmount } = mount(<Screen />);
  console.error('failed in /home/ada/x/y.ts');
  // The repeat is written to the console like the first, but not reported again.
  console.error('failed in /home/ada/x/y.ts');
  const error = Object.assign(new Error(), { stack: 'at /home/ada/x/z.ts' });
  window.dispatchEvent(new ErrorEvent('error', { message: 'x is undefined', error }));
  // Unmounting sends what is waiting and puts the console back, so the next error is written
  // without a report.
  unmount();
  console.error('signed out');
  await vi.advanceTimersByTimeAsync(0);
  expect(sent().map(({ item_id, error_message }) => [item_id, error_message])).toEqual([
    ['console_error', 'failed in <path>/y.ts'],
    ['javascript_error', 'x is undefined'],
  ]);
  expect(sent()[1]?.metadata.stack).toBe('at <path>/z.ts');
  expect(queueAction).toHaveBeenCalledOnce();
  // Two equal failures and the one after unmounting; the page error doesn't pass through the
  // console.
  expect(write).toHaveBeenCalledTimes(3);
});
