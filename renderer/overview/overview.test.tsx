// @vitest-environment happy-dom
import { act } from 'react';
import { beforeEach, expect, test, vi } from 'vitest';
import type { Routine } from '../../bridge/routines';
import { mount } from '../app/page-fixture';
import { QueryProvider } from '../app/queries';
import { UIProvider } from '../app/ui-state';
import { AppProvider, useChat } from '../chat';
import { FakeArchive, FakeMain, settled } from '../chat/core/window-fixture';
import { ActivitySidebar } from './activity/activity-sidebar';
import { CommandBar } from './command-bar/command-bar';
import { DashboardHome } from './dashboard/dashboard-home';

// Vitest moves this call above the imports, so the chat modules already load with the fake.
// `FakeArchive` is only touched when `databaseArchive` is called, by which time its import is
// ready.
vi.mock('../chat/core/storage/archive', () => ({ databaseArchive: () => new FakeArchive() }));

const user = { id: 'ada', email: 'ada@b.co', firstName: 'Ada' };
/**
 * Takes a subscription and hands back the function that ends it, as an effect's cleanup expects.
 * No event ever arrives through it.
 */
const NO_EVENTS = () => () => {};
let main: FakeMain;
/**
 * Set by the test that presses a routine. The bridge below calls it through a function of its own,
 * so it may be set after the page is mounted.
 */
let runNow: typeof window.api.cron.runNow;
/**
 * Written anew at each render of `Inside`, so the tests act on the same chat as the page they look
 * at.
 */
let chat: ReturnType<typeof useChat>;

/**
 * Enabled and with a next run unless `more` says otherwise. The cast is needed because not every
 * field has to be given.
 */
const routine = (name: string, more: Partial<Routine> = {}) =>
  ({
    id: `custom-${name}`,
    name,
    description: '',
    schedule: { type: 'daily', time: '08:00' },
    enabled: true,
    nextRun: new Date(2030, 0, 1, 8),
    runCount: 1,
    ...more,
  }) as Routine;

// Has to run before a test mounts its page, since the components find the bridge on `window`.
// `user` and `cron` are spread one level down as well; otherwise the fake's other methods there
// would be lost. The disabled routine is there to be left out of some places and counted in
// others.
beforeEach(() => {
  localStorage.clear();
  main = new FakeMain();
  const { api } = main;
  const routines = [routine('Digest'), routine('Off', { enabled: false, nextRun: null })];
  Object.assign(window, {
    api: {
      ...api,
      onGatewayOutput: NO_EVENTS,
      skills: { list: async () => [] },
      user: {
        ...api.user,
        getIcpProfiles: async () => ({ success: true, profiles: [] }),
        getOnboardingPrefs: async () => ({ success: true, prefs: { name: 'Ada Lovelace' } }),
      },
      cron: {
        ...api.cron,
        list: async () => routines,
        getHistory: async () => [],
        getStatus: async () => ({ running: true }),
        runNow: (id: string) => runNow(id),
        onRoutineStart: NO_EVENTS,
        onRoutineComplete: NO_EVENTS,
        onRoutineCreated: NO_EVENTS,
        onRoutineUpdated: NO_EVENTS,
        onRoutineDeleted: NO_EVENTS,
      },
    },
  });
});

function Page({ children }: { children: React.ReactNode }) {
  return (
    <QueryProvider>
      <AppProvider userId="ada">
        <Inside>{children}</Inside>
      </AppProvider>
    </QueryProvider>
  );
}

/**
 * A component of its own because `useChat` has to be called beneath `AppProvider`. What the page
 * sends through the UI state thus ends in the chat under test.
 */
function Inside({ children }: { children: React.ReactNode }) {
  chat = useChat();
  return (
    <UIProvider user={user} send={chat.ask}>
      {children}
    </UIProvider>
  );
}

/**
 * `textContent` puts no blank between neighbouring elements, which is why some expected texts
 * below run together, such as "DigestDaily at 8:00 AM".
 */
const shown = () => document.body.textContent;
const wait = () => act(() => settled());

/**
 * Clicks the first element in document order whose text contains `text`. Buttons are found by
 * their tag, other roles only by a written `role` attribute. If nothing is found, the click throws
 * and the test fails.
 */
function press(text: string, role = 'button') {
  const all = document.querySelectorAll<HTMLElement>(role === 'button' ? role : `[role=${role}]`);
  const found = [...all].find(({ textContent }) => textContent?.includes(text));
  return act(async () => {
    found!.click();
    await settled();
  });
}

test('the command bar offers enabled routines, and says why one did not run', async () => {
  mount(
    <Page>
      <CommandBar onClose={() => {}} />
    </Page>,
  );
  await wait();
  expect(shown()).toContain('Cron Jobs');
  expect(
    [...document.querySelectorAll('[role=option]')].map((row) => row.textContent),
  ).not.toContain('Off');
  // The request was fine, the run was not.
  runNow = async () => ({
    success: true,
    result: { success: false, error: 'Gateway not connected' } as never,
  });
  await press('Digest', 'option');
  const said = chat.transcripts.of(chat.conversations.activeConversationId.value!).value;
  // Matching an array also checks its length, so the status has to be the only entry. It is a
  // worded sentence and does not begin with the raw error.
  expect(said).toMatchObject([{ type: 'status', content: expect.stringMatching(/^Tindral is/) }]);
});

// No reply to the first message is emitted here, so the agent is still busy when the second one is
// sent. Each entry in `main.sent` starts with the text, followed by the key that has to differ.
test('what is asked while the agent works goes into a conversation of its own', async () => {
  mount(
    <Page>
      <CommandBar onClose={() => {}} />
    </Page>,
  );
  await wait();
  await act(() => chat.send('Write a long reply'));
  await press('Draft a message', 'option');
  const [first, second] = main.sent;
  expect(second?.[0]).toBe('Help me draft a message');
  expect(second?.[1]).not.toBe(first?.[1]);
});

test('the empty conversation greets, tells what is on the schedule, and leads back to the agent', async () => {
  mount(
    <Page>
      <DashboardHome />
    </Page>,
  );
  await wait();
  // Only the end of the greeting is fixed, as its wording varies: a word, a comma, the first name
  // and perhaps a question mark.
  expect(document.querySelector('h1')?.textContent).toMatch(/\w, Ada\??$/);
  expect(shown()).toContain('1 job active');
  expect(shown()).toContain('2 routines');
  expect(shown()).toContain('DigestDaily at 8:00 AM');

  act(() => {
    chat.connection.status.set('error');
    chat.connection.error.set('Connection error:   The line is dead');
  });
  // The words "Connection error:" and the blanks after them have to be gone, or the heading and
  // the reason would not touch.
  expect(shown()).toContain('Connection HiccupThe line is dead');
  await press('Try Again');
  expect(document.querySelector('h1')?.textContent).toMatch(/\w, Ada\??$/);
});

test('work that was stopped says what goes on, and its conversation still counts among those of today', async () => {
  mount(
    <Page>
      <ActivitySidebar onClose={() => {}} />
    </Page>,
  );
  await wait();
  await act(() => chat.send('Find five leads for me'));
  const sessionKey = chat.conversations.activeConversationId.value!;
  act(() => {
    main.says(sessionKey, 'r', 'I am having a look at Acme.');
    main.emit('agent:tool-call', { runId: 'r', sessionKey, timestamp: 1, tool: 'browser' });
    // In single quotes, so the variable stays in the command as text, as the agent would send it.
    const input = { command: 'node "$TINDRAL_LEADS_CLI" generate --query "Leads"' };
    main.emit('agent:tool-call', { runId: 'r', sessionKey, timestamp: 2, tool: 'exec', input });
  });
  // While the work goes on, neither the hint about late results nor the finished group may show.
  // Both are expected only after the stop.
  expect(shown()).not.toContain('Completed Today');
  expect(shown()).not.toContain('Results may');
  await act(() => chat.stop());
  await wait();
  expect(shown()).toContain('Results may still arrive under Accounts → Datasets');
  expect(shown()).toContain('Needs Input');
  expect(shown()).toContain('Completed Today');
});
