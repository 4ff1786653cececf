import { Check, Eye, RefreshCw } from 'lucide-react';
import { Button } from '../../../ui';
import { useChat } from '../../core';
import styles from './message-block.module.css';

/** What the user can do when the agent got stuck in its browser. */
export function BrowserHelp() {
  const { send } = useChat();
  const takeOver = () => {
    window.api
      .showBrowser()
      .catch((error) => console.error('[Chat] The browser could not be shown:', error));
    void send("I'll take over the browser and do this manually. I'll let you know when I'm done.");
  };
  return (
    <div className={styles.browserHelp}>
      <Button size="sm" variant="primary" onClick={takeOver}>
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
  );
}
