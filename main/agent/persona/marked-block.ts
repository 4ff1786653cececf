/**
 * Puts a text between the marks of its name: in place of what stood there, or at the end of a note
 * that has no such marks yet.
 */
export function putBlock(note: string, name: string, content: string) {
  const [opening, closing] = [`<!-- ${name}:start -->`, `<!-- ${name}:end -->`];
  const block = `${opening}\n${content}${closing}`;
  const start = note.lastIndexOf(opening);
  const end = note.indexOf(closing, start);
  if (start < 0 || end < 0) {
    const separator = note.endsWith('\n') ? '\n' : '\n\n';
    return { text: `${note}${separator}${block}\n`, appended: true };
  }
  const rest = note.slice(end + closing.length);
  return { text: note.slice(0, start) + block + rest, appended: false };
}
