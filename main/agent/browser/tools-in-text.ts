import { type ActionDetails, extractActionDetails } from './action-details';

interface ToolInText {
  tool: string;
  input: ActionDetails;
}

const WORD = String.raw`["'\`]?(\w+)`;
/** Words that announce a tool by its name. Such names have an underscore: "calling customers" is none. */
const NAMED = [
  String.raw`\b(?:using|calling|invoking|executing)\s+(?:the\s+)?(?:tool\s+)?${WORD}`,
  String.raw`\b(?:I'll|I will|Let me)\s+(?:use|call|invoke|execute)\s+(?:the\s+)?${WORD}`,
  String.raw`\bcomputer\s*(?:action|tool|use)?[:\s]+(\w+)`,
].map((source) => new RegExp(source, 'gi'));
const WRITTEN_OUT_RE = /\[(?:Tool|Using):\s*(\w+)\]/gi;
const STEP_RE =
  /\b(?:click|typ(?:e|ing)|scroll|screenshot|navigat(?:e|ing)|mouse|keyboard|going to|visiting)/gi;

/** The tools that a passage of the agent's text speaks of, and the steps in its browser if asked. */
export function findTools(passage: string, withSteps: boolean): ToolInText[] {
  return passage.split(/(?<=[.:!?])\s+|\n/).flatMap((sentence) => {
    const find = (pattern: RegExp) => [...sentence.matchAll(pattern)].map((match) => match[1]!);
    const tools = new Set([
      ...NAMED.flatMap(find).filter((name) => name.includes('_')),
      ...find(WRITTEN_OUT_RE),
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
    if (/\s/.test(text[at]!) && /[.:!?\n]/.test(text[at - 1]!)) return at;
  }
  return text.length - start > MAX_SENTENCE ? text.length : start;
}
