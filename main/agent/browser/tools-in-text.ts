import { type ActionDetails, extractActionDetails } from './action-details';

interface ToolInText {
  tool: string;
  input: ActionDetails;
}

const WRITTEN_OUT_RE = /\[(?:Tool|Using):\s*(\w+)\]/gi;
const STEP_RE =
  /\b(?:click|typ(?:e|ing)|scroll|screenshot|navigat(?:e|ing)|mouse|keyboard|going to|visiting)/gi;

/**
 * The tools that a passage of the agent's text names in their own form, since any other word may be just a
 * word, and the steps in its browser if asked.
 */
export function findTools(passage: string, withSteps: boolean): ToolInText[] {
  return passage.split(/(?<=[.!?])\s+|\n/).flatMap((sentence) => {
    const tools = new Set([
      ...[...sentence.matchAll(WRITTEN_OUT_RE)].map((match) => match[1]!),
      ...((withSteps && sentence.match(STEP_RE)) || []).map(inferToolFromAction),
    ]);
    const input = tools.size > 0 ? extractActionDetails(sentence) : {};
    return [...tools].map((tool) => ({ tool, input }));
  });
}

function inferToolFromAction(words: string): string {
  const found = /click|typ|scroll|screenshot|mouse|keyboard/i.exec(words)?.[0].toLowerCase();
  return found ? `computer_${found === 'typ' ? 'type' : found}` : 'browser_navigate';
}

/** A passage without an end is searched up to here: no sentence is that long. */
const MAX_SENTENCE = 1_000;

/** Up to where a growing text consists of whole sentences, from `start` on. */
export function endOfSentences(text: string, start: number): number {
  for (let at = text.length - 1; at > start; at--) {
    if (/\s/.test(text[at]!) && /[.!?\n]/.test(text[at - 1]!)) return at;
  }
  return text.length - start > MAX_SENTENCE ? text.length : start;
}
