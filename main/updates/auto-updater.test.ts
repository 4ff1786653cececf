/*
 * Runs the updater on a fake clock against mocked releases and checks what it sends, downloads and
 * installs, and when. Each test gets a fresh updater: start() begins the startup check, the
 * entries of downloads steer the attempts one by one, and pass() moves the time on. What the
 * updater sends gathers in sent, from which phases() picks the startup statuses. The waits are
 * counted from the step before, so moving a step also shifts the timeouts after it. One test
 * leaves the updater aside and asks feedFile which file it takes.
 */
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { app } from 'electron';
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { newFolder } from '../../bridge/shared/folder-fixture';
import type { UpdateDownloadProgress } from '../../bridge/updates';
import { isQuitting, setQuitting } from '../shell/quitting';
import { AutoUpdater } from './auto-updater';
import { feedFile, type Releases } from './releases';

const newer = { version: '2.0.0', isNewer: true };
const same = { version: '1.0.0', isNewer: false };
const half: UpdateDownloadProgress = { percent: 50, bytesPerSecond: 9, transferred: 5, total: 10 };

/** Downloads in the order they were begun; each ends when the test says so. */
let downloads: {
  report: (progress: UpdateDownloadProgress) => void;
  finish: () => void;
  fail: (error: Error) => void;
}[];
let releases: { [Name in keyof Releases]: ReturnType<typeof vi.fn<Releases[Name]>> };
let sent: unknown[];
let updater: AutoUpdater;

beforeEach(() => {
  // Must come before start(), since the updater sets its timers as it starts and they have to land
  // on the fake clock.
  vi.useFakeTimers();
  for (const method of ['log', 'warn', 'error'] as const) {
    vi.spyOn(console, method).mockImplementation(() => {});
  }
  downloads = [];
  sent = [];
  releases = {
    check: vi.fn(async () => newer),
    download: vi.fn(
      (report) =>
        new Promise((finish, fail) => {
          downloads.push({ report, finish, fail });
        }),
    ),
    install: vi.fn(() => new Promise<never>(() => {})),
  };
  // Entries are kept as the channel without its prefix, followed by the payload, so one toEqual
  // checks both content and order.
  updater = new AutoUpdater(releases, '1.0.0', (channel, ...payload) => {
    sent.push([channel.replace('updater:', ''), ...payload]);
  });
});
afterEach(() => {
  // The quitting flag lives outside the updater, and a started installation leaves it set; without
  // this it would leak into the next test.
  setQuitting(false);
  vi.useRealTimers();
  vi.restoreAllMocks();
});

/**
 * The async form also lets promise callbacks run between timers, which the chain of check,
 * download and retry depends on.
 */
const pass = (ms: number) => vi.advanceTimersByTimeAsync(ms);
const phases = () =>
  sent.flatMap((entry) => {
    const [channel, payload] = entry as [string, { phase: string }];
    return channel === 'startup-status' ? [payload.phase] : [];
  });
const start = async () => {
  // Not awaited, because with a feed that keeps silent this promise never settles. Passing 0 ms is
  // enough for a check that answers at once to begin its download.
  void updater.initAutoUpdater();
  await pass(0);
};

test('an update found at start is downloaded, shown and applied by a restart', async () => {
  await start();
  downloads[0]!.report(half);
  expect(updater.getLastStartupStatus()).toMatchObject({ phase: 'downloading', percent: 50 });
  // This check finds the same release while its download still runs, and must not begin a second
  // one.
  await updater.checkForUpdatesManual();
  expect(downloads).toHaveLength(1);
  // Well past the 8 s startup limit, yet below the 30 s of silence allowed after a report: a start
  // that has found its update keeps waiting for it.
  await pass(20_000);
  downloads[0]!.finish();
  await pass(1499);
  expect(releases.install).not.toHaveBeenCalled();
  await pass(1);
  expect(releases.install).toHaveBeenCalledOnce();
  expect(isQuitting()).toBe(true);
  expect(phases()).toEqual(['checking', 'downloading', 'downloading', 'ready']);

  // The page's own road to the same restart.
  await updater.quitAndInstall();
  // The mocked install never settles, so the first call still counts as installing and the second
  // returns at once.
  expect(releases.install).toHaveBeenCalledOnce();
});

test.each<[string, () => Promise<typeof same>]>([
  ['there is none', async () => same],
  ['the feed is out of reach', () => Promise.reject(new Error('ECONNREFUSED'))],
  ['the feed keeps silent', () => new Promise(() => {})],
])('when %s, the start goes on', async (_, check) => {
  releases.check.mockImplementation(check);
  await start();
  // The silent feed needs the full 8 s limit to get here; the other two cases have ended the start
  // before.
  await pass(8000);
  expect(phases()).toEqual(['checking', 'not-available']);
  expect(releases.download).not.toHaveBeenCalled();
});

test('an update found too late for the start comes in the background', async () => {
  // The answer comes at 10 s, 2 s after the limit has ended the start.
  releases.check.mockImplementationOnce(
    () => new Promise((resolve) => setTimeout(() => resolve(newer), 10_000)),
  );
  await start();
  await pass(10_000);
  downloads[0]!.report(half);
  downloads[0]!.finish();
  await pass(60_000);
  // The first two entries are the statuses checking and not-available. No further status follows,
  // as the start is over.
  expect(sent.slice(2)).toEqual([
    ['download-progress', half],
    ['downloaded', { version: '2.0.0' }],
  ]);
  expect(releases.install).not.toHaveBeenCalled();

  expect(await updater.checkForUpdatesManual()).toEqual({ status: 'available', version: '2.0.0' });
  // The version is already downloaded, so the check just announces it again.
  expect(sent.slice(4)).toEqual([['downloaded', { version: '2.0.0' }]]);
  expect(downloads).toHaveLength(1);
});

test('a download that stalls is tried again twice, then the start goes on', async () => {
  await start();
  downloads[0]!.report(half);
  // 30 s of silence after the report end the first attempt, and 3 s later the second begins.
  await pass(30_000 + 3000);
  expect(downloads).toHaveLength(2);

  // What the first one still says counts for nothing: the second has its own silence to keep.
  await pass(40_000);
  downloads[0]!.report(half);
  downloads[0]!.fail(new Error('cancelled'));
  // 40,000 + 19,999 ms is 1 ms short of the 60 s a new attempt may keep silent. Had the late
  // report counted, percent would be 50 and the limit another one.
  await pass(19_999);
  expect(updater.getLastStartupStatus()).toMatchObject({ percent: 0 });
  expect(downloads).toHaveLength(2);
  await pass(1 + 3000);
  expect(downloads).toHaveLength(3);
  await pass(60_000);
  expect(sent.slice(-2)).toEqual([
    ['startup-status', { phase: 'not-available' }],
    ['error', { message: 'Download stalled — no progress for 60s' }],
  ]);
  await pass(60_000);
  expect(downloads).toHaveLength(3);
});

test('later checks find what has come out since, and a failure is reported once', async () => {
  releases.check.mockResolvedValueOnce(same);
  await start();
  // The periodic check is due after four hours; the start ended long before, with no update found.
  await pass(4 * 3_600_000);
  downloads[0]!.fail(new Error('disk full'));
  // Longer than the 3 s retry delay, so a retry would show up here. Outside the start there is
  // none.
  await pass(10_000);
  expect(sent.slice(2)).toEqual([['error', { message: 'disk full' }]]);
  expect(downloads).toHaveLength(1);
});

test('an installation that fails leaves the application as it was, and can be tried again', async () => {
  releases.install.mockRejectedValueOnce(new Error('read-only'));
  await expect(updater.quitAndInstall()).rejects.toThrow('read-only');
  expect(isQuitting()).toBe(false);
  // Install is called before the first await inside, so the call can be counted right away; the
  // promise itself stays open.
  void updater.quitAndInstall();
  expect(releases.install).toHaveBeenCalledTimes(2);
});

test('an installed application takes its feed from beside itself, whatever else is named', () => {
  const folder = newFolder('feed');
  const [own, other] = [join(folder, 'app-update.yml'), join(folder, 'other.yml')];
  // Empty files will do, since feedFile asks just whether they exist.
  for (const feed of [own, other]) writeFileSync(feed, '');
  const [{ isPackaged }, { resourcesPath }] = [app, process];
  onTestFinished(() => {
    Object.assign(app, { isPackaged });
    Object.assign(process, { resourcesPath });
    vi.unstubAllEnvs();
  });
  vi.stubEnv('TINDRAL_UPDATE_CONFIG', other);
  expect(feedFile()).toBe(other);
  Object.assign(process, { resourcesPath: folder });
  Object.assign(app, { isPackaged: true });
  expect(feedFile()).toBe(own);
});

// Spreading an Error copies no message, as that isn't enumerable, so the first case is judged by
// its statusCode alone. The last has neither statusCode nor code and counts as unanswered.
test.each([
  [{ ...new Error('500'), statusCode: 500 }, true],
  [{ code: 'ERR_UPDATER_INVALID_UPDATE_INFO' }, true],
  [{ code: 'ECONNREFUSED' }, false],
  [new Error('net::ERR_INTERNET_DISCONNECTED'), false],
])(
  'a check that fails with %j tells whether the server had answered: %s',
  async (error, answered) => {
    releases.check.mockRejectedValue(error);
    expect(await updater.checkForUpdatesManual()).toEqual({ status: 'error', answered });
  },
);
