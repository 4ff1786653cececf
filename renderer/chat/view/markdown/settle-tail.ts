/**
 * Makes the end of a text that is still being written look the way it is about to. Without this,
 * half a link shows its address, and a lone dash turns the line above it into a heading.
 */
export function settleTail(block: string): string {
  if (/^ {0,3}(?:`{3}|~{3})/m.test(block)) return block;
  const lineStart = block.lastIndexOf('\n') + 1;
  const before = block.slice(0, lineStart);
  const line = block.slice(lineStart);
  if (isTableHead(block)) return block.slice(0, block.search(/^\|/m));
  // Table rows wait until they are complete, other marks for what they mark.
  if (line.startsWith('|') || /^[\s\-=*+#>_`~\d.)[\]]*$/.test(line)) return before;
  return before + closeMarks(withoutHalfLink(line));
}

/** A table is one only once the line below its head is there. */
function isTableHead(block: string): boolean {
  const start = block.search(/^\|/m);
  return start >= 0 && block.slice(start).split('\n').length <= 2;
}

function withoutHalfLink(line: string): string {
  return line.replace(/(!?)\[([^\][]*)(?:\](?:\([^)[]*)?)?$/, (_, image, label) =>
    image ? '' : label,
  );
}

function closeMarks(line: string): string {
  const text = line.replace(/(?<![*_`~])[*_`~]+$/, (marks) =>
    isOpening(line, marks) ? '' : marks,
  );
  if (count(text, '`') % 2) return `${text}\``;
  if (count(text, '**') % 2) return `${text.trimEnd()}**`;
  const emphasis = /(?:^|[\s(])([*_])[^\s*_][^*_]*$/.exec(text)?.[1] ?? '';
  return emphasis ? text.trimEnd() + emphasis : text;
}

function isOpening(line: string, marks: string): boolean {
  return count(line.slice(0, -marks.length), marks) % 2 === 0;
}

function count(text: string, mark: string): number {
  return text.split(mark).length - 1;
}
