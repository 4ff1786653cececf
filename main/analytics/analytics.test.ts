/*
 * Follows a report from the logger through the sender to the queue on disk, then tests the check
 * of page input and the console hook. Each test gets its own logger, queue file and fake clock,
 * while the logger's sender is a mock whose answer decides between delivered and kept. The
 * signed-in user is a shared variable read at call time by the logger and the mocked sign-in
 * service, so a test changes user by assigning it.
 */
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { AnalyticsAction } from '../../bridge/analytics';
import { newFolder } from '../../bridge/shared/folder-fixture';
import { MainProcessAnalyticsLogger } from './analytics-logger';
import { validateAnalyticsAction } from './channels';
import { hearConsole, reportErrorsTo, runUnheard } from './error-hooks';
import { OfflineQueue, type Report } from './offline-queue';
import { reportOf, sendReport } from './reporting';

/** Who is signed in. */
let userId: string | null;
const request = vi.fn(async () => null);
// Vitest moves these mocks above the imports, so the variables may be read only inside functions
// that run later.
vi.mock('../sign-in/auth-service', () => ({ getAuthService: () => ({ getUserId: () => userId }) }));
vi.mock('../backend/api-client', () => ({ getApiClient: () => ({ request }) }));

const info = { app_version: '1.2.3', electron_version: '40', os_platform: 'linux' };
let file: string;
let offline: OfflineQueue;
const send = vi.fn<(report: Report) => Promise<boolean>>();
let logger: MainProcessAnalyticsLogger;

beforeEach(() => {
  // The logger starts its interval when constructed, so the clock must be faked first.
  vi.useFakeTimers();
  userId = 'ada';
  file = join(newFolder('analytics'), 'queue.json');
  offline = new OfflineQueue(() => file);
  send.mockReset().mockResolvedValue(true);
  logger = new MainProcessAnalyticsLogger(info, send, offline, () => userId);
});
afterEach(() => {
  // Stops the interval. After a test that destroyed the logger itself, this finds the lists empty
  // and adds nothing.
  logger.destroy();
  vi.useRealTimers();
});

const log = (from: number, to: number) => {
  for (let id = from; id <= to; id++) logger.lifecycle(String(id));
};
const ids = (reports: Report[]) => reports.map(({ action }) => Number(action.item_id));
const kept = (id: number, userId: string | null = 'ada') =>
  ({ action: { item_id: String(id) }, userId }) as Report;

test('actions are sent in order, ten at once or after five seconds', async () => {
  log(1, 9);
  await vi.advanceTimersByTimeAsync(4999);
  expect(send).not.toHaveBeenCalled();
  await vi.advanceTimersByTimeAsync(1);
  expect(ids(send.mock.calls.flat())).toEqual([1, 2, 3, 4, 5, 6, 7, 8, 9]);

  const stack = 'at run (/home/ada/x/z.js)';
  logger.error('auth_proxy', 'cannot read /home/ada/x/y.json', { port: 1, stack });
  await logger.flush();
  expect(send.mock.lastCall?.[0].action).toEqual({
    action_type: 'error',
    item_type: 'system',
    item_id: 'auth_proxy',
    session_id: expect.stringMatching(/^desktop_main_session_\d+_[a-z0-9]{1,9}$/),
    request_data: null,
    metadata: expect.objectContaining({
      ...info,
      platform: 'desktop_main',
      port: 1,
      stack: 'at run (<path>/z.js)',
    }),
    success: false,
    error_message: 'cannot read <path>/y.json',
  });
});

test('what fails waits on disk for the next start, in order', async () => {
  send.mockImplementation(async ({ action }) => action.item_id === '1');
  log(1, 12);
  // The tenth report has started a flush: 1 arrives, 2 fails and takes 3 to 10 to disk with it.
  // Reports 11 and 12 follow when the timer fires.
  await vi.advanceTimersByTimeAsync(5000);
  send.mockClear().mockResolvedValue(true);
  await logger.drainOfflineQueue();
  expect(ids(send.mock.calls.flat())).toEqual([2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12]);
  expect(offline.drainFor('ada')).toEqual([]);
});

test('what one user has done is sent in no other name', async () => {
  send.mockResolvedValue(false);
  log(1, 2);
  await logger.flush();
  offline.enqueue([kept(3, null), kept(4, 'ben')]);
  send.mockClear().mockResolvedValue(true);
  // With nobody signed in nothing is drained; ben then takes the unowned 3 and his own 4, and ada
  // gets 1 and 2.
  for (const next of [null, 'ben', 'ada']) {
    userId = next;
    await logger.drainOfflineQueue();
  }
  expect(ids(send.mock.calls.flat())).toEqual([3, 4, 1, 2]);

  const click = { action_type: 'click' } as AnalyticsAction;
  expect(await sendReport(reportOf(click))).toBe(true);
  // A report made now still carries ada, the last known user, so sending it under ben is refused
  // before any request.
  userId = null;
  // The page's last clicks arrive when their user has signed out already.
  const last = reportOf(click);
  userId = 'ben';
  expect(await sendReport(last)).toBe(false);
  expect(request).toHaveBeenCalledOnce();
});

test('quitting keeps what has not arrived, an old rest included, and ends the logger', async () => {
  offline.enqueue([kept(0)]);
  // A promise that never settles keeps 0 and the batch of 1 to 10 in flight while 11 and 12 are
  // queued; destroying must save them in that order.
  send.mockReturnValue(new Promise(() => {}));
  void logger.drainOfflineQueue();
  log(1, 12);
  logger.destroy();
  log(13, 13);
  expect(ids(offline.drainFor('ada'))).toEqual([0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12]);
});

test('the queue on disk keeps the newest 500 and survives damage', () => {
  // Broken JSON counts as an empty queue, so only the 600 new reports matter and the oldest 100 of
  // them drop out.
  writeFileSync(file, '{"pend');
  const reports = Array.from({ length: 600 }, (_, id) => kept(id));
  offline.enqueue(reports.slice(0, 300));
  offline.enqueue(reports.slice(300));
  const left = ids(offline.drainFor('ada'));
  expect([left.length, left[0], left.at(-1)]).toEqual([500, 100, 599]);
});

// Without its text the click takes 33 characters of JSON, so the two long ones come to 10,000,
// just allowed, and 10,001. A bigint makes serializing throw, which counts as a refusal.
test.each([
  [{ action_type: 'click' }, true],
  [{ action_type: 'hover' }, false],
  [{ action_type: 'click', text: 'x'.repeat(10_000 - 33) }, true],
  [{ action_type: 'click', text: 'x'.repeat(10_000 - 32) }, false],
  [{ action_type: 'click', big: 1n }, false],
  [null, false],
])('the page may send %o: %s', (action, isValid) => {
  expect(validateAnalyticsAction(action)).toBe(isValid);
});

test('errors on the console are reported, but not those of reporting itself', () => {
  const written: unknown[][] = [];
  const target = { error: (...args: unknown[]) => void written.push(args) };
  hearConsole(target);
  target.error('before anybody listens');
  const reported: string[] = [];
  reportErrorsTo((type, message) => {
    reported.push(`${type}: ${message}`);
    target.error('the report failed');
  });
  target.error('disk full', { free: 0 });
  target.error('disk full', { free: 0 });
  target.error('POST /analytics/log-action refused');
  runUnheard(() => target.error('no answer'));
  expect(reported).toEqual([
    'console_error: before anybody listens',
    'console_error: disk full {"free":0}',
  ]);
  // Five errors come from the test and two from the reporter: being left out of the reports keeps
  // none of them from the console.
  expect(written).toHaveLength(7);
});
