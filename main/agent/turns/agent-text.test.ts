/*
 * Checks what the reader of the agent's text shows and which progress it reports. The tables read
 * a whole text at once with a new reader; the later tests feed one reader a growing or replaced
 * text, where what it remembers between calls matters. Together they require that reading in
 * pieces shows the same as reading at once, without reporting a signal twice.
 */
import { expect, test } from 'vitest';
import { AgentText } from './agent-text';

const read = (raw: string) => new AgentText('task').read(raw, true);
const table = '10000000-0000-4000-8000-000000000000';
const lead = (found: number, id = table) =>
  `<<tindral:lead_progress:{"table_id":"${id}","found":${found}}>>`;

// In the last case the nested braces keep the text from being taken for a signal, so it stays
// visible.
test.each([
  ['Ask Clawd, then molt. moltbots stay', 'Ask Tindral, then Tindral. moltbots stay'],
  [
    'Write to info@molt.com, see molt.com/molt, or run `molt run`.\n```\nclawd\n```\nClawd.',
    'Write to info@molt.com, see molt.com/molt, or run `molt run`.\n```\nclawd\n```\nTindral.',
  ],
  [`Before\n\n${lead(1)}\n\nAfter`, 'Before\n\nAfter'],
  ['Now <<tindr', 'Now '],
  ['Take <title> and a <time in words', 'Take <title> and a <time in words'],
  ['A\n⏳ LINKEDIN_PROGRESS: sent=3, total=10\nB', 'A\nB'],
  ['See <<tindral:lead_progress:{"a":{"b":1}}>>.', 'See <<tindral:lead_progress:{"a":{"b":1}}>>.'],
])('%j is shown as %j', (raw, shown) => {
  expect(read(raw).text).toBe(shown);
});

// Two signals for the same table in one reading give only the later one. An id counts only if the
// whole value is a UUID, so one with a path around it becomes empty. Of the pairs, "=x" has no key
// and "y" no equals sign, so both are skipped; 3 of 10 gives 30, and a total of 0 gives 0 instead
// of a division by zero.
test.each([
  [lead(1) + lead(2), ['lead-progress', { tableId: table, found: 2, status: 'generating' }]],
  [lead(1, `../gmail/auth-url?x=${table}`), ['lead-progress', { tableId: '', found: 1 }]],
  [lead(1, `${table}/../../gmail/auth-url?x=`), ['lead-progress', { tableId: '', found: 1 }]],
  [
    '<tindral:enrich_progress {"columnName":"Mail","enriched":1,"total":4,"completion":25}>',
    ['enrich-progress', { tableId: '', columnName: 'Mail', enriched: 1, status: 'enriching' }],
  ],
  [
    '⏳ LINKEDIN_PROGRESS: sent=3, total=10, =x, y, action_type=invite',
    ['linkedin-progress', { completion: 30, status: 'sending', actionType: 'invite' }],
  ],
  [
    '⏳ CAMPAIGNS_PROGRESS: sent=3, total=0, status=completed',
    ['campaigns-progress', { completion: 0, status: 'completed' }],
  ],
])('%s reports progress', (raw, [channel, payload]) => {
  expect(read(raw).signals).toEqual([
    { channel, payload: expect.objectContaining({ ...(payload as object), sessionKey: 'task' }) },
  ]);
});

test('a growing text shows the same as the whole, and reports each signal once', () => {
  const line = '⏳ LINKEDIN_PROGRESS: sent=3, total=10\n';
  const whole =
    `Moltbot looks… 👍🏽 a <b> tag\n\n${lead(1)}\n\n\nNext: clawd's list\n` +
    `${line}| a | b |\n${lead(2)}\n日本語のテキスト molt ${lead(3)} end\n` +
    'from `clawd a` or molt.com.\n```sh\nclawd b\n\n```\nMolt. <ti';
  const reader = new AgentText('task');
  const reported: unknown[] = [];
  // The text grows by one UTF-16 unit at a time, so it is also cut inside an emoji, a signal and a
  // code fence. At each length the long-lived reader must show what a new one shows.
  for (let length = 1; length <= whole.length; length++) {
    const { text, signals } = reader.read(whole.slice(0, length), false);
    // Only the lead payloads have "found", so the LinkedIn line is recorded as a word to keep the
    // order checkable.
    reported.push(...signals.map(({ payload }) => ('found' in payload ? payload.found : 'line')));
    expect(text).toBe(read(whole.slice(0, length)).text);
  }
  expect(reported).toEqual([1, 'line', 2, 3]);
});

test('a text that starts again is read again', () => {
  const reader = new AgentText('task');
  reader.read('One two three', false);
  // The new text doesn't continue the former one, so nothing kept from that may show up in the
  // result.
  expect(reader.read('Clawd stopped.', true).text).toBe('Tindral stopped.');
});

test('what only began like a signal is still there at the end', () => {
  const reader = new AgentText('task');
  const whole = 'See <tindral://tab/meetings> when x <ti or so';
  // Stops one character short, so that the reader meets the full text for the first time in the
  // final read.
  for (let length = 1; length < whole.length; length++) reader.read(whole.slice(0, length), false);
  expect(reader.read(whole, true).text).toBe(whole);
});
