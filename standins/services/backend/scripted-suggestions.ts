import { BROKEN_OFF } from '../../gateway/history';
import { type ModelMessage, textOf } from './model-messages';
import { longReply, markdownReply, NO_MODEL, tryThese } from './scripted-texts';

/** The answers that the application proposes under a reply. */
export function answerSuggestion(words: string, messages: ModelMessage[]): string | undefined {
  if (/^let's work on something new\b/i.test(words)) return `Gladly. ${tryThese}`;
  if (!GO_ON.test(words)) return undefined;
  const said = messages.findLast(({ role }) => role === 'assistant');
  return (said && restOf(textOf(said.content))) ?? `That was all I had to say. ${tryThese}`;
}

const GO_ON = /^(please )?continue\b/i;

/** The request that failed or was cut off before a word was said, if one is to be tried again. */
export function triedAgain(messages: ModelMessage[]): ModelMessage[] | undefined {
  const words = textOf(messages.at(-1)!.content);
  const earlier = messages.slice(0, -1);
  if (textOf(earlier.at(-1)?.content ?? '') === BROKEN_OFF) earlier.pop();
  if (GO_ON.test(words)) return earlier.at(-1)?.role === 'user' ? earlier : undefined;
  if (!/^please try again\b/i.test(words)) return undefined;
  const request = earlier.findLastIndex((one) => one.role === 'user' && textOf(one.content).trim());
  return request < 0 ? undefined : earlier.slice(0, request + 1);
}

/** What is left of a long answer, from the paragraph in which it was stopped. */
function restOf(said: string): string | undefined {
  const begun = said.replace(`> ${NO_MODEL}`, '').replace(BROKEN_OFF, '').trim();
  for (const whole of [longReply(), markdownReply]) {
    const start = begun ? whole.indexOf(begun) : -1;
    const end = start + begun.length;
    if (start >= 0 && end < whole.length) return whole.slice(whole.lastIndexOf('\n\n', end) + 2);
  }
  return undefined;
}
