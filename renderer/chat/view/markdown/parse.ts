import MarkdownIt, { type Token } from 'markdown-it';
import footnotes from 'markdown-it-footnote';

/** Reads Markdown as GitHub does. HTML in it is text. */
const markdown = new MarkdownIt({ linkify: true }).use(footnotes).disable('footnote_inline');

// Whoever draws the text decides about its addresses.
markdown.validateLink = () => true;
markdown.linkify.add('//', null).add('www.', {
  validate: (text, end, links) => links.testSchemaAt(`//${text.slice(end)}`, 'http:', 0) - 2,
  normalize: (match) => {
    match.url = `http://${match.url}`;
  },
});

const TASK = /^\[([ xX])\]\s+/;

// "- [x] Done"
markdown.core.ruler.push('tasks', ({ tokens, Token: Made }) => {
  for (const [index, { type, children }] of tokens.entries()) {
    const first = children?.[0];
    if (type !== 'inline' || !first || tokens[index - 2]?.type !== 'list_item_open') continue;
    const [mark = '', done] = TASK.exec(first.content) ?? [];
    if (!done) continue;
    first.content = first.content.slice(mark.length);
    const box = new Made('task', 'input', 0);
    box.meta = { isDone: done !== ' ' };
    children.unshift(box);
  }
});

/** The elements of a text, in order: each opens, closes, or stands alone. */
export const parseMarkdown = (text: string): Token[] => markdown.parse(text, {});
