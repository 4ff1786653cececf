/**
 * Splits a skill's instructions into typed blocks for display. One pass walks the lines with a
 * shared position: each round takes one line, tests it against the patterns, and lets takeWhile
 * move the position over the lines that belong to the same block. The order of the tests matters,
 * and a line that fits nothing becomes a paragraph.
 */
interface SubItem {
  /** A letter, or nothing for a dash. */
  marker: string;
  text: string;
}

/**
 * A step's number stays a string, so "01" is shown as written and is never counted anew.
 */
export type InstructionBlock =
  | { type: 'blank' }
  | { type: 'code'; lang: string; lines: string[] }
  | { type: 'heading'; level: number; text: string }
  | { type: 'step'; number: string; text: string; subs: SubItem[] }
  | { type: 'bullet'; text: string }
  | { type: 'paragraph'; text: string };

const FENCE = '```';
const HEADING = /^(#{1,4})\s+(.+)$/s;
const STEP = /^(\d+)[.)]\s+(.+)$/s;
const BULLET = /^[-–•]\s+(.+)$/s;
const SUB_ITEM = /^(?:([a-z])[.)]|[-–•])\s+(.+)$/s;
/**
 * Looser than the patterns that begin a block: "#four" ends the paragraph before it but is no
 * heading, so it starts a paragraph of its own.
 */
const ENDS_PARAGRAPH = /^(?:$|#|```|\d+[.)]\s|[-–•]\s)/;

/** What a skill's instructions are made of, for reading. The agent gets the text as it is. */
export function parseBlocks(instructions: string): InstructionBlock[] {
  // Splitting an empty text would give one empty line and thus a blank block; an empty list lets
  // the renderer say that there are no instructions.
  const lines = instructions ? instructions.split('\n') : [];
  const blocks: InstructionBlock[] = [];
  let next = 0;
  /** The lines from here on that belong to what was just begun. */
  const takeWhile = (belongs: (line: string) => boolean): string[] => {
    const start = next;
    while (next < lines.length && belongs(lines[next]!)) next += 1;
    return lines.slice(start, next);
  };

  while (next < lines.length) {
    const line = lines[next]!.trimStart();
    next += 1;
    const [, hashes = '', title = ''] = HEADING.exec(line) ?? [];
    const [, number = '', step = ''] = STEP.exec(line) ?? [];
    const bullet = BULLET.exec(line)?.[1];
    if (!line) {
      if (blocks.at(-1)?.type !== 'blank') blocks.push({ type: 'blank' });
    } else if (line.startsWith(FENCE)) {
      const code = takeWhile((other) => !other.trimStart().startsWith(FENCE));
      // Skips the closing fence. Without one, the code has taken all remaining lines and the
      // position passes the end, which simply ends the loop.
      next += 1;
      blocks.push({ type: 'code', lang: line.slice(FENCE.length).trim(), lines: code });
    } else if (hashes) {
      blocks.push({ type: 'heading', level: hashes.length, text: title });
    } else if (number) {
      const subs = takeWhile((other) => /^\s{2}/.test(other) && SUB_ITEM.test(other.trimStart()));
      blocks.push({ type: 'step', number, text: step, subs: subs.map(readSubItem) });
    } else if (bullet) {
      blocks.push({ type: 'bullet', text: bullet });
    } else {
      const more = takeWhile((other) => !ENDS_PARAGRAPH.test(other.trimStart()));
      const text = [line, ...more.map((other) => other.trimStart())].join(' ');
      blocks.push({ type: 'paragraph', text });
    }
  }
  return blocks;
}

function readSubItem(line: string): SubItem {
  const [, marker = '', text = ''] = SUB_ITEM.exec(line.trimStart()) ?? [];
  return { marker, text };
}
