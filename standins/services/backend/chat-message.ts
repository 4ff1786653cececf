/*
 * Answers a single posted message with a content string. With a model key in the environment, the
 * message goes to the Messages API; without one, a skill is drafted here from the message's own
 * words. The caller gets the same shape either way, and an empty message or an unreachable API
 * ends in a Refusal with an HTTP status.
 */
import { fields, text } from '../http';
import { type BackendRoute, Refusal } from './route';
import { titleFor } from './scripted-texts';

const MODEL = 'claude-haiku-4-5-20251001';

/** One answer to one message, outside any conversation. */
export const chatMessageRoutes: BackendRoute[] = [
  {
    method: 'POST',
    pattern: '/chat/message',
    handler: async ({ body }) => {
      const message = text(fields(body).message);
      if (!message) throw new Refusal(422, 'message is required');
      const key = process.env.ANTHROPIC_API_KEY;
      return { content: key ? await askModel(message, key) : draftSkill(message) };
    },
  },
];

export async function askModel(message: string, key: string): Promise<string> {
  const base = process.env.ANTHROPIC_BASE_URL || 'https://api.anthropic.com';
  const answer = await fetch(`${base}/v1/messages`, {
    method: 'POST',
    headers: {
      'content-type': 'application/json',
      'anthropic-version': '2023-06-01',
      'x-api-key': key,
    },
    body: JSON.stringify({
      model: MODEL,
      max_tokens: 4000,
      messages: [{ role: 'user', content: message }],
    }),
  }).catch((error) => {
    // fetch rejects when no response arrives; an HTTP error status still resolves and is caught by
    // the ok check below.
    throw new Refusal(502, `The model API can't be reached: ${error}`);
  });
  const reply = (await answer.json()) as { content?: { text?: string }[] };
  if (!answer.ok) throw new Refusal(502, `The model API refused this (HTTP ${answer.status})`);
  return reply.content?.map((block) => block.text ?? '').join('') ?? '';
}

/**
 * The first match wins, so the order counts: a daily task about the inbox is filed under Email,
 * not Daily.
 */
const CATEGORIES: [string, RegExp][] = [
  ['LinkedIn', /\blinkedin\b/i],
  ['Email', /\b(e-?mails?|inbox|mails?)\b/i],
  ['Newsletter', /\bnewsletters?\b/i],
  ['Calendar', /\b(calendar|meetings?)\b/i],
  ['Sales', /\b(leads?|companies|accounts?|contacts?|deals?|prospects?|customers?)\b/i],
  ['Research', /\b(research|news|compet\w+|find out)\b/i],
  ['Daily', /\b(daily|every (day|morning))\b/i],
];
/**
 * Takes off a schedule at the very start only: "Every Monday morning, read the news" becomes "read
 * the news".
 */
const WHEN = /^(?:every|each|on) \w+(?: (?:morning|afternoon|evening|day|week))?,?\s+/i;

/** What a model would make of a goal, in the shape that models answer in. */
function draftSkill(message: string): string {
  const goal = /^Goal: ([\s\S]*?)\s*(?:\n\nReturn ONLY|$)/m.exec(message)?.[1] ?? message;
  const task = goal.replace(WHEN, '');
  // "read my inbox and then draft replies" gives two parts, and the closing step makes three. "and
  // then" stands before "and" in the pattern, or "then" would stay at the head of the next step.
  const parts = task.split(/[.;]\s+|,?\s+(?:and then|then|and)\s+/).filter(Boolean);
  const steps = [...parts, 'Show me the result, the most important first'];
  const skill = {
    name: titleFor(task),
    description: sentence(goal),
    category: CATEGORIES.find(([, words]) => words.test(goal))?.[0] ?? 'Custom',
    instructions: steps.map((step, index) => `${index + 1}. ${sentence(step)}`).join('\n'),
  };
  return `Here is a skill for that:\n\n\`\`\`json\n${JSON.stringify(skill, null, 2)}\n\`\`\``;
}

function sentence(words: string): string {
  const bare = words.trim().replace(/[.!]+$/, '');
  return bare.charAt(0).toUpperCase() + bare.slice(1);
}
