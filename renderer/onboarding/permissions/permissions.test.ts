import { expect, test, vi } from 'vitest';
import type { BridgeApi } from '../../../bridge';
import type { PermissionStatus, SettingsWindowBounds } from '../../../bridge/permissions';
import { FakeClock } from '../../../bridge/shared/clock-fixture';
import { cutoutOf, isInside, panelPlace, settingsPlace } from './cutout';
import { PermissionsGuide } from './permissions-guide';

const NO_ORIGIN = { x: 0, y: 0 };

/** A Mac whose user gives permissions and opens and closes System Settings. */
function mac(given: Partial<PermissionStatus> = {}) {
  const perms: PermissionStatus = {
    microphone: 'denied',
    screenRecording: 'denied',
    accessibility: 'denied',
    notifications: 'not-determined',
    ...given,
  };
  const system = { window: null as SettingsWindowBounds | null, hasPanes: true };
  const asked: string[] = [];
  const api = {
    check: vi.fn(async () => ({ ...perms })),
    request: async (kind: string) => {
      asked.push(`request ${kind}`);
      return { success: false };
    },
    openSettings: async (kind: string) => {
      asked.push(`open ${kind}`);
      return { success: system.hasPanes };
    },
    getSettingsBounds: vi.fn(async () => system.window),
    positionSettings: async (...place: number[]) => {
      asked.push(`place ${place}`);
      return true;
    },
  } as unknown as BridgeApi['permissions'];
  const clock = new FakeClock();
  let resize = () => {};
  const guide = new PermissionsGuide({
    api,
    clock,
    viewport: {
      size: () => ({ width: 1440, height: 900 }),
      origin: () => ({ x: 0, y: 25 }),
      onResize: (listener) => {
        resize = listener;
        return () => {};
      },
    },
  });
  guide.start();
  return {
    guide,
    api,
    clock,
    perms,
    system,
    asked,
    resize: () => resize(),
    see: () => guide.state.value,
  };
}

test('permissions are given one after the other, and each ticks itself', async () => {
  const { guide, clock, perms, system, asked, see, resize } = mac({ microphone: 'granted' });
  await clock.advance(0);
  expect(see()).toMatchObject({ isReady: true, focusedIdx: 1 });
  await guide.enable('screenRecording');
  system.window = { x: 40, y: 195, width: 660, height: 560 };
  await clock.advance(1_200);
  expect(asked).toEqual(['request screenRecording', 'place 40,195,660,560']);
  expect(see().bounds).toEqual(system.window);
  resize();
  resize();
  await clock.advance(150);
  expect(asked.filter((line) => line.startsWith('place'))).toHaveLength(2);

  perms.screenRecording = 'granted';
  await clock.advance(1_500);
  expect(see().justGranted).toEqual(new Set(['screenRecording']));
  await clock.advance(800);
  expect(see()).toMatchObject({ activeKey: null, bounds: null });
});

test('a microphone that was refused before leads to its pane', async () => {
  const { guide, asked } = mac();
  await guide.enable('microphone');
  expect(asked).toEqual(['request microphone', 'open microphone']);
});

test('looking at a permission that is given ends when System Settings closes', async () => {
  const { guide, clock, system, see } = mac({ microphone: 'granted' });
  await clock.advance(0);
  await guide.openSettings(0);
  await clock.advance(5_000);
  expect(see().activeKey).toBe('microphone');
  system.window = { x: 0, y: 0, width: 660, height: 560 };
  await clock.advance(500);
  system.window = null;
  await clock.advance(500);
  expect(see().activeKey).toBe('microphone');
  await clock.advance(500);
  expect(see().activeKey).toBeNull();
});

test('where everything is granted and there are no panes, nothing goes on asking', async () => {
  const all = { microphone: 'granted', screenRecording: 'granted', accessibility: 'granted' };
  const { guide, api, clock, system, see } = mac(all);
  system.hasPanes = false;
  await clock.advance(0);
  await guide.openSettings(0);
  await clock.advance(60_000);
  expect(see()).toMatchObject({ activeKey: null, isWithoutSettings: true });
  expect(vi.mocked(api.check)).toHaveBeenCalledOnce();
  expect(vi.mocked(api.getSettingsBounds).mock.calls.length).toBeLessThan(3);
});

test.each([
  [1440, 900, { x: 40, y: 170, width: 660, height: 560 }],
  [1024, 768, { x: 40, y: 104, width: 633, height: 560 }],
])('in %i × %i System Settings stands at %j', (width, height, place) => {
  expect(settingsPlace({ width, height })).toEqual(place);
});

test.each([
  [
    'right of the hole',
    1440,
    { x: 40, y: 170, width: 660, height: 560 },
    { left: 720, top: 170, width: 360, height: 526 },
  ],
  [
    'narrower where there is less room',
    800,
    { x: 40, y: 100, width: 480, height: 400 },
    { left: 540, top: 100, width: 244, height: 366 },
  ],
  [
    'left of it',
    1440,
    { x: 700, y: 100, width: 700, height: 400 },
    { left: 320, top: 100, width: 360, height: 366 },
  ],
  [
    'below when both sides are full',
    800,
    { x: 100, y: 100, width: 600, height: 400 },
    { left: 270, top: 486, width: 260 },
  ],
])('the explanation stands %s', (_, width, bounds, place) => {
  expect(panelPlace(cutoutOf(bounds, NO_ORIGIN), { width, height: 900 })).toEqual(place);
});

test('the hole follows System Settings under a menu bar; its edge belongs to it', () => {
  const hole = cutoutOf({ x: 40, y: 125, width: 660, height: 560 }, { x: 0, y: 25 });
  expect(hole).toEqual({ x: 40, y: 100, width: 660, height: 526 });
  expect(isInside(hole, { x: 700, y: 626 })).toBe(true);
  expect(isInside(hole, { x: 701, y: 300 })).toBe(false);
});
