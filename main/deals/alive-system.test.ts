/*
 * Runs the whole AliveSystem on real files in a new folder for each test; only the page, the agent
 * and the entity search are replaced. Events go in through processEvent and are handled later, so
 * the tests wait for the gateway's count before they look at deals, feed cards and calls of send.
 * The later tests cover failing parts, refused input, a full queue, the end of a user's session
 * and deals that can't be opened.
 */
import { existsSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { NewEvent } from '../../bridge/deals';
import { newFolder } from '../../bridge/shared/folder-fixture';
import { type AliveDeps, AliveSystem } from './alive-system';

const send = vi.fn();
const extractEntities = vi.fn();
/**
 * Read afresh at each call of now, so a test can move the clock after the system is built.
 */
let hour: number;
let folder: string;
let files: AliveDeps['files'];
let alive: AliveSystem;

beforeEach(() => {
  vi.clearAllMocks();
  hour = 12;
  folder = newFolder('alive');
  files = {
    sessions: join(folder, 'sessions'),
    outcomes: join(folder, 'outcomes.json'),
    playbook: join(folder, 'playbook.json'),
  };
  alive = new AliveSystem({
    files,
    send,
    execute: async () => ({ success: true, output: null }),
    freeMailDomains: new Set(),
    extractEntities,
    now: () => new Date(2025, 2, 4, hour),
  });
});
afterEach(() => void vi.restoreAllMocks());

/**
 * Two events in one test share the id e1 unless told otherwise, and both are still expected to be
 * handled. Fields in rest win, even when undefined, which is how a payload goes missing below.
 */
const event = (type: string, rest: Partial<NewEvent> = {}): NewEvent => ({
  id: 'e1',
  type,
  source: 'test',
  timestamp: '2025-03-04T10:00:00Z',
  companyName: 'Acme',
  contactEmail: 'jane.doe@acme.com',
  payload: {},
  ...rest,
});

/**
 * processedCount runs on from the start of the system. Call this once per test: a second call
 * would compare that total with the length of its own list alone.
 */
async function handle(...events: NewEvent[]) {
  for (const one of events) alive.processEvent(one);
  await vi.waitFor(() => expect(alive.gateway.getStats().processedCount).toBe(events.length));
}

test('a reply is recorded, told, and put into the feed with a draft', async () => {
  const payload = {
    subject: 'Pricing',
    snippet: 'Sounds good, what about pricing for Q3 rollout?',
  };
  await handle(event('email_replied', { payload }));
  const [session] = alive.deals.getAllSessions();
  expect(session?.timeline).toHaveLength(1);
  expect(send.mock.calls).toEqual([
    [
      'alive:notification',
      expect.objectContaining({
        headline: 'New Reply Received',
        detail: 'jane.doe@acme.com from Acme replied to your email',
        urgency: 'high',
      }),
    ],
    ['alive:activity', expect.objectContaining({ type: 'email_replied', sessionId: session?.id })],
  ]);
  expect(alive.feed.getCards()).toMatchObject([
    {
      title: 'jane doe replied to Pricing',
      subtitle: 'Sounds questioning, mentions Q3 rollout, pricing for, rollout',
      urgency: 'high',
      body: expect.stringContaining('Hi jane,\n\nGreat questions — happy to clarify.'),
      actions: [{ label: 'Send as-is' }, { label: 'Edit' }, {}, { label: 'Skip' }],
    },
  ]);
  expect(extractEntities).toHaveBeenCalledWith(
    `Email reply from jane.doe@acme.com: Pricing\n${payload.snippet}`,
    'email',
    'e1',
    expect.objectContaining({ direction: 'inbound' }),
  );
});

test('at night only what is critical makes a sound', async () => {
  hour = 23;
  await handle(event('email_replied'), event('champion_job_changed'));
  expect(
    send.mock.calls.map(([channel, { type, headline }]) => [channel, headline ?? type]),
  ).toEqual([
    ['alive:activity', 'New Reply Received'],
    ['alive:notification', 'Champion Job Change'],
  ]);
  // The reply made no toast at 23 o'clock, so it waits here for the digest.
  expect(alive.router.getDigestQueue()).toHaveLength(1);
  hour = 7;
  alive.router.composeDigest();
  expect(send).toHaveBeenLastCalledWith('alive:digest', {
    items: [expect.objectContaining({ delivered: true })],
    composedAt: new Date(2025, 2, 4, 7),
  });
});

test('everyday events are kept quietly; a sender’s own urgency counts', async () => {
  await handle(event('news_mention'), event('webinar', { urgency: 'high' }));
  // Both calls belong to the webinar, one toast and one activity. The news mention sends nothing,
  // yet gets a card below, where the newest comes first.
  expect(send.mock.calls.map(([, { headline }]) => headline)).toEqual([
    'webinar Event',
    'webinar Event',
  ]);
  expect(alive.feed.getCards()).toMatchObject([
    { title: 'webinar Event' },
    { title: 'news_mention Event' },
  ]);
});

test('a part that fails is repeated alone, and a page that can’t be told changes nothing', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  send.mockImplementationOnce(() => {
    throw new Error('window gone');
  });
  // The first attempt fails before anything is told. The second records the event, and only then
  // does send throw. Two calls, not three, show that the failed message did not cause another
  // round, and the single card shows that the feed was not repeated along with the deals.
  const process = vi.spyOn(alive.deals, 'processEvent').mockImplementationOnce(() => {
    throw new Error('disk full');
  });
  await handle(event('email_replied'));
  expect(process).toHaveBeenCalledTimes(2);
  expect(alive.deals.getAllSessions()[0]?.timeline).toHaveLength(1);
  expect(alive.feed.getCards()).toHaveLength(1);
});

// The large number still makes a Date that JavaScript accepts, but one some 55,000 years ahead, so
// a Date that exists is not enough.
test.each<[unknown, string]>([
  [null, 'not an event'],
  [event('x', { payload: undefined }), 'needs a payload'],
  [event('x', { payload: { amount: 1n } }), 'can’t be stored'],
  [event('x', { timestamp: new Date('never') }), 'valid time'],
  [event('x', { timestamp: new Date(1_741_082_400_000_000) }), 'valid time'],
  [event('x', { urgency: 'extreme' as never }), 'urgency is'],
  [event(''), 'needs a type'],
])('a wrong event is refused in words (%#)', (wrong, words) => {
  expect(() => alive.processEvent(wrong)).toThrow(words);
});

test('with a thousand events waiting, the next is refused', () => {
  // Counting from 0 to 1000 hands in 1001 events without a pause, and all are taken; the one after
  // them is refused.
  for (let count = 0; count <= 1000; count++) alive.processEvent(event('task_due'));
  expect(() => alive.processEvent(event('task_due'))).toThrow('Too many events are waiting');
});

test('what waits when its user leaves reaches neither the next one’s files nor their agent', async () => {
  await handle(event('email_sent'));
  alive.processEvent(event('email_replied'));
  alive.processEvent(event('email_opened'));
  const logged = alive.logOutcome('email_sent', 'no_reply', {});
  const run = alive.pipelines.executePipeline('research-to-outreach');
  // Two events, an outcome and a pipeline are all under way at this point. The folder is deleted
  // right after, so a late write that made it anew would show in the last line.
  alive.end();
  rmSync(folder, { recursive: true });
  await logged;
  expect(await run).toMatchObject({ error: 'Cancelled', stagesCompleted: 1 });
  await vi.waitFor(() => expect(alive.gateway.getStats().isProcessing).toBe(false));
  expect(() => alive.processEvent(event('email_sent'))).toThrow('has left');
  expect(existsSync(folder)).toBe(false);
});

test('the context holds the playbook, and what needed attention at start', async () => {
  // The deals are not given the test's clock, so only a reply dated now counts as recent. Its
  // attention line is missing until refreshSystemState, because the counts were taken before the
  // event was recorded.
  await handle(event('email_replied', { timestamp: new Date() }));
  expect(alive.getContextForPrompt()).toBe('## GTM Playbook (Learned from Outcomes)\n\n');
  alive.refreshSystemState();
  expect(alive.getContextForPrompt()).toContain(
    '## Items Needing Attention\n- **1** deals with recent replies\n',
  );
  expect(alive.getDealContext({ companyName: 'ACME' })).toContain('Reply received');
  expect(alive.getDealContext({ companyName: 'Other' })).toBe('');
});

test('deals that can’t be opened fail whoever needs them; the playbook is there all the same', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  // A plain file stands where a folder is needed, so the sessions folder can't be made below it.
  const blocked = join(folder, 'file');
  writeFileSync(blocked, '');
  const system = new AliveSystem({
    files: { ...files, sessions: join(blocked, 'sessions') },
    send,
    execute: vi.fn(),
    freeMailDomains: new Set(),
  });
  expect(() => system.processEvent(event('email_replied'))).toThrow();
  await system.logOutcome('email_sent', 'open', {});
  system.updatePlaybook();
  expect(system.getContextForPrompt()).toContain('## GTM Playbook');
  expect(system.outcomes.getStats().total).toBe(1);
});
