/*
 * Replaces the tree below it with an error panel once a render in that tree throws. React derives
 * the state from the error first, and `componentDidCatch` then logs it with the component stack.
 */
import { Component, type ErrorInfo, type ReactNode } from 'react';
import styles from './error-boundary.module.css';

/** Shows what went wrong instead of an empty window when a screen can't be drawn. */
export class ErrorBoundary extends Component<{ children: ReactNode }, { error?: Error }> {
  override state: { error?: Error } = {};

  static getDerivedStateFromError(error: unknown) {
    // Anything can be thrown: `throw 'x'` becomes an Error with the message "x".
    return { error: error instanceof Error ? error : new Error(String(error)) };
  }

  override componentDidCatch(error: unknown, info: ErrorInfo) {
    console.error('[ErrorBoundary]', error, info.componentStack);
  }

  override render() {
    const { error } = this.state;
    if (!error) return this.props.children;
    return (
      <main className={styles.panel} role="alert">
        <h1>Something went wrong</h1>
        <pre>{error.message}</pre>
        <pre>{error.stack}</pre>
      </main>
    );
  }
}
