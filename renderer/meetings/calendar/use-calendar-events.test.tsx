// @vitest-environment happy-dom
import { act } from 'react';
import { beforeEach, expect, test, vi } from 'vitest';
import { fakeBridge, fakeEvent, mount } from '../../app/page-fixture';
import { QueryProvider } from '../../app/queries';
import { useCalendarEvents } from './use-calendar-events';

const CONNECTIONS = 'GET /google/calendar/connections';
const SYNC = 'POST /google/calendar/sync';
/**
 * Requests are looked up by their full text, so these must match the method, the order of
 * parameters and the limit exactly; a request that differs finds undefined and counts as a success
 * without data.
 */
const EVENTS = 'GET /google/calendar/events?days_ahead=7&days_behind=0&limit=500';

/** What the backend answers; a text is the reason of a failure. */
let answers: Record<string, unknown>;
let requests: string[];
const connected = fakeEvent<{ email: string }>();

beforeEach(() => {
  requests = [];
  const lunch = { id: '1', start_time: '2025-03-05T12:00Z', end_time: '2025-03-05T13:00Z' };
  // Built anew for each test, since the tests overwrite single entries.
  answers = {
    [CONNECTIONS]: { connections: [{ is_connected: false }, { is_connected: true }] },
    [SYNC]: {},
    [EVENTS]: { events: [lunch] },
  };
  fakeBridge({
    calendar: { onOAuthSuccess: connected.subscribe },
    tindral: {
      apiProxy: async (method, path) => {
        const request = `${method} ${path}`;
        requests.push(request);
        // Read when the request comes in, so a test can change an answer between two requests of
        // the same screen.
        const data = answers[request];
        return typeof data === 'string' ? { success: false, error: data } : { success: true, data };
      },
    },
  });
});

/**
 * Replaced at each render of Screen. Read it afresh after every wait, as a copy taken earlier
 * keeps the old state.
 */
let calendar: ReturnType<typeof useCalendarEvents>;

function Screen({ daysBehind }: { daysBehind?: number }) {
  calendar = useCalendarEvents(7, daysBehind);
  return null;
}

/** Opens a screen and waits until it has loaded. */
async function open(daysBehind?: number) {
  mount(
    <QueryProvider>
      <Screen daysBehind={daysBehind} />
    </QueryProvider>,
  );
  // With a calendar connected, loading ends only once the events have been answered, hence after
  // connections and sync; without one it ends after the connections alone.
  await act(() => vi.waitFor(() => expect(calendar.loading).toBe(false)));
}

test('the events come after a sync, also after one that failed', async () => {
  answers[SYNC] = 'Google is away';
  await open();
  expect(requests).toEqual([CONNECTIONS, SYNC, EVENTS]);
  // The error stays null because only a sync started through calendar.sync is reported, not the
  // one at opening.
  expect(calendar).toMatchObject({ connected: true, error: null, events: [{ id: '1' }] });
});

test('without a calendar nothing is asked for until one is connected', async () => {
  const { [CONNECTIONS]: both } = answers;
  answers[CONNECTIONS] = { connections: [] };
  await open();
  expect(calendar).toMatchObject({ connected: false, failure: null });
  expect(requests).toEqual([CONNECTIONS]);
  // Has to change before the event is sent, because the event makes the hook ask for the
  // connections again; their answer then enables the sync, and that the events.
  answers[CONNECTIONS] = both;
  connected.send({ email: 'ada@b.co' });
  await act(() => vi.waitFor(() => expect(calendar.events).toHaveLength(1)));
});

test.each([
  ['Google is away', 'Google is away'],
  ['You are rate limited', null],
])('a sync that the user asked for fails with "%s": they read %s', async (reason, error) => {
  await open();
  answers[SYNC] = reason;
  await act(() => calendar.sync());
  await act(() => vi.waitFor(() => expect(calendar.error).toBe(error)));
  // Once at opening and again after the failed sync, which reads the events all the same.
  expect(requests.filter((request) => request === EVENTS).length).toBeGreaterThan(1);
  expect(calendar.events).toHaveLength(1);
});

test('a calendar that could not be asked for is not taken for none', async () => {
  answers[CONNECTIONS] = 'fetch failed';
  await open();
  // Connected is false here just as without a calendar, so failure is what tells the two apart.
  expect(calendar.failure?.message).toBe('fetch failed');
});

test('a past with too many events for one answer hides nothing that lies ahead', async () => {
  const { events } = answers[EVENTS] as { events: object[] };
  // Exactly as many as the limit, which makes the hook ask a second time with no days behind. The
  // ids differ because the answers are merged by id: 500 past ones and the one from EVENTS give
  // 501.
  const past = Array.from({ length: 500 }, (_, index) => ({ ...events[0], id: `past ${index}` }));
  answers[EVENTS.replace('behind=0', 'behind=30')] = { events: past };
  await open(30);
  expect(calendar.events).toHaveLength(501);
});
