/*
 * Offers three ways on when the agent is stuck, all of which end in a message to it. Done and
 * Retry send theirs at once. Take over first has the browser shown and sends its message only if
 * that worked; otherwise the banner appears.
 */
import { Check, Eye, RefreshCw } from 'lucide-react';
import { Banner, Button } from '../../../ui';
import { useChat } from '../../core';
import styles from './browser-help.module.css';
import { GIVES_BACK, useTakeOver } from './use-take-over';

/** What the user can do when the agent got stuck in its browser. */
export function BrowserHelp() {
  const { send } = useChat();
  // `state` follows the attempt to show the browser: it drives the busy label while opening and
  // the banner after a failure.
  const { state, takeOver } = useTakeOver();
  return (
    <>
      <div className={styles.browserHelp}>
        <Button
          size="sm"
          variant="primary"
          busy={state === 'opening' && 'Opening...'}
          onClick={() => void takeOver()}
        >
          <Eye size={13} aria-hidden />
          Take over
        </Button>
        <Button size="sm" className={styles.done} onClick={() => void send(GIVES_BACK)}>
          <Check size={13} aria-hidden />
          Done
        </Button>
        <Button
          size="sm"
          className={styles.retry}
          onClick={() => void send('Please try again with the browser.')}
        >
          <RefreshCw size={13} aria-hidden />
          Retry
        </Button>
      </div>
      {state === 'failed' && (
        <Banner tone="error" className={styles.browserFailed}>
          The browser could not be shown. Choose Retry to have it opened again.
        </Banner>
      )}
    </>
  );
}
