import { expect, test } from 'vitest';
import { extractActionDetails } from './action-details';
import { parseBrowserAction } from './browser-action';
import { findTools } from './tools-in-text';

test.each([
  ['browser', { action: 'double_click', elementName: 'Save' }, 'click|"Save"|double-click'],
  ['browser', { action: 'click', coordinate: [3, 4] }, 'click|position (3, 4)|'],
  ['browser', { action: 'type', text: 'Ada', fieldName: 'Name' }, 'type|"Ada"|in Name'],
  ['browser', { action: 'mouse_move', url: 'no address' }, 'navigate|no address|'],
  ['open', { url: 'https://www.a.com/prices' }, 'navigate|a.com|/prices'],
  ['read_file', { path: '/a/b/notes.md' }, 'file|notes.md|reading'],
  ['exec', { command: 'x'.repeat(60) }, `command|${'x'.repeat(45)}|`],
  ['web_search', { query: 'banks' }, 'search|"banks"|'],
  ['exec', undefined, 'browser||'],
])('%s with %j is told as %s', (tool, input, told) => {
  const { actionType, target = '', details = '' } = parseBrowserAction(tool, input);
  expect([actionType, target, details].join('|')).toBe(told);
});

test('a step without input is what the agent just said', () => {
  const says = 'Clicking on the Login button';
  expect(parseBrowserAction('browser', {}, says)).toEqual({
    actionType: 'click',
    target: '"Login"',
  });
});

test.each([
  ['Go to linkedin', { url: 'https://linkedin.com', action: 'navigate' }],
  ['Go to the pricing page', { action: 'navigate' }],
  ['Clicking the Submit button', { elementName: 'Submit', action: 'click' }],
  ['Searching for "banks in Bern"', { text: 'banks in Bern' }],
  ['Scrolling to the bottom', { direction: 'bottom', action: 'scroll' }],
  ['Click at 10, 20', { coordinate: [10, 20], action: 'click' }],
])('%j says %j', (text, details) => {
  expect(extractActionDetails(text)).toEqual(details);
});

test('long texts without an end take no time', () => {
  const begin = performance.now();
  for (const piece of ['click on the ', 'type a', 'a.b', ' \n', '[Tool: ', '"', 'in the x ']) {
    extractActionDetails(piece.repeat(2_000));
    findTools(piece.repeat(2_000), true);
  }
  expect(performance.now() - begin).toBeLessThan(2_000);
});
