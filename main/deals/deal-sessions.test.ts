import { mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { EventIdentifiers } from '../../bridge/deals';
import { newFolder } from '../../bridge/shared/folder-fixture';
import { DealSessionManager } from './deal-session-manager';
import { DealStore } from './deal-store';
import { createEvent } from './events';
import { SessionRouter } from './session-router';

let folder: string;
let store: DealStore;
let deals: DealSessionManager;

/** As after a restart. */
function open() {
  store = new DealStore(folder);
  deals = new DealSessionManager(store, new SessionRouter(store, new Set(['gmail.com'])));
}

beforeEach(() => {
  vi.useFakeTimers({ toFake: ['Date'], now: Date.UTC(2025, 2, 4, 12) });
  folder = join(newFolder('deals'), 'deal-sessions');
  open();
});
afterEach(() => void vi.useRealTimers());

function record(identifiers: EventIdentifiers, payload = {}, type = 'email_opened') {
  vi.advanceTimersByTime(1000);
  return deals.processEvent(createEvent(type, 'test', payload, identifiers));
}

const acme = { companyName: 'Acme, Inc.', contactEmail: 'Jane@acme.com' };

test.each<[string, EventIdentifiers, object?]>([
  ['web address', { accountDomain: 'HTTPS://www.ACME.com/about/' }],
  ['address of a contact', { contactEmail: ' jane@ACME.com' }],
  ['address of a colleague', { contactEmail: 'sam@acme.com' }],
  ['name, written otherwise', { companyName: 'ACME Inc' }],
  ['website in the payload', {}, { website: 'acme.com' }],
  ['sender in the payload', {}, { from: 'Jane Doe <jane@acme.com>' }],
])('an event that names the account by its %s joins the deal', (_, identifiers, payload) => {
  const { session } = record(acme);
  open();
  expect(record(identifiers, payload)).toMatchObject({ isNew: false, session: { id: session.id } });
});

test.each([{ website: 'acme.com' }, { email: 'Jane Doe <jane@acme.com>' }])(
  'events that name their account only by %j are one deal',
  (payload) => {
    const { session } = record({}, payload);
    expect(record({}, payload)).toMatchObject({ isNew: false, session: { id: session.id } });
  },
);

test.each<[EventIdentifiers, EventIdentifiers, object?]>([
  [{ companyName: '東京電力 HD' }, { companyName: '中部電力 HD' }],
  [{ companyName: 'Яндекс' }, { companyName: 'Constructor' }],
  [{ contactEmail: 'a@gmail.com' }, { contactEmail: 'b@gmail.com' }],
  [{}, {}],
  [{ companyName: 'Unknown' }, { accountDomain: 'unknown' }],
  // Neither the user's own address nor a page that is spoken of makes two customers one.
  [{}, {}, { from: 'me@seller.com', url: 'news.com/acme' }],
  [{ companyName: 'Acme' }, { companyName: 'Globex' }, { email: 'me@seller.com' }],
])('%j and %j are two deals', (one, other, payload = {}) => {
  record(one, payload);
  expect(record(other, payload).isNew).toBe(true);
});

test('what an event names beside its deal doesn’t become the deal’s', () => {
  record(acme);
  const bob = { contactEmail: 'bob@globex.com', dealId: 'crm-1' };
  expect(record({ ...bob, companyName: 'Acme Inc' }).isNew).toBe(false);
  expect(record(bob).isNew).toBe(true);
});

test('a contact is known by the address in any case', () => {
  const { id } = record(acme).session;
  store.upsertContact(id, { email: 'jane@ACME.com', name: 'Jane' });
  store.upsertContact(id, { email: 'sam@example.com' });
  expect(store.findByEmail('sam@example.com')?.contacts).toMatchObject([{ name: 'Jane' }, {}]);
});

test('the surest sign decides, and of two deals at one address the busier one', () => {
  const first = store.createSession({
    accountDomain: 'acme.com',
    companyName: 'Acme',
    dealId: '1',
  });
  const second = store.createSession({ accountDomain: 'acme.com', companyName: 'Acme Labs' });
  record({ companyName: 'Acme Labs' });
  expect(record({ accountDomain: 'acme.com' }).session.id).toBe(second.id);
  expect(record({ accountDomain: 'acme.com', dealId: '1' }).session.id).toBe(first.id);
  expect(deals.getSession({ domain: 'acme.com' })?.id).toBe(first.id);
});

test('the timeline keeps the newest 500 entries, and the story reads newest first', () => {
  const { session } = record(acme, { subject: 'Hello' }, 'email_sent');
  record(acme, { newStage: 'proposal' }, 'deal_stage_changed');
  expect(deals.getContextForPrompt(session.id).split('\n')).toEqual([
    '## Deal Context: Acme, Inc.',
    '',
    '**Domain:** acme.com',
    '**Current Stage:** proposal',
    `**Last Activity:** ${new Date().toLocaleDateString()}`,
    '',
    '### Key Contacts',
    '- (unknown) - Jane@acme.com',
    '',
    '',
    '### Recent Activity',
    `- [${new Date().toLocaleDateString()}] Deal stage changed to proposal`,
    `- [${new Date().toLocaleDateString()}] Email sent: Hello`,
  ]);

  const path = join(folder, `${session.id}.json`);
  const stored = JSON.parse(readFileSync(path, 'utf8'));
  stored.timeline = Array.from({ length: 500 }, () => stored.timeline[0]);
  writeFileSync(path, JSON.stringify(stored));
  const { timeline } = record(acme, {}, 'deal_closed_won').session;
  expect([timeline.length, timeline[0]?.type]).toEqual([500, 'deal_closed_won']);
});

test('deals that need attention are found by their last days', () => {
  const closed = record({ companyName: 'Closed' }, {}, 'deal_closed_lost').session.id;
  const quiet = record({ companyName: 'Quiet' }).session.id;
  vi.advanceTimersByTime(8 * 24 * 3_600_000);
  const busy = record({ companyName: 'Busy' }, {}, 'email_replied').session.id;
  for (let count = 0; count < 4; count++) record({ companyName: 'Busy' });
  const { stale, highActivity, recentReplies } = deals.getSessionsNeedingAttention();
  const ids = [stale, highActivity, recentReplies].map((list) => list.map(({ id }) => id));
  expect(ids).toEqual([[quiet], [busy], [busy]]);
  expect(ids.flat()).not.toContain(closed);
});

test('damage costs only the damaged deal, and no id leads to another file', () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const lost = record({ companyName: 'Lost' }).session.id;
  const { session } = record(acme);
  writeFileSync(join(folder, `${lost}.json`), '{"id":');
  writeFileSync(join(folder, 'index.json'), '{"byDomain":{"acme.com":["session_1_gone"]}}');
  open();
  expect(deals.getAllSessions().map(({ id }) => id)).toEqual([session.id]);
  expect(record(acme).isNew).toBe(false);
  for (const id of ['index', '../deal-sessions/index', `./${session.id}`]) {
    expect([store.getSession(id), store.deleteSession(id)]).toEqual([undefined, false]);
  }
  expect(store.deleteSession(session.id)).toBe(true);
  expect(readdirSync(folder)).not.toContain(`${session.id}.json`);
  expect(record(acme).isNew).toBe(true);
});

test('an index that can’t be written keeps nobody from the deals', () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const { session } = record(acme);
  rmSync(join(folder, 'index.json'));
  // No file takes the place of a folder.
  mkdirSync(join(folder, 'index.json'));
  open();
  expect(deals.getSession({ email: acme.contactEmail })?.id).toBe(session.id);
  expect(record({ companyName: 'Globex' }).isNew).toBe(true);
});

test('a folder that can’t be made is tried again', () => {
  const file = join(folder, '..', 'taken');
  writeFileSync(file, '');
  folder = join(file, 'deal-sessions');
  open();
  expect(() => record(acme)).toThrow();
  rmSync(file);
  expect(record(acme).isNew).toBe(true);
});
