import { Component, type ReactNode } from 'react';
import styles from './markdown.module.css';

/** Shapes that nobody means as Markdown, and that would hold up the window for long. */
const TANGLES = [
  // Quotes and lists within each other.
  /^(?:[ \t]*(?:>|(?:[-+*]|\d{1,9}[.)])[ \t])){50}/m,
  /([*_~])\1{1000}/,
  // A table's columns: every row gets as many cells.
  /^(?:[ \t]*\|)?(?:[ \t]*:?-+:?[ \t]*\|){100}/m,
];

export function isTangled(text: string): boolean {
  return TANGLES.some((shape) => shape.test(text));
}

/** A text as it was written. */
export function PlainText({ children }: { children: string }) {
  return <p className={styles.plain}>{children}</p>;
}

interface Props {
  text: string;
  children: ReactNode;
}

/** One text that can't be drawn must not take the window with it: it is then shown as written. */
export class PlainOnFailure extends Component<Props, { hasFailed: boolean }> {
  override state = { hasFailed: false };

  static getDerivedStateFromError() {
    return { hasFailed: true };
  }

  override render() {
    const { text, children } = this.props;
    return this.state.hasFailed ? <PlainText>{text}</PlainText> : children;
  }
}
