/*
 * Checks the import rules on made-up paths and graphs, without reading any source file.
 */
import { expect, test } from 'vitest';
import { findCircle, judge } from './imports.mjs';

// judge() gives undefined for an allowed import and a sentence otherwise, so the third column is
// compared with that absence; the wording of the sentence isn't checked.
test.each([
  ['main/shell/window.ts', 'bridge', true],
  ['main/shell/window.ts', 'renderer/app/theme', false],
  ['main/shell/window.ts', 'main/skills', false],
  ['main/skills/index.ts', 'main/shell/window', true],
  ['renderer/chat/view.tsx', 'main/agent/runs', false],
  ['main/index.ts', 'standins/services', false],
  ['renderer/chat/view.tsx', 'renderer/ui/button', true],
  ['renderer/chat/view.tsx', 'renderer/skills', true],
  ['renderer/chat/view.tsx', 'renderer/skills/index', true],
  ['renderer/chat/view.tsx', 'renderer/skills/store', false],
  ['renderer/chat/view.tsx', 'renderer/chat/core/store', true],
  ['renderer/chat/view.tsx', 'renderer/main-view', false],
  ['renderer/main-view/rail.tsx', 'renderer/chat', true],
  ['renderer/chat/view.tsx', 'renderer/app/page-fixture', false],
])('%s may import %s: %s', (from, to, allowed) => {
  expect(judge(from.split('/'), to.split('/')) === undefined).toBe(allowed);
});

test('a circle is found wherever it closes', () => {
  const path = [
    ['home', 'chat'],
    ['chat', 'skills'],
    ['skills', 'routines'],
  ];
  expect(findCircle(path)).toBeUndefined();
  // The walk starts at home, but the last edge leads back to chat: the result is cut to begin
  // there, leaves home out and names chat twice.
  expect(findCircle([...path, ['routines', 'chat']])).toEqual([
    'chat',
    'skills',
    'routines',
    'chat',
  ]);
});
