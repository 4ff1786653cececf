/*
 * Pins down the wording of the dashboard: whom the user looks for, which actions an hour brings,
 * the greeting, and how a persona is put together. The functions under test take the hour and the
 * persona as arguments, so no clock, component or backend is needed.
 */
import { expect, test } from 'vitest';
import { getGreeting } from './greetings';
import { assemblePersona, type Persona } from './persona';
import { getContextActions, icpSnippet } from './quick-actions';

const promptsOf = (known: Persona, hour: number) =>
  getContextActions(known, hour).map(({ prompt }) => prompt);

// Each row holds a persona, its snippet and its first prompt. The two long texts show the limits:
// 80 characters stay whole in the snippet, 201 become 77 and an ellipsis, and the prompt keeps 200
// without one.
test.each<[Persona, string | undefined, string]>([
  [{}, undefined, 'Find 2 new leads for me'],
  [
    { titles: 'CEO, Founder', targetVerticals: ['Fintech', 'Health'], icpFreeText: 'x' },
    'CEO at Fintech companies',
    'Find 2 new CEOs at Fintech companies for me',
  ],
  [{ titles: 'VP Sales' }, 'VP Sales', 'Find 2 new VP Sales for me'],
  [{ targetVerticals: ['Fintech'] }, 'Fintech companies', 'Find 2 new leads for me'],
  [{ customerType: 'Talent, Partners' }, 'Talent, Partners', 'Find 2 new talent, partners for me'],
  [{ icpFreeText: 'a'.repeat(80) }, 'a'.repeat(80), `Find 2 new ${'a'.repeat(80)} for me`],
  [{ icpFreeText: 'a'.repeat(201) }, `${'a'.repeat(77)}…`, `Find 2 new ${'a'.repeat(200)} for me`],
])('%j targets "%s"', (known, snippet, prompt) => {
  // The hour doesn't matter here, because finding leads is the first action at any time of day.
  expect([icpSnippet(known), promptsOf(known, 9)[0]]).toEqual([snippet, prompt]);
});

test('what is offered changes with the day, and speaks of the user’s market', () => {
  // The hours sit on both sides of the limits: 11 still belongs to the morning and 12 doesn't, 16
  // to the afternoon and 17 doesn't.
  const idsAt = (hour: number) => getContextActions({}, hour).map(({ id }) => id);
  expect(idsAt(0)).toEqual(['find-leads', 'check-emails', 'meeting-prep']);
  expect(idsAt(11)).toEqual(idsAt(0));
  expect(idsAt(12)).toEqual(['find-leads', 'check-progress', 'draft-message', 'research']);
  expect(idsAt(16)).toEqual(idsAt(12));
  expect(idsAt(17)).toEqual(['find-leads', 'day-recap', 'plan-tomorrow', 'browse-web']);

  const fintech = { titles: 'CEO', targetVerticals: ['Fintech'] };
  expect(promptsOf(fintech, 9)[2]).toMatch(/talking points for CEOs at Fintech companies$/);
  // The research prompt names the vertical alone, where the others say "Fintech companies".
  expect(promptsOf(fintech, 14)[3]).toMatch(/^Research recent activity at Fintech and/);
  expect(promptsOf(fintech, 18)[3]).toBe(
    'Open the web and find recent news about Fintech companies',
  );
  expect(promptsOf({}, 9)[2]).toMatch(/for a prospect$/);
  expect(promptsOf({ customerType: 'Talent' }, 14)[3]).toMatch(/at Talent and/);
});

test('the greeting follows the hour', () => {
  // `map` also passes the index, which `getGreeting` ignores; `getRandomGreeting` would take it
  // for its random number. The set folds eight hours into five texts and keeps the order in which
  // they first appear.
  const greetings = [4, 5, 11, 12, 16, 17, 20, 21].map(getGreeting);
  expect([...new Set(greetings)]).toEqual([
    "You're up early",
    'Good morning',
    'Good afternoon',
    'Good evening',
    'Working late?',
  ]);
});

test('the backend’s ideal customer goes first, and takes nothing away that it doesn’t know', () => {
  const answers = { name: 'Maya', icpTitles: 'CTO', icpVerticals: ['Energy'] };
  // A blank title counts as unknown, so the answer "CTO" stays, while the filled verticals replace
  // "Energy".
  const icp = { titles: ' ', target_verticals: ['Fintech'], customer_type: 'B2B' };
  expect(assemblePersona(answers, icp)).toMatchObject({
    name: 'Maya',
    titles: 'CTO',
    targetVerticals: ['Fintech'],
    customerType: 'B2B',
  });
});
