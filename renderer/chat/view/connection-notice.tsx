/*
 * Shows the connection's error as an alert, with one button to dismiss it and one to connect
 * again. It keeps no state of its own and goes away when the error is cleared or the status
 * becomes "connected".
 */
import { X } from 'lucide-react';
import { IconButton } from '../../ui';
import { useChat, useConnection } from '../core';
import { ConnectButton } from './connect-button';
import styles from './connection-notice.module.css';

/** Over a conversation whose connection is gone for good: what happened, and the way back. */
export function ConnectionErrorTooltip() {
  const { connection } = useChat();
  const { status, error } = useConnection();
  if (!error || status === 'connected') return null;
  return (
    <aside className={styles.notice} role="alert">
      <header>
        <strong>Connection hiccup</strong>
        <IconButton label="Dismiss" onClick={() => connection.dismissError()}>
          <X aria-hidden />
        </IconButton>
      </header>
      <p>{withoutPrefix(error)}</p>
      <footer>
        <span>Try again in a moment or restart the app.</span>
        <ConnectButton>Try Again</ConnectButton>
      </footer>
    </aside>
  );
}

export function withoutPrefix(error: string): string {
  // The notice has its own heading, so "Connection failed: timed out" becomes "timed out". Only
  // the start of the text is matched, in either case of letters.
  return error.replace(/^connection (?:failed|error):?\s*/i, '');
}
