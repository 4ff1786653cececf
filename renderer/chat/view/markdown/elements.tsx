/*
 * Turns the flat token list of markdown-it into React elements. `elementsOf` keeps a stack of what
 * is open: a pair of tokens becomes one element in `elementAround`, a single token in
 * `elementAlone`, and an inline token sends its own children through `elementsOf` again. Addresses
 * of links and images pass `markdownUrlTransform` on the way.
 */
import type { Token } from 'markdown-it';
import { createElement, Fragment, type ReactNode } from 'react';
import { markdownUrlTransform } from './addresses';
import { CodeBlock } from './code-block';
import { Link } from './link';
import styles from './markdown.module.css';
import { RemoteImage } from './remote-image';

/** Draws what was read. `prefix` keeps the places within one text apart from those of others. */
export function elementsOf(tokens: readonly Token[], prefix: string): ReactNode {
  const root: ReactNode[] = [];
  // For `**a**` the opening token is pushed, "a" lands in its children, and the closing token pops
  // it: the finished element then goes to whatever is open around it, or to `root`.
  const open: { token: Token; children: ReactNode[] }[] = [];
  for (const token of tokens) {
    if (token.nesting === 1) {
      open.push({ token, children: [] });
      continue;
    }
    const closed = token.nesting === -1 ? open.pop() : undefined;
    const element = closed
      ? elementAround(closed.token, closed.children, prefix)
      : elementAlone(token, prefix);
    (open.at(-1)?.children ?? root).push(element);
  }
  // Spread as arguments and not given as an array, so React asks for no keys.
  return createElement(Fragment, null, ...root);
}

function elementAround(token: Token, children: ReactNode[], prefix: string): ReactNode {
  const { type, tag, meta, hidden } = token;
  // `attrs` is null on a token without attributes, and some values are numbers, such as the
  // `start` of a numbered list.
  const given = (token.attrs ?? []).map(([name, value]) => [name, String(value)]);
  const attributes: Record<string, string> = Object.fromEntries(given);
  const content = createElement(Fragment, null, ...children);
  // The paragraphs of a list without gaps.
  if (hidden) return content;
  switch (type) {
    case 'link_open':
      return (
        <Link href={markdownUrlTransform(attributes.href ?? '')} title={attributes.title}>
          {content}
        </Link>
      );
    case 'table_open':
      return (
        <div className={styles.tableBox}>
          <table>{content}</table>
        </div>
      );
    case 'th_open':
    case 'td_open': {
      // The alignment comes as text, such as `text-align:right`, but React throws on a `style`
      // that is a string. The last word, `right`, goes into an object instead; a column without
      // alignment gives undefined.
      const textAlign = /\w+$/.exec(attributes.style ?? '')?.[0];
      return createElement(tag, { style: { textAlign } }, content);
    }
    case 'footnote_block_open':
      return (
        <section aria-label="Footnotes">
          <ol>{content}</ol>
        </section>
      );
    case 'footnote_open':
      // This id must stay the same as the address built for 'footnote_ref', or the jump to the
      // note finds nothing.
      return <li id={`${prefix}note-${numberOf(meta)}`}>{content}</li>;
    default:
      return createElement(tag, attributes, content);
  }
}

function elementAlone(token: Token, prefix: string): ReactNode {
  const { type, tag, content, info, meta, children } = token;
  switch (type) {
    case 'text':
    case 'text_special':
      return content;
    case 'inline':
      return elementsOf(children ?? [], prefix);
    case 'softbreak':
      return '\n';
    case 'code_inline':
      return <code>{content}</code>;
    case 'code_block':
    case 'fence':
      // Only the first word after the fence names the language: `js title` gives `js`. Indented
      // code has no such words and gives undefined.
      return <CodeBlock language={/^\S+/.exec(info)?.[0]}>{content}</CodeBlock>;
    case 'image': {
      const address = markdownUrlTransform(String(token.attrGet('src') ?? ''));
      // The alternative text is in the child tokens. A refused address arrives here as an empty
      // string.
      return <RemoteImage src={address} alt={textOf(children ?? [])} />;
    }
    case 'task':
      return <input type="checkbox" disabled checked={meta?.isDone === true} />;
    case 'footnote_ref':
      return (
        <sup>
          <a id={`${prefix}${placeOf(meta)}`} href={`#${prefix}note-${numberOf(meta)}`}>
            {numberOf(meta)}
          </a>
        </sup>
      );
    case 'footnote_anchor':
      return (
        <a href={`#${prefix}${placeOf(meta)}`} aria-label="Back to the text">
          {' ↩'}
        </a>
      );
    default:
      return createElement(tag);
  }
}

/**
 * Marks have no content of their own, so `a *b*` comes out as "a b".
 */
const textOf = (tokens: readonly Token[]) => tokens.map(({ content }) => content).join('');

/**
 * markdown-it counts footnotes from 0, readers from 1: id 0 is drawn as 1 and leads to `note-1`.
 */
const numberOf = (meta: Token['meta']) => Number(meta?.id) + 1;
/** One footnote may be pointed to from several places. */
const placeOf = (meta: Token['meta']) => `from-${numberOf(meta)}-${meta?.subId}`;
