/*
 * Tests `MacPermissions` against a fake system whose answers each test chooses and whose opened
 * links and started programs are recorded, so no real prompt or settings window appears. Time is
 * faked too, since one step happens only after a delay. The last test is different: it runs the
 * real Python script, with a `Quartz` module made up for it.
 */
import { execFileSync, spawnSync } from 'node:child_process';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { MacPermissions } from './mac-permissions';
import type { MacSystem } from './mac-system';
import boundsScript from './settings-bounds.py?raw';

const PANE = 'x-apple.systempreferences:com.apple.preference.security?Privacy_';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

/** A Mac that has allowed nothing yet; what it was told to do is in `done`. */
function mac(answers: Partial<MacSystem> = {}) {
  // New for each call, so tests share no record. `answers` is spread last and replaces the
  // defaults; a test that passes its own `run` therefore finds no programs in `done`.
  const done: string[][] = [];
  const permissions = new MacPermissions({
    mediaStatus: () => 'not-determined',
    askForMicrophone: async () => false,
    isTrusted: () => false,
    screenPictures: async () => [],
    hasNotifications: () => true,
    openLink: async (link) => void done.push([link]),
    run: async (program, args) => {
      done.push([program, ...args]);
      return '';
    },
    ...answers,
  });
  return { permissions, done };
}

// The status alone doesn't decide: "not-determined" becomes granted when the picture holds 9, 9,
// 9, 1, while "denied" with 9, 9, 9, 0 stays denied. A status of "granted" needs no picture.
test.each([
  ['not-determined', [0, 0, 0, 0, 9, 9, 9, 1], 'granted'],
  ['denied', [9, 9, 9, 0], 'denied'],
  ['granted', [], 'granted'],
])('a screen that is "%s" and looks like %j is %s', async (status, picture, expected) => {
  const { permissions } = mac({
    mediaStatus: () => status,
    screenPictures: async () => [Uint8Array.from(picture)],
  });
  expect(await permissions.getPermissionStatus()).toEqual({
    microphone: status,
    screenRecording: expected,
    accessibility: 'denied',
    notifications: 'not-determined',
  });
});

test('asking for a permission leads to its pane where the system does not ask itself', async () => {
  const { permissions, done } = mac();
  expect(await permissions.request('microphone')).toEqual({ success: false });
  expect(await permissions.request('notifications')).toEqual({ success: true });
  // The system's own prompt was enough for these two, so no pane was opened, even though the
  // microphone was refused.
  expect(done).toEqual([]);
  expect(await permissions.request('screenRecording')).toEqual({
    success: false,
    openedSettings: true,
  });
  expect(await permissions.request('accessibility')).toEqual({ success: false });
  // Compared before the clock moves on: System Settings is brought to the front only later, and
  // that would add a third entry.
  expect(done).toEqual([[`${PANE}ScreenCapture`], [`${PANE}Accessibility`]]);
  await vi.advanceTimersByTimeAsync(800);
  expect(done.at(-1)).toEqual([
    'osascript',
    '-e',
    'tell application "System Settings" to activate',
  ]);
  const trusted = mac({ isTrusted: () => true });
  expect(await trusted.permissions.request('accessibility')).toEqual({ success: true });
  expect(trusted.done).toEqual([]);
});

test('only a permission with a pane has settings to open', async () => {
  const refuses = async () => Promise.reject(new Error('no prompt'));
  const { permissions, done } = mac({ askForMicrophone: refuses });
  expect(await permissions.openSettings('microphone')).toEqual({ success: true });
  expect(done).toEqual([[`${PANE}Microphone`]]);
  // Every plain object inherits `constructor`, so looking the kind up without checking for an own
  // key would find something and not report it as unknown.
  for (const kind of ['notifications', 'constructor'] as const) {
    expect(await permissions.openSettings(kind as 'notifications')).toEqual({
      success: false,
      error: `Unknown permission: ${kind}`,
    });
  }
});

test('System Settings is moved to whole numbers only', async () => {
  const { permissions, done } = mac();
  expect(await permissions.positionSystemSettingsWindow(40, 80, 660.5, 560)).toBe(false);
  expect(await permissions.positionSystemSettingsWindow(40, 80, 100_000, 560)).toBe(false);
  // The numbers become part of a script's text, where this string would close the list of bounds
  // early.
  expect(await permissions.positionSystemSettingsWindow('1}' as never, 0, 1, 1)).toBe(false);
  expect(done).toEqual([]);
  expect(await permissions.positionSystemSettingsWindow(-40, 80, 660, 560)).toBe(true);
  // AppleScript wants the edges, not the size: right is -40 + 660 = 620 and bottom is 80 + 560 =
  // 640.
  expect(done[0]?.[2]).toBe(
    'tell application "System Settings" to set bounds of window 1 to {-40, 80, 620, 640}',
  );
});

test('a Mac without Python is asked once; one that is slow is asked again', async () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
  const run = vi.fn<MacSystem['run']>();
  const { permissions } = mac({ run });
  const bounds = { x: 1, y: 2, width: 3, height: 4 };
  run.mockResolvedValueOnce(`${JSON.stringify(bounds)}\n`).mockResolvedValueOnce('\n');
  expect(await permissions.getSystemSettingsBounds()).toEqual(bounds);
  expect(await permissions.getSystemSettingsBounds()).toBeNull();
  // `killed` is what Node sets on the error of a program it stopped for taking too long.
  run.mockRejectedValueOnce(Object.assign(new Error('late'), { killed: true }));
  run.mockRejectedValueOnce(new Error('No module named Quartz'));
  for (let query = 0; query < 4; query++) {
    expect(await permissions.getSystemSettingsBounds()).toBeNull();
  }
  // Two answers, the late one and the missing module make four; after that the last two queries
  // get null without running anything.
  expect(run).toHaveBeenCalledTimes(4);
  expect(warn).toHaveBeenCalledOnce();
});

/**
 * Where `python3` can't be started, `status` is null rather than an exception, and the test is
 * skipped.
 */
const hasPython = spawnSync('python3', ['--version']).status === 0;

test.runIf(hasPython)(
  'of all windows the script finds the first real one of System Settings',
  () => {
    // The window server, as Python sees it.
    const quartz = `
import sys, types
def window(owner, layer, height):
    return {"kCGWindowOwnerName": owner, "kCGWindowLayer": layer,
            "kCGWindowBounds": {"X": 40.5, "Y": 80.0, "Width": 660.0, "Height": height}}
quartz = types.ModuleType("Quartz")
quartz.kCGWindowListOptionAll = 0
quartz.CGWindowListCopyWindowInfo = lambda option, relative: [
    window("Finder", 0, 500.0), window("System Settings", 0, 36.0), window("System Settings", 25, 500.0),
    {"kCGWindowOwnerName": "System Settings", "kCGWindowLayer": 0}, window("System Preferences", 0, 560.0),
    window("System Settings", 0, 700.0)]
sys.modules["Quartz"] = quartz
`;
    // The made-up module is put in `sys.modules` first, so the script's import of `Quartz` finds
    // it on any system.
    const found = execFileSync('python3', ['-c', quartz + boundsScript], { encoding: 'utf8' });
    // Passed over are another owner, a height of 36, layer 25 and a window without bounds. The 560
    // high one comes before the 700 high one and wins; its 40.5 is cut to 40.
    expect(JSON.parse(found)).toEqual({ x: 40, y: 80, width: 660, height: 560 });
  },
);
