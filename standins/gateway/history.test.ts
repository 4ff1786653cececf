/*
 * Stores conversations and checks what is loaded from them for the model. Loading gives back more
 * than was written, where an unanswered message or a lost result has to be closed, and less, where
 * the whole is too large. The tests on size use lengths chosen to fall just beside the limits, so
 * changing a number can make a test pass without proving anything.
 */
import { appendFileSync, readdirSync, statSync } from 'node:fs';
import { join } from 'node:path';
import type { MessageParam } from '@anthropic-ai/sdk/resources/messages';
import { expect, test } from 'vitest';
import { newFolder } from '../../bridge/shared/folder-fixture';
import { describeFiles } from '../../main/agent/media/outgoing-files';
import { BROKEN_OFF, History } from './history';

const user = (content: string): MessageParam => ({ role: 'user', content });
const assistant = (content: string): MessageParam => ({ role: 'assistant', content });
/** A tool's call and what it answered. */
const look = (id: string, answer: string): MessageParam[] => [
  { role: 'assistant', content: [{ type: 'tool_use', id, name: 'exec', input: {} }] },
  {
    role: 'user',
    content: [{ type: 'tool_result', tool_use_id: id, content: [{ type: 'text', text: answer }] }],
  },
];

function historyWith(...messages: MessageParam[]) {
  const history = new History(newFolder('history'));
  history.append('main', ...messages);
  return history;
}

test('what was never answered is closed before the next words, and only that', () => {
  const history = historyWith(
    user('Start the campaign'),
    user('Check my accounts'),
    ...look('a', 'stopped'),
    user('Hello'),
    assistant('Hi'),
    user('And today?'),
  );
  // Words followed by other words, and a tool's result followed by words, both lack an answer and
  // get the note. The last message gets none: it is the one to be answered now.
  expect(history.load('main')).toEqual([
    user('Start the campaign'),
    assistant(BROKEN_OFF),
    user('Check my accounts'),
    ...look('a', 'stopped'),
    assistant(BROKEN_OFF),
    user('Hello'),
    assistant('Hi'),
    user('And today?'),
  ]);
  // A job sends only the last exchanges, each with what its tools answered.
  expect(history.load('main', 3)[0]).toEqual(user('Check my accounts'));
});

test('a call whose result a crash has taken is told as one that may have been done', () => {
  const [call] = look('a', '');
  // Only the call is stored, as if the gateway had ended before the result was written.
  const history = historyWith(user('Invite Ada'), call!, user('Try again'));
  const text = expect.stringMatching(/^It isn't known whether this was done/);
  const content = [{ type: 'text', text }];
  const result = { type: 'tool_result', tool_use_id: 'a', content, is_error: true };
  // Two gaps are filled: the missing result, marked as an error, and the missing end of the turn.
  expect(history.load('main').slice(1)).toEqual([
    call,
    { role: 'user', content: [result] },
    assistant(BROKEN_OFF),
    user('Try again'),
  ]);
});

test('looks at big datasets push out nothing that was said, and each call keeps its result', () => {
  // The emoji takes two UTF-16 units, at positions 999 and 1,000. A cut after 1,000 units would
  // split it, so the shortened text ends before it, with 999.
  const rows = (id: string) => `${id} ${'x'.repeat(997)}\u{1f600}${'x'.repeat(150_000)}`;
  const looks = ['a', 'b', 'c', 'd'].flatMap((id) => [
    user(id),
    ...look(id, rows(id)),
    assistant(''),
  ]);
  const rule = user('Never write to anybody at Driftmark');
  const sent = historyWith(rule, assistant('Understood'), ...looks, user('Go')).load('main');
  const short = (id: string) =>
    `${id} ${'x'.repeat(997)}… [The rest of this old answer is left out. Look again if you need it.]`;
  const expected = ['a', 'b', 'c', 'd'].flatMap((id) => [
    user(id),
    ...look(id, id < 'c' ? short(id) : rows(id)),
    assistant(''),
  ]);
  expect(sent).toEqual([rule, assistant('Understood'), ...expected, user('Go')]);
});

test('a long file pushes out nothing that was said: it comes as far as there is room, and is cut later', () => {
  const rule = user('Never write to anybody at Driftmark');
  const file = { mimeType: 'text/csv', fileName: 'a.csv' };
  const withFile = (rows: string): MessageParam => {
    // The file contains a code fence of its own, and an empty second file follows it, so cutting
    // has to find the real end of the first.
    const content = Buffer.from(`Name\n\`\`\`\n\n${rows}`).toString('base64');
    const text = `Who is this?${describeFiles(
      [
        { ...file, content },
        { ...file, content: '' },
      ],
      '',
    )}`;
    return { role: 'user', content: [{ type: 'text', text }] };
  };
  const whole = withFile('x'.repeat(300_000));
  expect(historyWith(rule, whole).load('main').at(-1)).toEqual(whole);
  const talk = Array(200)
    .fill([user('x'.repeat(3_000)), assistant('Yes')])
    .flat();
  // The talk before it comes to more than 600,000 characters, yet the new file of 50,000 is not
  // cut for it.
  expect(
    historyWith(...talk, withFile('x'.repeat(50_000)))
      .load('main')
      .at(-1),
  ).toEqual(withFile('x'.repeat(50_000)));
  const history = historyWith(rule, assistant('Understood'), withFile('ä\n'.repeat(500_000)));
  const [first, , cut] = history.load('main');
  expect([first, JSON.stringify(cut)]).toEqual([
    rule,
    expect.stringContaining('The rest of this file is left out'),
  ]);
  // Size is measured in bytes of JSON, not in characters: each pair here takes four, two for the
  // letter and two for the escaped line break, or 2,000,000 in all.
  expect(Math.abs(Buffer.byteLength(JSON.stringify(cut)) - 400_000)).toBeLessThan(2_000);
  history.append('main', assistant('Ada'), user('And her boss?'));
  const left =
    '… [The rest of this old file is left out. Ask the user to attach it again if you need it.]';
  // Once answered, the file is old and keeps 1,000 characters: 10 for the heading and the fence,
  // and 495 pairs of two.
  expect(history.load('main')).toEqual([
    rule,
    assistant('Understood'),
    withFile(`${'ä\n'.repeat(495)}${left}`),
    assistant('Ada'),
    user('And her boss?'),
  ]);
});

test('a conversation whose words alone are too long says that its beginning is missing', () => {
  const long = user('x'.repeat(200_000));
  // The two long messages alone fill 400,000, so the first exchange gives way to a note.
  const sent = historyWith(long, assistant('One'), long, assistant('Two'), user('Go')).load('main');
  expect(sent).toEqual([
    user(expect.stringMatching(/^\[The beginning of this conversation is left out/)),
    long,
    assistant('Two'),
    user('Go'),
  ]);
  // The latest message goes out whole even when it fills the room by itself.
  const longest = user('x'.repeat(400_000));
  expect(historyWith(longest).load('main')).toEqual([longest]);
});

test('what the model API would refuse is left out: old images that are too much, and empty texts', () => {
  const source = { type: 'base64', media_type: 'image/png', data: 'x'.repeat(7_000_000) } as const;
  const picture: MessageParam = { role: 'user', content: [{ type: 'image', source }] };
  const result = { type: 'tool_result', tool_use_id: 'a', content: '' } as const;
  const answered: MessageParam = { role: 'user', content: [result] };
  // The second picture and the result after it belong to the turn still open, so that picture
  // stays, while the first, already answered, becomes a line of text.
  const history = historyWith(picture, assistant('Nice'), picture, answered);
  const [old, , latest, answer] = history.load('main');
  expect([old?.content, answer?.content]).toEqual([
    [{ type: 'text', text: '[An image that was sent earlier]' }],
    [{ ...result, content: [] }],
  ]);
  expect(latest).toEqual(picture);
});

test('a conversation is in a file for its user alone, and a line that a crash cut short takes no other with it', () => {
  const folder = newFolder('history');
  const history = new History(join(folder, 'sessions'));
  // Even with a path in its name, the session's file has to lie in the folder itself, where the
  // next line looks for it.
  history.append('../main', user('Hi'));
  const [file = ''] = readdirSync(join(folder, 'sessions'));
  const path = join(folder, 'sessions', file);
  expect(statSync(path).mode & 0o777).toBe(0o600);
  // Half a line without an end, as a crash leaves it. The next message must start on a line of its
  // own, or it would be lost together with this one.
  appendFileSync(path, '\n{"role":"us');
  history.append('../main', assistant('Hello'));
  expect(history.load('../main')).toEqual([user('Hi'), assistant('Hello')]);
});
