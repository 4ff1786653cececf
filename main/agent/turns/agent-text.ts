import { goesOnFrom } from '../goes-on-from';
import {
  LINE_RE,
  type ProgressSignal,
  readLine,
  readSignal,
  SIGNAL_RE,
} from '../progress/progress-signals';

/**
 * Names of the program behind the agent. To the user there is one assistant. In an address such a name
 * is somebody else's.
 */
const OUTSIDE_NAMES_RE = /(?<![\w.@/])(?:moltbot|clawdbot|openclaw|clawd|molt)(?![\w@/]|\.\w)/gi;
const CODE_EDGES_RE = /```|`|\n/g;

/** Where a text stands at its end: in prose, in code within a line, or in a block of code. */
type Place = 'prose' | 'inline code' | 'code block';

/** The beginning of a signal at the end of a text: what has begun to show, and what may yet become one. */
const TAG = '(?:ti|tin|tind|tindr|tindra|tindral';
const HALF_SIGNAL_RE = new RegExp(`<{1,2}${TAG}|tindral:[^>\\r\\n]*)$`);
const UNDECIDED_RE = new RegExp(
  `<{1,2}(?:t?|${TAG}|tindral:\\w*[:\\s]*(?:\\{[^{}]*)?))$` +
    '|⏳\\s*(?:[A-Z_]*|(?:LINKEDIN|CAMPAIGNS)_PROGRESS:[^\\r\\n]*\\r?)$',
);

/**
 * A run's text as the user is to see it: without progress signals and outside names. Every event
 * brings the whole text so far, so what can't change any more is kept, and only the end is worked on.
 */
export class AgentText {
  private settledRaw = '';
  private settled = '';
  private settledPlace: Place = 'prose';
  /** Where the signals lie that have been reported. */
  private readonly reported = new Set<number>();

  constructor(private readonly conversationId: string) {}

  /** `isWhole`: nothing follows, so a progress line may end without a line break. */
  read(raw: string, isWhole: boolean): { text: string; signals: ProgressSignal[] } {
    if (!goesOnFrom(raw, this.settledRaw)) this.startAfresh();
    const end = raw.slice(this.settledRaw.length);
    const signals = this.newSignals(end, isWhole);
    const cleanEnd = clean(end, this.settledPlace).text;
    const text = this.settled + cleanEnd;
    this.settle(raw, end, text);
    // What began like a signal and turned out to be none must still be there the next time.
    const half = HALF_SIGNAL_RE.exec(cleanEnd);
    return { text: half ? text.slice(0, -half[0].length) : text, signals };
  }

  /** What the text newly reports: the last word on each kind of work. */
  private newSignals(end: string, isWhole: boolean): ProgressSignal[] {
    const found = new Map<string, ProgressSignal>();
    const report = (match: RegExpExecArray, signal: ProgressSignal | undefined) => {
      const at = this.settledRaw.length + match.index;
      if (signal && !this.reported.has(at)) found.set(match[1]!, signal);
      this.reported.add(at);
    };
    for (const match of end.matchAll(SIGNAL_RE))
      report(match, readSignal(match, this.conversationId));
    for (const match of end.matchAll(LINE_RE)) {
      if (match[3] || isWhole) report(match, readLine(match, this.conversationId));
    }
    return [...found.values()];
  }

  private settle(raw: string, end: string, text: string): void {
    const length = settledLength(end);
    if (length === 0) return;
    // Cut from the whole, not put together: a string of many pieces is slow to send.
    const added = clean(end.slice(0, length), this.settledPlace);
    this.settled = text.slice(0, this.settled.length + added.text.length);
    this.settledPlace = added.place;
    this.settledRaw = raw.slice(0, this.settledRaw.length + length);
  }

  private startAfresh(): void {
    this.settledRaw = '';
    this.settled = '';
    this.settledPlace = 'prose';
    this.reported.clear();
  }
}

function clean(text: string, from: Place): { text: string; place: Place } {
  const shown = text
    .replace(SIGNAL_RE, '')
    .replace(LINE_RE, '')
    .replace(/(?:\r?\n){3,}/g, '\n\n');
  return renameInProse(shown, from);
}

/** Code stays as it is: a command with another name in it would not run. */
function renameInProse(text: string, from: Place): { text: string; place: Place } {
  const code: [start: number, end: number][] = [];
  let place = from;
  let start = 0;
  for (const { 0: edge, index } of text.matchAll(CODE_EDGES_RE)) {
    const next = placeAfter(edge, place);
    if (place === 'prose') start = index;
    else if (next === 'prose') code.push([start, index]);
    place = next;
  }
  if (place !== 'prose') code.push([start, text.length]);
  const isCode = (at: number) => code.some(([first, end]) => at >= first && at < end);
  return {
    text: text.replace(OUTSIDE_NAMES_RE, (name, at: number) => (isCode(at) ? name : 'Tindral')),
    place,
  };
}

function placeAfter(edge: string, place: Place): Place {
  if (edge === '```') return place === 'code block' ? 'prose' : 'code block';
  if (place === 'code block') return place;
  return edge === '`' && place === 'prose' ? 'inline code' : 'prose';
}

/**
 * How much of a text reads the same whatever follows it: up to the space after a word that is shown,
 * so that neither a name, an address, a signal nor a run of empty lines is cut in two.
 */
function settledLength(text: string): number {
  const cuts = [...text.matchAll(SIGNAL_RE), ...text.matchAll(LINE_RE)];
  const afterCuts = Math.max(0, ...cuts.map((cut) => cut.index + cut[0].length));
  const undecided = text.slice(afterCuts).search(UNDECIDED_RE);
  let at = undecided < 0 ? text.length - 1 : afterCuts + undecided;
  while (at > afterCuts && !(/\S/.test(text[at - 1]!) && /\s/.test(text[at]!))) at--;
  return Math.max(at, 0) > afterCuts ? at : 0;
}
