/*
 * Offers three ways on when the browser holds the agent up: take over, report the work as done, or
 * have it try again. Each sends a prompt into the chat in the user's name. Taking over first has
 * the browser shown, and the state kept here drives that button's busy label and the error banner.
 */
import { Check, Eye, RefreshCw } from 'lucide-react';
import { useState } from 'react';
import { Banner, Button } from '../../../ui';
import { useChat } from '../../core';
import styles from './message-block.module.css';

const TAKES_OVER =
  "I'll take over the browser and do this manually. I'll let you know when I'm done.";

/** What the user can do when the agent got stuck in its browser. */
export function BrowserHelp() {
  const { send } = useChat();
  const [state, setState] = useState<'idle' | 'opening' | 'failed'>('idle');
  const takeOver = async () => {
    // This also takes away the banner of an earlier failure while the new attempt runs.
    setState('opening');
    try {
      await window.api.showBrowser();
      // Set before the prompt goes out, so the button is busy while the browser is being shown,
      // not while the agent answers.
      setState('idle');
    } catch (error) {
      console.error('[Chat] The browser could not be shown:', error);
      setState('failed');
      // Skips the prompt below. Done and Retry stay usable, as neither depends on this state.
      return;
    }
    // Only now: without a browser there is nothing to take over.
    void send(TAKES_OVER);
  };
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
        <Button
          size="sm"
          className={styles.done}
          onClick={() => void send("I've completed the action manually. Please continue.")}
        >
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
