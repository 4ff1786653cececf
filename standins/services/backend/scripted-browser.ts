/*
 * Plays an assistant at work in a browser, one step for each request. openBrowser turns the user's
 * words into a first call; goOnInBrowser reads the result of the latest call and chooses the next.
 * Nothing is remembered between requests, as each step is worked out from the messages alone. On
 * the made-up website the path is open, click on the prices, type the team's size, look, and then
 * report the price.
 */
import { type ModelMessage, partsOf, textOf } from './model-messages';
import { Refusal } from './route';
import { answeredCall, type Step, toolCall } from './scripted-step';
import { longReply } from './scripted-texts';

const PEOPLE = 12;

/** A request for the browser opens the page that it names, or the made-up company's website. */
export function openBrowser(words: string, origin: string): Step | undefined {
  if (/\btake over the browser\b/i.test(words))
    return { text: "It's yours. Tell me when you are done." };
  if (/\bcompleted the action manually\b/i.test(words)) {
    return step('Thank you. Let me see where we are.', { action: 'look' });
  }
  // Marks that end the sentence right after an address are cut off, as they aren't part of it.
  const url = /https?:\/\/[^\s<>"')]+/.exec(words)?.[0].replace(/[.,!?]+$/, '');
  if (url) return step(`I'll open ${url} in my browser.`, { action: 'open', url });
  // The verb has to come before the browser or website on the same line, so "open my calendar"
  // isn't enough.
  const isAsked = /\b(open|use|look at|visit|go to|browse)\b.*\b(browser|website|the web)\b/i;
  if (!isAsked.test(words) && !/^research recent activity\b/i.test(words)) return undefined;
  const text = "I'll open the website of Oakline, a company that we made up, and look up a price.";
  return step(text, { action: 'open', url: `${origin}/website` });
}

/** Goes on in the browser: to the prices, to the one for a team, and to what the page then says. */
export function goOnInBrowser(messages: ModelMessage[]): Step | undefined {
  const { name, input, output = '' } = answeredCall(messages) ?? {};
  if (name !== 'browser') return undefined;
  // Comes before the page is read, so that long work goes through its chapters first.
  const onRequest = practise(messages);
  if (onRequest) return onRequest;
  // The tool's output holds the title on its first line and the address on its second.
  const [title = '', url = ''] = output.split('\n');
  // Other sites have no known path, so the answer quotes up to three texts from the page and ends
  // there.
  if (!new URL(url).pathname.startsWith('/website')) {
    const words = [...output.matchAll(/- (?:paragraph|heading|text)[^"\n]*[:"] ?"?([^"\n]+)/g)];
    const first = words.slice(0, 3).map((match) => `> ${match[1]}`);
    return { text: `I opened **${title}**.\n\n${first.join('\n>\n')}\n\n${ITS_YOURS}` };
  }
  switch (input?.action) {
    case 'open':
      return step('There is a page of prices.', { action: 'click', element: 'Prices' });
    case 'click': {
      const team = { element: 'People in your team', text: String(PEOPLE), submit: true };
      return step('It asks for the size of the team.', { action: 'type', ...team });
    }
    case 'type':
      return step('Let me check that.', { action: 'look' });
    default: {
      // From "For 12 people: €48 a month" this takes "€48 a month". A page without such a line
      // only gets its title told.
      const price = /For \d+ people: (\S+ a month)/.exec(output)?.[1];
      if (!price) return { text: `We are at **${title}**.\n\n${ITS_YOURS}` };
      return { text: `For a team of ${PEOPLE}, Oakline asks **${price}**.\n\n${ITS_YOURS}` };
    }
  }
}

/** Work that lasts, or goes wrong, for whoever wants to see what the application makes of it. */
function practise(messages: ModelMessage[]): Step | undefined {
  // Tool results carry the role "user" as well, so the role alone doesn't show what the person
  // last asked.
  const isAnswer = ({ content }: ModelMessage) =>
    partsOf({ role: '', content }).some(({ type }) => type === 'tool_result');
  const asked = messages.findLastIndex((one) => one.role === 'user' && !isAnswer(one));
  const words = textOf(messages[asked]?.content ?? '');
  if (/\band fail\b/i.test(words)) throw new Refusal(500, 'This was to fail');
  if (!/\btake your time\b/i.test(words)) return undefined;
  // The lookahead splits before each heading and leaves it in its chapter.
  const chapters = longReply().split(/^(?=## )/m);
  // Each step adds two messages, the call and its result. Three messages with the request at 0
  // give chapter 1, five give chapter 2; past the last one the result is undefined and the long
  // work ends.
  const chapter = chapters[(messages.length - asked - 1) / 2];
  return chapter ? step(chapter, { action: 'read' }) : undefined;
}

const ITS_YOURS =
  'The page is still open in my browser: you can go on there yourself, and tell me when you are done.';

const step = (text: string, input: Record<string, unknown>): Step => ({
  text,
  call: toolCall('browser', input),
});
