/**
 * Holds the fixed wording of a script that answers when no model is connected, and turns a user's
 * text into a short title. The long reply is built anew on each call from a table of topics, yet
 * two calls give the same string. The code that continues a stopped answer needs this, because it
 * searches for the stopped part in the whole text and resumes after a blank line, so blank lines
 * between paragraphs matter.
 */
export const NO_MODEL =
  'No model is connected, so a script answers here. To connect one, set `ANTHROPIC_API_KEY` before `npm start`.';

export const tryThese = `Here are some things to try:

- "Find fintech companies in Berlin"
- "List my accounts"
- "List my campaigns"
- "What's on today?"
- "Show me my latest meetings"
- "Open your browser"`;

export const markdownReply = `## Three ways to reach a prospect

| Channel | Typical reply rate | Best for |
| --- | ---: | --- |
| E-mail | 8% | a clear, specific offer |
| LinkedIn | 15% | people you share a contact with |
| Phone | 5% | urgent or local business |

**How to choose**

1. Start where the person is active.
2. Name one thing you know about their business.
3. Ask one question that is easy to answer:
   - a time for a short call, or
   - the right person to talk to.

A first message can be as short as this:

\`\`\`text
Hi Sam, I saw that your team is hiring two analysts.
We take the reporting off their desks. Worth ten minutes on Thursday?
\`\`\`

And to score a list yourself:

\`\`\`js
const score = (lead) => lead.employees / 10 + (lead.isHiring ? 25 : 0);
const best = leads.toSorted((a, b) => score(b) - score(a)).slice(0, 10);
\`\`\`

The numbers above are examples. Your own are under [Campaigns](tindral://tab/campaigns).`;

/**
 * Each pair is a chapter's title and focus. The focus is put into running text twice, so it must
 * read well after both "Start from" and "look for".
 */
const topics = [
  ['Know who you serve', 'the companies that stayed longest and paid on time'],
  ['Find the moment', 'a new hire, a new office or a new product'],
  ['Write the first message', 'one observation, one benefit and one question'],
  ['Follow up', 'a new reason to talk each time'],
  ['Hold the first call', 'their problem, in their own words'],
  ['Make the offer', 'a small first step with a clear end'],
  ['Keep the account', 'a short note whenever something changes on their side'],
  ['Learn from the month', 'what the won deals had in common'],
] as const;

/** About eight thousand characters, to see how a long answer behaves. */
export const longReply = () =>
  `# Outreach, step by step\n\n${topics.map(chapter).join('\n\n')}\n\nThat is the whole round. Begin with the first step and one customer you know well.`;

/**
 * Works as the callback of map, whose index numbers the chapters from 1. It may stand below
 * longReply because that function reads it only when called, after the module has loaded.
 */
const chapter = ([title, focus]: readonly [string, string], index: number) =>
  `## ${index + 1}. ${title}

Start from ${focus}. It sounds simple, and it is the part that most teams skip, because the next task is always waiting. Set aside half an hour, write down what you see, and keep it where the whole team can read it. What is written down can be checked, and what is checked gets better.

- **Do first:** collect five real cases, not opinions about them.
- **Then:** look for ${focus}, and note how often it appears.
- **Stop when:** a new case no longer changes the picture.

A useful test is to explain the result to a colleague who was not there. If they can act on it the same afternoon, it is good enough. If they ask what you mean, the answer to that question belongs in the text. After two weeks, read it again with fresh eyes and cut whatever nobody used.

> Small and regular beats large and rare: ten careful messages a day are two hundred a month.`;

const SMALL_WORDS = /^(a|an|and|at|by|for|from|in|my|of|on|or|the|to|with)$/i;
/**
 * Matches one opening with the spaces and commas after it. The word boundary keeps "history" from
 * losing its "hi".
 */
const OPENING =
  /^(please|hey|hi|hello|can you|could you|would you|i want to|i need to|i'd like to|help me)\b[\s,]*/i;

/** Two to six words that name a text's topic. */
export function titleFor(text: string): string {
  let message = text;
  // Openings can follow each other: "Hi, can you find leads" first loses "Hi, " and then "can you
  // ". Each pass shortens the text, so the loop ends.
  while (OPENING.test(message)) message = message.replace(OPENING, '');
  // Words may be in any script. A text without any gives null here, hence the empty list.
  const words = message.match(/[\p{L}\p{N}][\p{L}\p{N}'’&-]*/gu)?.slice(0, 6) ?? [];
  // Cutting at six words can leave a loose end: "Find companies in Berlin for the" loses "the" and
  // then "for". An emptied list ends the loop, as '' is no small word.
  while (SMALL_WORDS.test(words.at(-1) ?? '')) words.pop();
  if (words.length === 0) return 'Help Request';
  // Keeps the minimum of two words: "pricing" becomes "Pricing Question".
  if (words.length === 1) words.push('Question');
  return words
    .map((word, index) =>
      index > 0 && SMALL_WORDS.test(word)
        ? word.toLowerCase()
        : word.charAt(0).toUpperCase() + word.slice(1),
    )
    .join(' ');
}
