/**
 * Simple word lists and patterns estimate the tone of a reply and pick out phrases that show its
 * topic. `inferTone` counts how many signals of each list occur in the text and compares the three
 * counts, while `extractTopicHints` quotes the reply itself. Both work without any model and may
 * find nothing, which gives undefined or an empty text.
 */
const POSITIVE = [
  'great',
  'excited',
  'love',
  'sounds good',
  'perfect',
  'wonderful',
  'happy to',
  'looking forward',
  'interested',
  "let's do it",
  'absolutely',
  'agree',
  'yes',
  'approved',
  'go ahead',
];
const QUESTIONING = [
  '?',
  'could you',
  'can you',
  'would you',
  'how',
  'what',
  'when',
  'where',
  'clarify',
  'explain',
  'more details',
  'wondering',
  'curious',
];
/**
 * "not interested" also contains the positive signal "interested" and so counts on both sides. The
 * tie rule in `inferTone` settles it as hesitant.
 */
const NEGATIVE = [
  'unfortunately',
  'not interested',
  'pass',
  'no thanks',
  'decline',
  'not a good fit',
  'hold off',
  'postpone',
  'not right now',
  'budget constraints',
];

export type Tone = 'positive' | 'questioning' | 'hesitant';

/** How a reply sounds, by the words in it. */
export function inferTone(text: string): Tone | undefined {
  const words = text.toLowerCase();
  // Counts different signals, not occurrences: three question marks are one. They match inside
  // longer words too, so "show" contains "how".
  const count = (signals: string[]) => signals.filter((signal) => words.includes(signal)).length;
  const [positive, questions, negative] = [count(POSITIVE), count(QUESTIONING), count(NEGATIVE)];
  // Refusal is checked first and wins ties. "Great, but unfortunately we pass" has one positive
  // and two negative signals.
  if (negative > 0 && negative >= positive) return 'hesitant';
  // Two positive signals outweigh questions, but a single one counts only without them. "yes?" has
  // one of each and gets no tone.
  if (positive >= 2 || (positive === 1 && questions === 0)) return 'positive';
  return questions >= 2 || (questions === 1 && positive === 0) ? 'questioning' : undefined;
}

const TOPICS = [
  /Q[1-4]\s+\w+/i,
  /(?:budget|pricing|cost|roi)\s*\w*/i,
  /(?:timeline|deadline|schedule)\s*\w*/i,
  /(?:implementation|rollout|deployment)\s*\w*/i,
  /(?:contract|agreement|proposal)\s*\w*/i,
  /(?:demo|trial|pilot)\s*\w*/i,
  /(?:team|headcount|hiring)\s*\w*/i,
  /(?:integration|api|technical)\s*\w*/i,
];

/** What a reply is about, in up to three of its own phrases. */
export function extractTopicHints(text: string): string {
  if (text.length < 10) return '';
  // Each pattern gives at most its first match, and the phrases follow the order of the patterns,
  // not that of the text.
  const found = TOPICS.flatMap((topic) => topic.exec(text)?.[0].trim() ?? []);
  return found.slice(0, 3).join(', ');
}
