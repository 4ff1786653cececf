/*
 * Turns a free-form request into a short title by trying rules from the most specific to the
 * least. Polite openings are stripped first, since the verb and question patterns are anchored to
 * the start of the text. A known verb with an object wins, then a question, then the first clause,
 * and at last the text itself.
 */
import { capitalizeFirst } from '../../app/words';

const MAX_OBJECT = 50;
const SHORTEST_OBJECT_CUT = 20;
const MAX_CLAUSE = 55;
const SHORTEST_CLAUSE = 5;

/** Politeness before the matter itself. Each goes once, in this order. */
const OPENINGS = [
  /^(?:hey|hi|hello|yo|sup)\b[,!]?\s*/i,
  /^(?:please|pls|plz)\s+/i,
  /^(?:can|could|would|will) you\s+/i,
  /^(?:i want you to|i need you to|i'd like you to|i want to|i need to)\s+/i,
  /^help (?:me|us)\s+(?:to\s+)?/i,
  /^(?:go ahead and|just|try to|try and)\s+/i,
  /^(?:please|pls)\s+/i,
];

/**
 * A space in a verb becomes `\s+`, so "look   up" matches too. The dot stops at a line break,
 * which keeps later lines out of the object.
 */
const VERBS = [
  'find|search for|look for|look up|locate|get|grab',
  'send|email|message|reach out to|contact',
  'research|analyze|investigate|explore|review|check',
  'create|build|make|generate|set up|write',
  'connect with|add|follow|invite',
  'export|download|save|extract',
  'update|edit|change|modify|fix',
  'open|go to|navigate to|visit|log in to|sign in to',
  'run|start|launch|execute|schedule',
].map((verbs) => new RegExp(`^(${verbs.replaceAll(' ', '\\s+')})\\s+(.{3,})`, 'i'));

const QUESTION =
  /^(?:any|are there|is there|do i have|what|when|where|which|who|how|can i|could i|does|did|will|have i)\b/i;
const TOPIC =
  /\b(?:(?:task|meeting|email|lead|contact|campaign|event|message|deal|notification)s?|schedule|calendar)\b/i;

/** Titles what a user asked for by what there is to do: "Find 20 leads in Boston". */
export function summarizeAsTask(request: string): string {
  // "please" stands on both sides of "can you" in the list, so "please can you" and "can you
  // please" are both removed.
  const text = OPENINGS.reduce((rest, opening) => rest.replace(opening, ''), request.trim()).trim();
  const [, verb, object] = VERBS.map((verbs) => verbs.exec(text)).find(Boolean) ?? [];
  if (verb && object) return `${capitalizeFirst(verb.toLowerCase())} ${withoutReasons(object)}`;
  if (QUESTION.test(text)) {
    const topic = TOPIC.exec(text)?.[0];
    return topic ? `Check ${topic.toLowerCase()}` : 'Question';
  }
  const clause = (/^[^.!?\n,;]*/.exec(text)?.[0] ?? '').trim();
  // "Thx" has three characters, too few for a title, so such a text falls through to the last
  // line.
  if (clause.length >= SHORTEST_CLAUSE) return capitalizeFirst(cutAtSpace(clause, MAX_CLAUSE));
  return capitalizeFirst(text.length > MAX_CLAUSE ? `${text.slice(0, MAX_CLAUSE - 3)}...` : text);
}

/** What comes next, and why, is another matter. */
function withoutReasons(object: string): string {
  const matter = object
    .replace(/\s+and\s+(?:also|then|after\s+that)\b.*/i, '')
    .replace(/\s+so\s+that\b.*/i, '')
    .replace(/\s+because\b.*/i, '')
    .replace(/[.!?]+$/, '')
    .trim();
  return cutAtSpace(matter, MAX_OBJECT, SHORTEST_OBJECT_CUT);
}

function cutAtSpace(text: string, length: number, shortest = 0): string {
  if (text.length <= length) return text;
  // Without a space `lastIndexOf` gives -1, which is not above `shortest`, and the text is cut
  // hard at `length`. For an object, a space at index 20 or before is passed over as well, so that
  // the title doesn't shrink to a word or two.
  const space = text.lastIndexOf(' ', length - 1);
  return text.slice(0, space > shortest ? space : length);
}
