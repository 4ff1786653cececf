/*
 * Tests how outcomes are logged, counted and turned into a playbook, with both classes working on
 * real files in a folder made before each test. The log helper fills the logger with a chosen
 * share of positive replies, and the playbook draws on that same logger. Calling open again
 * replaces both objects but keeps the folder, which imitates a restart: what is found afterwards
 * came from disk.
 */
import { readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { beforeEach, expect, test, vi } from 'vitest';
import type { OutcomeContext } from '../../bridge/deals';
import { newFolder } from '../../bridge/shared/folder-fixture';
import { OutcomeLogger } from './outcome-logger';
import { getConfidence, PlaybookUpdater } from './playbook-updater';

let folder: string;
let outcomes: OutcomeLogger;
let playbook: PlaybookUpdater;

/**
 * The playbook is given the logger itself, so both must be replaced together; otherwise it would
 * go on reading the old one.
 */
function open() {
  outcomes = new OutcomeLogger(join(folder, 'outcomes.json'));
  playbook = new PlaybookUpdater(join(folder, 'playbook.json'), outcomes);
  outcomes.initialize();
  playbook.initialize();
}

beforeEach(() => {
  folder = newFolder('learning');
  open();
});

/**
 * Months count from 0, so 2 is March. The hours 9, 13 and 17 fall into morning, afternoon and
 * evening by local time, the same time the logger goes by.
 */
const tuesday = new Date(2025, 2, 4, 9);
const sunday = new Date(2025, 2, 9, 13);
const friday = new Date(2025, 2, 7, 17);

/**
 * The first 'positive' entries are answered and the rest are not: log(60, 20, …) gives 20 replies
 * in 60, a rate of 33.3%. All calls start together, so they also go through the logger's shared
 * write.
 */
const log = (count: number, positive: number, context: OutcomeContext, actionType = 'email_sent') =>
  Promise.all(
    Array.from({ length: count }, (_, index) =>
      outcomes.logOutcome(actionType, index < positive ? 'positive_reply' : 'no_reply', context),
    ),
  );

test('the playbook recommends what works, never what nobody answers, and is kept', async () => {
  await log(60, 20, { sendTime: tuesday, emailAngle: 'funding', persona: 'CFO' });
  await log(10, 0, { sendTime: friday, emailAngle: 'weather', persona: 'CTO' });
  // Nine perfect results still make no recommendation: the group is one short of ten.
  await log(9, 9, { sendTime: sunday, emailAngle: 'too few' });
  // These count in the total, 60 + 10 + 9 + 12 = 91, but their angle must not show among the
  // mails' angles.
  await log(12, 12, { emailAngle: 'not a mail' }, 'linkedin_message_sent');
  const { insights, recommendations, totalOutcomesAnalyzed } = playbook.updatePlaybook();
  expect(totalOutcomesAnalyzed).toBe(91);
  expect(recommendations).toEqual({
    bestDaysToSend: ['Tuesday'],
    bestTimesToSend: ['morning'],
    topPerformingAngles: ['funding'],
    avoidAngles: ['weather'],
  });
  // 20 of 60 passes both bounds for high confidence, a rate of 0.3 and 50 cases.
  expect(insights[0]).toMatchObject({
    recommendation: 'Send outreach on Tuesday for best results (33.3% positive rate)',
    confidence: 'high',
    avoidPatterns: ['Friday'],
  });
  expect(insights.map(({ recommendation }) => recommendation)).toContain(
    'CTO has lower engagement - refine approach',
  );

  const text = playbook.getPlaybookForPrompt();
  // The text must be the same after reopening, which shows that the playbook was read back from
  // its file.
  open();
  expect(playbook.getPlaybookForPrompt()).toBe(text);
  expect(text.split('\n').slice(0, 7)).toEqual([
    '## GTM Playbook (Learned from Outcomes)',
    '',
    '**Best Days to Send:** Tuesday',
    '**Best Times:** morning',
    '',
    '**Effective Approaches:**',
    '- funding',
  ]);
});

test('only a day on which nobody ever answered is no recommendation', async () => {
  await log(10, 0, { sendTime: friday });
  const { insights, recommendations } = playbook.updatePlaybook();
  expect([insights, recommendations.bestDaysToSend]).toEqual([[], []]);
  // One reply in 30, about 3.3%, is enough: a weak day may be recommended, one without any answer
  // may not.
  await log(30, 1, { sendTime: tuesday });
  expect(playbook.updatePlaybook().recommendations).toMatchObject({
    bestDaysToSend: ['Tuesday'],
    bestTimesToSend: ['morning'],
  });
});

// Each row sits on or just beside a bound. Rate and size must both reach it, so 0.9 in 19 cases
// stays low, as does 0.14 in 100.
test.each([
  [0.3, 50, 'high'],
  [0.3, 49, 'medium'],
  [0.15, 20, 'medium'],
  [0.14, 100, 'low'],
  [0.9, 19, 'low'],
])('a rate of %d in %d cases is worth %s confidence', (rate, size, confidence) => {
  expect(getConfidence(rate, size)).toBe(confidence);
});

// The pairs lie on both sides of noon and of 17:00; minutes don't matter.
test.each([
  [11, 59, 'morning'],
  [12, 0, 'afternoon'],
  [16, 59, 'afternoon'],
  [17, 0, 'evening'],
])('%d:%d is %s', async (hour, minute, timeOfDay) => {
  const sendTime = new Date(2025, 2, 3, hour, minute);
  const { context } = await outcomes.logOutcome('email_sent', 'open', { sendTime });
  expect(context).toMatchObject({ timeOfDay, dayOfWeek: 'Monday' });
});

test('null in the circumstances counts as missing', async () => {
  const none = { persona: null, sendTime: null } as never;
  const { context } = await outcomes.logOutcome('email_sent', 'open', none);
  expect(context.persona).toBeUndefined();
  // The missing send time became the time of logging, so it lies within the last minute.
  expect(Date.parse(context.sendTime)).toBeGreaterThan(Date.now() - 60_000);
});

test('statistics count what passes the filter', async () => {
  await log(4, 1, { persona: 'CFO', companySize: '50' });
  await log(4, 4, { persona: 'CTO' });
  // The empty industry must not restrict anything. One reply in four gives 0.25, and outcomes that
  // never occurred are listed with 0.
  expect(outcomes.getStats({ persona: 'CFO', companySize: '50', industry: '' })).toMatchObject({
    total: 4,
    positiveRate: 0.25,
    byOutcome: { positive_reply: 1, no_reply: 3, bounce: 0 },
  });
  // With no records the rate is 0, not the NaN of 0 / 0.
  expect(outcomes.getStats({ persona: 'CEO' })).toMatchObject({ total: 0, positiveRate: 0 });
});

test('the log keeps the newest 10,000 and leaves out damaged ones, but throws nothing away', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const first = await outcomes.logOutcome('email_sent', 'open', {});
  // One record without a context and 10,000 sound ones: loading drops the first, and the next
  // outcome pushes out the oldest of the rest.
  const damaged = JSON.stringify([{ id: 'no context' }, ...Array(10_000).fill(first)]);
  const file = join(folder, 'outcomes.json');
  writeFileSync(file, damaged);
  open();
  await outcomes.logOutcome('last', 'open', {});
  const kept = JSON.parse(readFileSync(file, 'utf8'));
  expect([kept.length, kept.at(-1).actionType]).toEqual([10_000, 'last']);
  const aside = readdirSync(folder).find((name) => name.includes('damaged'))!;
  // The file put aside must equal the damaged one byte for byte, with the record that was left
  // out.
  expect(readFileSync(join(folder, aside), 'utf8')).toBe(damaged);
});

test.each([
  [undefined, 'needs a context'],
  [{ sendTime: 'soon' }, 'send time is not a time'],
  [{ persona: 7 }, 'persona is not a text'],
  [{ amount: 1n }, 'can’t be stored'],
])('an outcome in wrong circumstances is refused in words (%#)', async (context, words) => {
  await expect(outcomes.logOutcome('email_sent', 'open', context as never)).rejects.toThrow(words);
  // A refused outcome must leave no trace, so the check has to come before the record is added.
  expect(outcomes.getStats().total).toBe(0);
});
