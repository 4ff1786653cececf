/*
 * Tests MeetingFinder on a pretended Mac, described by its processes, browser tabs and window
 * titles. finderOn answers the finder's pgrep and osascript commands from that description, so the
 * real parsing of addresses and titles runs too. What the AppleScript itself would filter is not
 * played out: the fake returns the tabs as given.
 */
import { expect, test, vi } from 'vitest';
import { FakeClock } from '../../../bridge/shared/clock-fixture';
import { MeetingFinder } from './meeting-finder';

interface Mac {
  processes?: string[];
  /** The addresses of the tabs of each browser; nothing when it refuses to tell. */
  tabs?: Record<string, string[] | null>;
  titles?: string[];
}

function finderOn(mac: Mac) {
  const clock = new FakeClock();
  const onRefused = vi.fn();
  // The second argument is the process name for pgrep and the script for osascript. Like pgrep, it
  // fails when no process matches.
  const run = vi.fn(async (program: string, [, argument = '']: string[]) => {
    if (program === 'pgrep') {
      if (mac.processes?.includes(argument)) return '4711\n';
      throw new Error('Command failed: pgrep');
    }
    // The script is recognised by the first application it tells something: a browser, or System
    // Events for the titles.
    const browser = /tell application "(.+?)"/.exec(argument)?.[1] ?? '';
    const answer = browser === 'System Events' ? mac.titles : mac.tabs?.[browser];
    // Only null stands for a refusal; a browser that isn't listed answers with no tabs. The
    // wording matters, as the finder tells a refusal from other errors by it.
    if (answer === null) throw new Error('Not authorized to send Apple events. (-1743)');
    return `${(answer ?? []).join('|||')}\n`;
  });
  return { clock, run, onRefused, finder: new MeetingFinder({ clock, run, onRefused }) };
}

const MEET = 'https://meet.google.com/abc-defg-hij';

// The added k makes the last group four letters long, so the address no longer fits the 3-4-3
// code. The red dot is stripped before the title is matched, which lets it begin with Meet.
test.each<[string, Mac, string | undefined]>([
  ['a call before a tab', { processes: ['CptHost'], tabs: { Arc: [MEET] } }, 'Zoom Call'],
  ['a tab with a code', { tabs: { Arc: [`${MEET}?authuser=1`] } }, 'Google Meet'],
  ['no landing page', { tabs: { Arc: ['https://meet.google.com/landing'] } }, undefined],
  ['no overlong code', { tabs: { Arc: [`${MEET}k`] } }, undefined],
  ['a company’s host', { tabs: { Arc: ['https://acme.zoom.us/j/123'] } }, 'Zoom Call'],
  ['a private call', { tabs: { Arc: ['https://teams.live.com/meet/1'] } }, 'Microsoft Teams'],
  ['a title with a dash', { titles: ['Inbox', '🔴 Meet – Sales'] }, 'Google Meet'],
  ['no title about meetings', { titles: ['How to Meet – people'] }, undefined],
])('finds %s', async (_what, mac, label) => {
  const found = await finderOn(mac).finder.identifyMeetingApp();
  expect(found?.app.label).toBe(label);
});

test('a dismissed meeting is passed over for two hours', async () => {
  const { finder, clock } = finderOn({ processes: ['CptHost'], tabs: { 'Google Chrome': [MEET] } });
  finder.rememberDismissed('zoom');
  // Applications are dismissed by id and tabs by address, so silencing Zoom leaves the tab to be
  // found.
  expect((await finder.identifyMeetingApp())?.meetingKey).toBe(MEET);
  finder.rememberDismissed(MEET);
  expect(await finder.identifyMeetingApp()).toBeUndefined();
  // At exactly two hours both would still be dismissed; one millisecond later both are free, and
  // the application comes first again.
  clock.sleep(2 * 3_600_000 + 1);
  expect((await finder.identifyMeetingApp())?.meetingKey).toBe('zoom');
});

test('a browser that refuses is reported once and left alone until the user allows it', async () => {
  const mac: Mac = { tabs: { 'Google Chrome': [MEET], Arc: null } };
  const { finder, run, onRefused } = finderOn(mac);
  // Chrome is asked before Arc and does have a meeting, but a refusal discards what was found so
  // far.
  expect(await finder.identifyMeetingApp()).toBeUndefined();
  run.mockClear();
  await finder.identifyMeetingApp();
  expect(run.mock.calls.some(([program]) => program === 'osascript')).toBe(false);
  expect(onRefused).toHaveBeenCalledExactlyOnceWith('Arc');

  mac.tabs!.Arc = [];
  finder.retryAfterPermissionGrant();
  expect((await finder.identifyMeetingApp())?.meetingKey).toBe(MEET);
});
