/*
 * Turns a request to write to a named person into a step. An e-mail becomes a draft in the reply
 * and calls nothing, while a LinkedIn request becomes a call of its program. Other wording gives
 * undefined.
 */
import { LINKEDIN, runScript, type Step } from './scripted-step';

/** Requests to write to somebody whose address they name, as the accounts send them. */
export function writeTo(words: string): Step | undefined {
  const mail = /^send an e-?mail to (.+) at (\S+@\S+)$/i.exec(words);
  if (mail) return { text: draftMail(mail[1]!, mail[2]!) };
  const linkedIn = /^(send a linkedin message to|connect on linkedin with) (.+) at (\S+)$/i;
  const [, wish = '', name = '', url = ''] = linkedIn.exec(words) ?? [];
  if (!name) return undefined;
  const command = /^send/i.test(wish) ? 'send-message' : 'send-connection';
  const message = `Hi ${name.split(' ')[0]}, I saw what your team is building. Worth a short call?`;
  const args = [command, '--url', url, '--message', message];
  // The mark makes scriptedAnswer ask for consent first when the notes demand it; the mail draft
  // goes without, as it changes nothing.
  return { ...runScript(`I'll write to ${name}.`, LINKEDIN, ...args), changes: true };
}

function draftMail(name: string, address: string): string {
  const first = name.split(' ')[0];
  return `Here is a draft for ${address}:

> Hi ${first},
>
> I saw that your team is growing. We make territory planning an afternoon's work instead of a quarter's. Worth ten minutes this week?

A script can't send mail. With a model connected I could change it to your liking and send it.`;
}
