/*
 * The texts of smart notifications, the reading of replies and the feed that holds the cards are
 * checked here together. Events are made with `createEvent` and go through the real generator into
 * a real feed, so the expected titles and subtitles are what a user would see. The rest calls the
 * tone and topic functions directly and tests the size and dismissal of feed cards.
 */
import { expect, test } from 'vitest';
import type { EventIdentifiers } from '../../bridge/deals';
import { createEvent } from './events';
import { FeedManager } from './feed-manager';
import { extractTopicHints, inferTone } from './reply-reading';
import { generateSmartNotification } from './smart-notification';

// Each row holds the event type, the title, the subtitle, the payload and the identifiers. The
// start time has no zone, so it is read and printed in local time and the row holds in any time
// zone. "next week" can't be parsed as a date and comes out unchanged.
test.each<[string, string, string, object, EventIdentifiers]>([
  [
    'linkedin_message_replied',
    'Ann replied on LinkedIn',
    'Tone: positive. Works at Acme.',
    { name: 'Ann', content: 'Perfect, yes' },
    { companyName: 'Acme' },
  ],
  [
    'linkedin_connection_accepted',
    'Unknown contact accepted your connection',
    'CFO at acme.com',
    { title: 'CFO' },
    { accountDomain: 'acme.com' },
  ],
  [
    'meeting_scheduled',
    'Meeting scheduled with Ann',
    'Intro on Tue, Mar 5, 2:30 PM',
    { name: 'Ann', title: 'Intro', startTime: '2024-03-05T14:30:00' },
    {},
  ],
  [
    'meeting_scheduled',
    'Meeting scheduled with Ann',
    'a meeting on next week',
    { name: 'Ann', date: 'next week' },
    {},
  ],
  [
    'deal_stage_changed',
    'Acme deal moved to won',
    'Changed from previous stage',
    { newStage: 'won' },
    { companyName: 'Acme' },
  ],
  [
    'champion_job_changed',
    'Ann changed jobs',
    'Now CTO at Beta',
    { name: 'Ann', newRole: 'CTO', newCompany: 'Beta' },
    {},
  ],
  [
    'funding_announced',
    'Acme announced funding',
    'Series A — $5m',
    { round: 'Series A', amount: '$5m' },
    { companyName: 'Acme' },
  ],
])('%s reads "%s"', (type, title, subtitle, payload, identifiers) => {
  // Each row gets a feed of its own, so no card from another row can interfere.
  const event = createEvent(type, 'test', { ...payload }, identifiers);
  expect(generateSmartNotification(event, new FeedManager())).toMatchObject({ title, subtitle });
});

test('without a draft there is something to look at', () => {
  const event = createEvent('funding_announced', 'test', {}, { companyName: 'Acme' });
  // Funding events have no draft, so the card offers these two actions and none for sending or
  // editing.
  expect(generateSmartNotification(event, new FeedManager())?.actions).toMatchObject([
    { label: 'View Details', payload: { query: 'Tell me about Acme' } },
    { label: 'Skip' },
  ]);
});

// The rows cover the ties: "yes?" has one positive and one questioning signal and stays undecided,
// while "Yes, perfect. When?" has two of each and is positive.
test.each([
  ['Great, but unfortunately we pass', 'hesitant'],
  ['Yes, perfect. When?', 'positive'],
  ['yes?', undefined],
  ['Could you explain', 'questioning'],
  ['', undefined],
])('"%s" sounds %s', (text, tone) => {
  expect(inferTone(text)).toBe(tone);
});

test('hints are phrases of the reply, three at most', () => {
  // Four patterns match here, and the api, matched last, is cut off.
  expect(extractTopicHints('our budget review, the contract draft, a demo call, the api')).toBe(
    'budget review, contract draft, demo call',
  );
  // With nine characters the text is below the minimum of ten, although it would match.
  expect(extractTopicHints('Q1 budget')).toBe('');
});

test('the feed keeps the newest 200 cards and drops the newer of two equal ones', () => {
  const feed = new FeedManager();
  // 201 cards are one more than fits. The oldest, "event 0", falls out, which leaves "event 1" at
  // the end of the newest-first list.
  for (let count = 0; count < 201; count++) feed.generateFromEvent(`event ${count}`, {});
  expect(
    feed
      .getCards(500)
      .map(({ title }) => title)
      .at(-1),
  ).toBe('event 1');
  // A count of 0 means no news from that source, so the calendar is not named in the body.
  feed.generateFromBriefing({ mail: 3, calendar: 0, news: 'x' });
  feed.generateFromBriefing({});
  const id = feed.getCards()[0]!.id;
  // The array is evaluated from left to right, so the dismissal happens before the feed is read
  // again.
  expect([feed.dismissCard(id), feed.getCards()[0]?.body]).toEqual([
    true,
    'Updates from mail, news.',
  ]);
});
