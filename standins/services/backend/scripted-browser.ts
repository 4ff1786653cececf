import type { ModelMessage } from './model-messages';
import { answeredCall, type Step, toolCall } from './scripted-step';

const PEOPLE = 12;

/** A request for the browser opens the page that it names, or the made-up company's website. */
export function openBrowser(words: string, origin: string): Step | undefined {
  if (/\btake over the browser\b/i.test(words))
    return { text: "It's yours. Tell me when you are done." };
  if (/\bcompleted the action manually\b/i.test(words)) {
    return step('Thank you. Let me see where we are.', { action: 'look' });
  }
  const url = /https?:\/\/[^\s<>"')]+/.exec(words)?.[0].replace(/[.,!?]+$/, '');
  if (url) return step(`I'll open ${url} in my browser.`, { action: 'open', url });
  if (!/\b(open|use|look at|visit|go to|browse)\b.*\b(browser|website)\b/i.test(words))
    return undefined;
  const text = "I'll open the website of Oakline, a company that we made up, and look up a price.";
  return step(text, { action: 'open', url: `${origin}/website` });
}

/** Goes on in the browser: to the prices, to the one for a team, and to what the page then says. */
export function goOnInBrowser(messages: ModelMessage[]): Step | undefined {
  const { name, input, output = '' } = answeredCall(messages) ?? {};
  if (name !== 'browser') return undefined;
  const [title = '', url = ''] = output.split('\n');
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
      const price = /For \d+ people: (\S+ a month)/.exec(output)?.[1];
      if (!price) return { text: `We are at **${title}**.\n\n${ITS_YOURS}` };
      return { text: `For a team of ${PEOPLE}, Oakline asks **${price}**.\n\n${ITS_YOURS}` };
    }
  }
}

const ITS_YOURS =
  'The page is still open in my browser: you can go on there yourself, and tell me when you are done.';

const step = (text: string, input: Record<string, unknown>): Step => ({
  text,
  call: toolCall('browser', input),
});
