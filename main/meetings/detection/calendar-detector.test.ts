/*
 * Runs CalendarDetector together with a real CalendarSource on a fake clock and a fake backend, so
 * that the choice of events and the caches are tested as one. startWith builds and starts the
 * pair, rowAt makes backend rows timed from the detector's first look, and advancing the clock
 * lets the looks happen. The tests then check what reached the page, the card and the backend; the
 * last two question the source directly.
 */
import { expect, test, vi } from 'vitest';
import type { MeetingDetectionConfig } from '../../../bridge/meetings';
import { FakeClock } from '../../../bridge/shared/clock-fixture';
import { CalendarDetector } from './calendar-detector';
import { CalendarSource } from './calendar-source';

const MINUTE = 60_000;

/** A detector that has been running for its first 30 seconds and a bit. */
async function startWith(rows: object[], config: Partial<MeetingDetectionConfig> = {}) {
  const clock = new FakeClock();
  // Read anew at each call, so a test can switch the user or cut the connection midway.
  const user = { id: 'ada', isConnected: true };
  // The events reply carries the very array the test passed in, so a later push or pop shows in
  // the next reply.
  const request = vi.fn(async (_method: string, path: string) => ({
    success: true,
    data: path.includes('status') ? { is_connected: user.isConnected } : { events: rows },
  }));
  const calendar = new CalendarSource({ clock, request, userId: () => user.id });
  const [send, showOverlay] = [vi.fn(), vi.fn()];
  const settings = {
    loadConfig: () => ({
      ...{ enabled: true, dnd: false, calendarPromptsEnabled: true },
      ...{ micDetectionEnabled: false, browserTabDetectionEnabled: false },
      ...config,
    }),
  };
  const detector = new CalendarDetector({ clock, calendar, settings, send, showOverlay });
  detector.start();
  const titles = () => showOverlay.mock.calls.map(([{ title }]) => title);
  return { clock, user, request, calendar, detector, send, showOverlay, titles };
}

/** A call, by how many minutes after the first look it begins. */
const rowAt = (minutes: number, rest: object = {}) => {
  // Relies on each new FakeClock beginning at the same time. rowAt(2) begins 150 seconds after
  // that, which is 120 seconds after the look at 30 seconds.
  const start = new FakeClock().now() + 30_000 + minutes * MINUTE;
  return {
    id: 'row',
    google_event_id: `event${minutes}`,
    title: `in ${minutes}`,
    start_time: new Date(start).toISOString(),
    end_time: new Date(start + 30 * MINUTE).toISOString(),
    attendees: [],
    meet_link: 'https://meet.google.com/abc-defg-hij',
    status: 'confirmed',
    response_status: 'accepted',
    all_day: false,
    ...rest,
  };
};

// Exactly two minutes still lies in the window, 2.01 minutes is 600 ms too far, and a start at the
// very moment of the look is too late.
test.each<[string, object, boolean]>([
  ['two minutes ahead', rowAt(2), true],
  ['later than that', rowAt(2.01), false],
  ['that begins this moment', rowAt(0), false],
  ['with company', rowAt(1, { meet_link: null, attendees: [{}, { email: 'b@x.example' }] }), true],
  ['of one’s own', rowAt(1, { meet_link: '', attendees: [{ name: 'Ada' }] }), false],
  ['that was declined', rowAt(1, { response_status: 'declined' }), false],
  ['that was cancelled', rowAt(1, { status: 'cancelled' }), false],
  ['of a whole day', rowAt(1, { all_day: true }), false],
])('an event %s: %#', async (_what, row, isTold) => {
  // The first row lacks its times and is dropped alone, without costing the row behind it.
  const { clock, titles } = await startWith([{ odd: 'row' }, row]);
  await clock.advance(30_000);
  expect(titles()).toHaveLength(isTold ? 1 : 0);
});

test('each meeting is told of once, to the page and on a card, unless it was dismissed', async () => {
  const { clock, detector, send, showOverlay, titles } = await startWith([
    rowAt(1),
    rowAt(3),
    rowAt(5),
  ]);
  detector.dismissEvent('event3');
  // With looks two minutes apart, event1 has its turn at the first, event3 at the second and
  // event5 at the third.
  await clock.advance(10 * MINUTE);
  expect(titles()).toEqual(['in 1', 'in 5']);
  const [, detection] = send.mock.calls[0]!;
  expect(detection).toMatchObject({
    source: 'calendar',
    calendarEvent: { id: 'event1', title: 'in 1' },
    timeRange: expect.stringMatching(/^\d+:\d\d\s[AP]M – \d+:\d\d\s[AP]M$/),
  });
  expect(showOverlay).toHaveBeenCalledWith({
    title: 'in 1',
    subtitle: detection.timeRange,
    appId: 'calendar',
    eventId: 'event1',
    meetLink: 'https://meet.google.com/abc-defg-hij',
  });
  detector.stop();
});

test('a computer that woke has its calendar looked at before the next turn', async () => {
  const rows: object[] = [];
  const { clock, detector, titles } = await startWith(rows);
  await clock.advance(65_000);
  // Begins 138 seconds in. The old schedule would look next at 150 seconds, too late; the new
  // start looks at 95, when the empty list cached at 30 has also run out.
  rows.push(rowAt(1.8, { title: 'soon' }));
  detector.start();
  await clock.advance(10 * MINUTE);
  expect(titles()).toEqual(['soon']);
});

test.each([{ enabled: false }, { dnd: true }, { calendarPromptsEnabled: false }])(
  'with %j nobody asks the calendar',
  async (config) => {
    const { clock, request } = await startWith([rowAt(1)], config);
    await clock.advance(30_000);
    expect(request).not.toHaveBeenCalled();
  },
);

test('what is known of the calendar serves for a minute, and one user only', async () => {
  const { calendar, clock, request, user } = await startWith([rowAt(1)]);
  await calendar.fetchCalendarEvents();
  await calendar.fetchCalendarEvents();
  // One request for the connection and one for the events; the second fetch adds none.
  expect(request).toHaveBeenCalledTimes(2);
  user.id = 'ben';
  user.isConnected = false;
  expect(await calendar.fetchCalendarEvents()).toEqual([]);
  // Ben's missing connection is cached too, so it has to age a full minute before it is asked for
  // again.
  clock.sleep(MINUTE);
  user.isConnected = true;
  expect(await calendar.fetchCalendarEvents()).toHaveLength(1);
});

test('the current event is one that is held online, or else has company', async () => {
  const company = { meet_link: null, attendees: [{ name: 'Ada' }, { email: 'b@x.example' }] };
  const rows = [rowAt(-2, { title: 'alone', meet_link: null }), rowAt(-3, company), rowAt(-4)];
  const { calendar, clock } = await startWith(rows);
  // Moves to the moment from which rowAt counts, so the three events began two, three and four
  // minutes ago.
  clock.sleep(30_000);
  expect(await calendar.findCurrentCalendarEvent()).toMatchObject({ title: 'in -4' });
  rows.pop();
  // Lets the cached list run out, or the event just popped would still be found.
  clock.sleep(MINUTE);
  expect(await calendar.findCurrentCalendarEvent()).toMatchObject({
    title: 'in -3',
    attendees: [
      { name: 'Ada', email: '' },
      { name: 'b', email: 'b@x.example' },
    ],
  });
});
