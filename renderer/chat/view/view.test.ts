/*
 * Checks the small decisions behind the chat view as plain functions, without rendering anything:
 * following the end, sending by key, cleaning a reply's text, suggesting answers, summing up tool
 * calls and choosing what is announced. Most are tables of input and expected result. The `reply`
 * helper wraps a text as an agent message for those that take one.
 */
import { describe, expect, test } from 'vitest';
import type { AgentMessage } from '../core';
import { readableText } from '../core';
import { isSendKey } from './composer/prompt-box';
import { suggestionsFor } from './composer/suggestions';
import { beginningOf } from './transcript/announcer';
import { categorize } from './transcript/categorize';
import { keepsFollowing } from './transcript/follow-end';

const reply = (content: string): AgentMessage => ({
  id: '1',
  type: 'agent',
  content,
  timestamp: new Date(),
});

// The columns are whether the view followed, the scroll position before and now, and whether it
// follows afterwards. Direction counts as well as distance: going up 40 stops it although the end
// is only 40 away, while going down resumes it with 100 left but not with 600.
test.each([
  ['at the end', true, { top: 500, below: 0 }, { top: 500, below: 0 }, true],
  [
    'a little back, still near the end',
    true,
    { top: 500, below: 0 },
    { top: 460, below: 40 },
    false,
  ],
  [
    'text grows while reading back',
    false,
    { top: 460, below: 40 },
    { top: 460, below: 900 },
    false,
  ],
  [
    'down again, not yet at the end',
    false,
    { top: 100, below: 900 },
    { top: 400, below: 600 },
    false,
  ],
  ['down again, near the end', false, { top: 400, below: 600 }, { top: 900, below: 100 }, true],
])('%s: does the view follow?', (_, was, before, now, follows) => {
  expect(keepsFollowing(was, before, now)).toBe(follows);
});

// While a word is being composed, Enter belongs to the input method, so it must not send.
test('Enter sends, but not with Shift or while a word is being composed', () => {
  const press = (key: string, shiftKey = false, isComposing = false) =>
    isSendKey({ key, shiftKey, nativeEvent: { isComposing } });
  expect([press('Enter'), press('Enter', true), press('Enter', false, true), press('a')]).toEqual([
    true,
    false,
    false,
    false,
  ]);
});

// A tool line goes only if a single word follows the colon, and its line break goes with it. JSON
// is dropped when both keys hold lists, but `{"entities": 1}` stays as text.
test.each([
  ['Sure.\nUsing tool: exec\n\nHere it is.', 'Sure.\n\nHere it is.'],
  ['Using tool: web_search', ''],
  ['Using tool: two words', 'Using tool: two words'],
  ['{"entities": [], "relationships": []}', ''],
  ['{"entities": 1}', '{"entities": 1}'],
])('%j reads %j', (content, text) => {
  expect(readableText(reply(content))).toBe(text);
});

// In the last row the failure lies more than 500 characters before the end and no longer decides
// the answer, so the general one is offered.
test.each([
  ['Done. Would you like me to write the emails?', 'Yes, go ahead'],
  ['Which list should we use?', 'First option'],
  ['Done! Anything else?', 'Yes'],
  ['The export failed because the file was locked.', 'Try again'],
  [`The export failed.${' '.repeat(500)}It was locked.`, 'Continue'],
])('after %j one may answer %j', (text, first) => {
  expect(suggestionsFor(reply(text))[0]?.label).toBe(first);
});

describe('what the agent did', () => {
  test('each search and site is told once, and neighbouring steps merge', () => {
    const actions = categorize([
      { tool: 'web_search', input: { query: 'fintech' } },
      { tool: 'web_search', input: { query: 'fintech' } },
      { tool: 'web_fetch', input: { url: 'https://www.acme.com/a' } },
      { tool: 'browser', input: { action: 'navigate', url: 'https://acme.com/b' } },
      { tool: 'browser', input: { action: 'open' } },
      { tool: 'exec', input: { command: 'ls' } },
      { tool: 'bash', input: null, failed: true },
      { tool: 'read', input: { path: '/tmp/leads.csv' } },
      { tool: 'process', failed: true },
      { tool: 'process' },
      { tool: 'exec', input: { command: 'node "$TINDRAL_LEADS_CLI" generate --count 5' } },
      { tool: 'accounts-query' },
      { tool: '' },
    ]);
    expect(actions.searches).toEqual([{ query: 'fintech' }]);
    // Both addresses count as one site once the leading www is dropped, and the URL of the first
    // visit is kept.
    expect(actions.sites).toEqual([{ hostname: 'acme.com', url: 'https://www.acme.com/a' }]);
    // In merged steps the last call decides the outcome: `ls` and then a failed `bash` count as
    // failed, a failed `process` and then a good one do not. The null input of `bash` must be
    // borne too.
    expect(actions.steps.map(({ label, hasFailed }) => [label, hasFailed])).toEqual([
      ['Processing', true],
      ['Reading leads.csv', false],
      // Tried again, it went well.
      ['Processing', false],
      ['Finding leads', false],
      ['Working...', false],
    ]);
  });
});

// Markup is removed, and a long text is cut after its first sentence or line. Without either, it
// ends at a whole word: 59 times five characters, four more and the ellipsis make 300.
test.each([
  ['Done.', 'Done.'],
  ['> ## **Found** 3\n- one - two', 'Found 3\none - two'],
  [
    `I found 12 companies in London. ${'More of it. '.repeat(50)}`,
    'I found 12 companies in London.',
  ],
  [`Prospects\n${'Acme Ltd, '.repeat(50)}`, 'Prospects'],
  ['word '.repeat(100), `${'word '.repeat(59)}word…`],
])('a screen reader hears the beginning of %j', (text, heard) => {
  expect(beginningOf(text)).toBe(heard);
});
