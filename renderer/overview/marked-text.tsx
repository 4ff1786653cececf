import { Fragment } from 'react';
import { literalPattern } from '../app/literal-pattern';
import styles from './marked-text.module.css';

interface Props {
  text: string;
  /** What is marked in it. Where two begin at one place, the earlier one counts. */
  marks: readonly string[];
  /** Only the first place. */
  once?: boolean;
}

/** A text in which it shows why it was found. */
export function MarkedText({ text, marks, once = false }: Props) {
  if (marks.length === 0) return text;
  // In brackets, so that the pieces found stand at the odd places.
  const [first = '', ...rest] = text.split(new RegExp(`(${literalPattern(marks).source})`, 'gi'));
  const pieces = once && rest.length > 2 ? [rest[0]!, rest.slice(1).join('')] : rest;
  return [first, ...pieces].map((piece, index) => (
    // biome-ignore lint/suspicious/noArrayIndexKey: pieces have nothing but their place
    <Fragment key={index}>
      {index % 2 ? <mark className={styles.mark}>{piece}</mark> : piece}
    </Fragment>
  ));
}
