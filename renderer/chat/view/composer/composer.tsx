import { Square } from 'lucide-react';
import { Button } from '../../../ui';
import { useActiveTaskId, useChat, useConnection, useDraft, useIsWorking } from '../../core';
import styles from './composer.module.css';
import { COMPOSER_INPUT_ID, useFocusWhen } from './focus-composer';
import { PromptBox } from './prompt-box';
import boxStyles from './prompt-box.module.css';

/** Where the user writes to the agent, and stops it. */
export function Composer({ isShown }: { isShown: boolean }) {
  const { composer, stop } = useChat();
  const text = useDraft();
  const isWorking = useIsWorking();
  const isConnected = useConnection().status === 'connected';
  const isReady = isConnected && !isWorking;
  useFocusWhen(isShown && isReady, COMPOSER_INPUT_ID, useActiveTaskId());

  return (
    <div className={styles.composer} data-demo-tour="chat-input">
      <PromptBox
        id={COMPOSER_INPUT_ID}
        label="Message"
        text={text}
        placeholder={placeholder(isWorking, isConnected)}
        disabled={!isReady}
        onChange={composer.setText}
        onSubmit={composer.submit}
        action={
          isWorking && (
            <button
              type="button"
              id="msg-stop"
              className={boxStyles.stop}
              aria-label="Stop agent (Esc)"
              onClick={() => void stop()}
            >
              <Square aria-hidden />
              Stop
            </button>
          )
        }
      />
      <Hint isWorking={isWorking} />
    </div>
  );
}

function placeholder(isWorking: boolean, isConnected: boolean): string {
  if (isWorking) return 'Agent is working — press Esc to stop';
  return isConnected ? 'Ask anything, or Cmd+K for commands...' : 'Connecting...';
}

/** The keys that matter now, or what keeps the user from writing. */
function Hint({ isWorking }: { isWorking: boolean }) {
  const { connection } = useChat();
  const { status } = useConnection();
  if (status === 'connecting' || status === 'retrying') {
    return <p className={styles.hint}>The connection was lost. Trying to get it back...</p>;
  }
  if (status !== 'connected') {
    return (
      <p className={styles.hint}>
        Not connected.{' '}
        <Button variant="link" size="sm" onClick={() => void connection.connect()}>
          Connect Now
        </Button>
      </p>
    );
  }
  return (
    <p className={styles.hint} aria-hidden>
      {isWorking ? (
        <>
          Press <kbd>Esc</kbd> to stop
        </>
      ) : (
        <>
          <kbd>↵</kbd> to send · <kbd>⇧↵</kbd> new line
        </>
      )}
    </p>
  );
}
