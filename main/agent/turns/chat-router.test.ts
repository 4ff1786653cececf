/*
 * Tests what classifyMessage makes of a model's answer, of a missing answer and of a short reply
 * to a question, and how the history and the skill catalogue are prepared for the model. The model
 * is a stub given as the second argument, so no request goes out. Only the catalogue test touches
 * the disk, with a folder of its own.
 */
import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import type { RouterTurn } from '../../../bridge/agent';
import { newFolder } from '../../../bridge/shared/folder-fixture';
import { classifyMessage, toMessages } from './chat-router';
import { formatSkillCatalog } from './chat-router-prompt';
import { buildManifest } from './skill-manifest';

/**
 * No skills and no history, so the model's answer alone decides.
 */
const ask = (haikuComplete: () => Promise<string>) =>
  classifyMessage({ text: 'Hi', manifest: [], conversationId: 'x' }, { haikuComplete });

// The string "false" is not the boolean, and a blank reply is none: both escalate. The agent's
// other name is replaced in the reply, while the name of a model sends the whole message on.
test.each([
  ['{"needs_skill": false, "reply": " Hello! "}', 'Hello!'],
  ['```json\n{"needs_skill": false, "reply": "Hello!"}\n```', 'Hello!'],
  ['Here: {"needs_skill": false, "reply": "Hello!"} Done.', 'Hello!'],
  ['{"needs_skill": "false", "reply": "Hello!"}', undefined],
  ['{"needs_skill": false, "reply": "  "}', undefined],
  ['{"needs_skill": true, "reply": "Hello!"}', undefined],
  ['["Hello!"]', undefined],
  ['{"needs_skill": false, "reply": "Moltbot does that."}', 'Tindral does that.'],
  ['{"needs_skill": false, "reply": "I am Claude Haiku."}', undefined],
  ['Hello!', undefined],
])('the answer %s gives the reply %s', async (answer, reply) => {
  const decision = await ask(async () => answer);
  // One column serves for both values: a reply is missing exactly when the agent is needed.
  expect([decision.needsSkill, decision.reply]).toEqual([reply === undefined, reply]);
});

// Only punctuation and an emoji follow the first question mark, so it still ends the text.
// "thanks, Bob" says more than a courtesy and may be a choice; "Ada did." after the mark means
// that nothing is being asked any more.
test.each([
  ['Shall I send it to Ada or to **Bob?** 🙂', 'the second one', true],
  ['Shall I send it to Ada or to Bob?', 'thanks, Bob', true],
  ['Shall I send it to Ada or to Bob?', 'Thank you!', false],
  ['Shall I send it to Ada or to Bob?', 'what can you do?', false],
  ['Who answered? Ada did.', 'great', false],
])('after "%s" the words "%s" are for whoever asked: %s', async (content, text, isForAgent) => {
  // This model would answer everything itself, so a true below can come only from the check made
  // before it is asked.
  const haikuComplete = async () => '{"needs_skill": false, "reply": "Great!"}';
  const history: RouterTurn[] = [{ role: 'assistant', content }];
  const question = { text, history, manifest: [], conversationId: 'x' };
  const { needsSkill } = await classifyMessage(question, { haikuComplete });
  expect(needsSkill).toBe(isForAgent);
});

test('without an answer the message goes to the agent', async () => {
  const failing = ask(() => Promise.reject(new Error('offline')));
  await expect(failing).resolves.toMatchObject({ needsSkill: true });

  // The clock is faked before the second question, so that its time limit runs on it and the test
  // need not wait 20 seconds.
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const silent = ask(() => new Promise(() => {}));
  await vi.runAllTimersAsync();
  await expect(silent).resolves.toMatchObject({ needsSkill: true });
});

test('the history begins with the user, takes turns, and is cut', () => {
  const turn = (role: string, content: string) => ({ role, content }) as RouterTurn;
  // Twelve turns, of which the last eight count: the four old ones go. The assistant's turn then
  // comes first and is dropped too, as nothing from the user precedes it.
  const history = [
    ...Array.from({ length: 4 }, (_, i) => turn(i % 2 ? 'assistant' : 'user', 'too old')),
    turn('assistant', 'no question any more'),
    turn('user', 'a'.repeat(700)),
    turn('assistant', 'b'),
    turn('assistant', 'c'),
    turn('user', 'd'),
    turn('assistant', 'e'),
    turn('user', 'f'),
    turn('user', 'g'),
  ];
  // 700 characters are cut to 600 and marked. Neighbours with the same role are joined, and so the
  // new message ends up in one turn with f and g.
  expect(toMessages(history, 'now')).toEqual([
    turn('user', `${'a'.repeat(600)}…[truncated]`),
    turn('assistant', 'b\n\nc'),
    turn('user', 'd'),
    turn('assistant', 'e'),
    turn('user', 'f\n\ng\n\nnow'),
  ]);
});

test('the catalogue lists the skills that say what they are', () => {
  const folder = newFolder('skills');
  // The first has Windows line ends, a comment, quotes and a colon within a value. In the second,
  // the name after the closing dashes must not replace the real one. The draft has all it needs
  // and is left out for its folder's name, the last for want of a name.
  const skills = {
    'b-mail': "---\r\n# note\r\nname: 'Mail'\r\ndescription: Sends: mail\r\n---\r\n",
    'a-leads': '---\nname: Leads\ndescription: "Finds leads"\ncategory: Sales\n---\nname: no',
    _draft: '---\nname: Draft\ndescription: x\n---',
    nameless: '---\ndescription: x\n---',
  };
  for (const [name, source] of Object.entries(skills)) {
    mkdirSync(join(folder, name));
    writeFileSync(join(folder, name, 'SKILL.md'), source);
  }
  // The folders were made in another order than the one expected here.
  expect(formatSkillCatalog(buildManifest(folder))).toBe(
    '- a-leads: Leads — Finds leads (Sales)\n- b-mail: Mail — Sends: mail',
  );
});
