/*
 * Turns a goal into the fields of a skill with the help of a model behind the backend. The goal is
 * put into a prompt, the JSON object is cut out of the reply, and its fields are trimmed,
 * shortened and checked before they are returned. Nothing is stored here. A failure at any stage
 * is thrown as an error.
 */
import { isObject, parseJson } from '../../bridge/shared/json';
import {
  MAX_SKILL_DESCRIPTION_LENGTH,
  MAX_SKILL_INSTRUCTIONS_LENGTH,
  MAX_SKILL_NAME_LENGTH,
  SKILL_CATEGORIES,
  type SkillCategory,
  type SkillDraftFields,
} from '../../bridge/skills';
import { getApiClient, NoAnswer } from '../backend/api-client';

const ANSWER_LIMIT_MS = 90_000;

/** What models call a category. */
const CATEGORY_ALIASES: Record<string, SkillCategory> = {
  emails: 'Email',
  mail: 'Email',
  newsletters: 'Newsletter',
  calendars: 'Calendar',
  scheduling: 'Calendar',
  schedule: 'Calendar',
  sell: 'Sales',
  selling: 'Sales',
  outreach: 'Sales',
  prospecting: 'Sales',
  investigate: 'Research',
  analysis: 'Research',
  morning: 'Daily',
  routine: 'Daily',
  social: 'LinkedIn',
};

/** Lets the backend's model write a skill for a goal in the user's words. */
export async function generateSkill(goal: string): Promise<SkillDraftFields> {
  const client = getApiClient();
  if (!client) throw new Error('Not connected to Tindral backend');
  const answer = await client
    .request<{ content?: unknown }>(
      'POST',
      '/chat/message',
      { message: promptFor(goal) },
      ANSWER_LIMIT_MS,
    )
    .catch((error) => {
      // Only a missing answer gets new words; other errors, such as that of a user who isn't
      // signed in, pass through unchanged.
      throw error instanceof NoAnswer
        ? new Error('The AI did not answer in time. Try again.')
        : error;
    });
  // Content that is no text is read as empty, and so ends in the parse error below.
  const value = extractJSON(typeof answer?.content === 'string' ? answer.content : '');
  if (value === undefined) throw new Error('Could not parse skill fields from AI response');
  return readFields(value);
}

function promptFor(goal: string): string {
  // The limits here are only a request to the model. `readFields` is what enforces them.
  return `Generate a skill definition for this automation goal. Return ONLY a JSON object with these exact keys: name, description, category, instructions.

- name: Short, clear skill name (max 80 chars)
- description: One sentence describing what it does (max 200 chars)
- category: Must be one of: ${SKILL_CATEGORIES.join(', ')}
- instructions: Numbered step-by-step instructions (max 5000 chars)

Goal: ${goal}

Return ONLY the JSON object, no other text.`;
}

/** The first JSON object in a text, which may have words and fences around it. */
export function extractJSON(text: string): unknown {
  // Without any brace this is -1 and the slice below holds just the last character. That can't
  // bring the depth to 0 either, so the result is undefined.
  const start = text.indexOf('{');
  let depth = 0;
  // A string with its escapes counts as one piece: braces inside mean nothing.
  for (const { 0: piece, index } of text.slice(start).matchAll(/"[^"\\]*(?:\\.[^"\\]*)*"|[{}]/gs)) {
    if (piece === '{') depth += 1;
    if (piece !== '}') continue;
    depth -= 1;
    // `index` counts from `start`, hence the sum. In `Hi {"a": {}} }` the start is 3 and the depth
    // is back at 0 at index 8, so characters 3 to 11 are parsed and the last brace is never looked
    // at.
    if (depth === 0) return parseJson(text.slice(start, start + index + 1));
  }
  return undefined;
}

export function readFields(value: unknown): SkillDraftFields {
  if (!isObject(value)) throw new Error('Response is not a valid JSON object');
  const text = (key: string, limit: number) => {
    const given = value[key];
    // Trimming comes first, so that blanks in front don't use up the limit. Text that is too long
    // is cut, not refused.
    return typeof given === 'string' ? given.trim().slice(0, limit) : '';
  };
  const needed = (key: string, limit: number) => {
    const given = text(key, limit);
    if (!given) throw new Error(`Missing or empty "${key}" field`);
    return given;
  };
  // A fresh object with these four fields: anything else the model sent is left behind. An empty
  // description is accepted, an empty name or empty instructions are not.
  return {
    name: needed('name', MAX_SKILL_NAME_LENGTH),
    description: text('description', MAX_SKILL_DESCRIPTION_LENGTH),
    category: normalizeCategory(value.category),
    instructions: needed('instructions', MAX_SKILL_INSTRUCTIONS_LENGTH),
  };
}

function normalizeCategory(proposed: unknown): SkillCategory {
  const word = typeof proposed === 'string' ? proposed.trim().toLowerCase() : '';
  const exact = SKILL_CATEGORIES.find((category) => category.toLowerCase() === word);
  // `Object.hasOwn` matters because the word comes from a model: "constructor" would otherwise
  // find what the object inherits. " Outreach " becomes "outreach", is no category by itself and
  // ends as "Sales".
  return exact ?? (Object.hasOwn(CATEGORY_ALIASES, word) ? CATEGORY_ALIASES[word]! : 'Custom');
}
