const LIST_ITEM = /^(?:[-*+]|\d{1,9}[.)])(?:\s|$)/;
const FENCE = /^ {0,3}(`{3,}(?=[^`]*$)|~{3,})/;
/** Lists beyond this length are cut between two items. */
const LONG_LIST = 2_000;

/**
 * Cuts a growing Markdown text into blocks that can be drawn apart. Only the end of the text is
 * looked at again when more arrives, and finished blocks come back as the same strings.
 */
export class BlockSplitter {
  private settled: string[] = [];
  private settledText = '';

  split(text: string): readonly string[] {
    // Many times as fast as `startsWith` where the text is long.
    if (text.slice(0, this.settledText.length) !== this.settledText) {
      this.settled = [];
      this.settledText = '';
    }
    const open = splitBlocks(text, this.settledText.length);
    // The first letters of a line don't tell yet whether it belongs to the block before.
    const done = open.slice(0, -2);
    const blocks = [...this.settled, ...open];
    if (done.length > 0) {
      this.settled = [...this.settled, ...done];
      this.settledText += done.join('');
    }
    return blocks;
  }
}

/** Blocks end at an empty line, unless what follows may still belong to them. */
function splitBlocks(text: string, from: number): string[] {
  const blocks: string[] = [];
  let start = from;
  let fence = '';
  let isAfterGap = false;
  let isList = false;

  for (let at = from; at < text.length; ) {
    const newline = text.indexOf('\n', at);
    const end = newline < 0 ? text.length : newline;
    const line = text.slice(at, end);
    if (fence) {
      if (closes(line, fence)) fence = '';
    } else if (!line.trim()) {
      isAfterGap = true;
    } else {
      const isItem = LIST_ITEM.test(line);
      const isNext = isList && isItem;
      const isCut = isNext ? at - start > LONG_LIST : isAfterGap && !/^\s/.test(line);
      if (isCut && at > start) {
        blocks.push(text.slice(start, at));
        start = at;
        isList = false;
      }
      isList ||= isItem;
      isAfterGap = false;
      fence = FENCE.exec(line)?.[1] ?? '';
    }
    at = end + 1;
  }
  if (start < text.length) blocks.push(text.slice(start));
  return blocks;
}

function closes(line: string, fence: string): boolean {
  const marks = line.trim();
  return marks.length >= fence.length && marks === fence[0]!.repeat(marks.length);
}

/** Whether parts of a text refer to each other, so that it can only be drawn whole. */
export function hasDefinitions(text: string): boolean {
  return /^ {0,3}\[[^\]\n]+\]:/m.test(text);
}
