import { Square } from 'lucide-react';
import { useEffect, useRef } from 'react';
import { useChat, useConnection, useDraft, useIsWorking } from '../../core';
import styles from './composer.module.css';
import { COMPOSER_INPUT_ID, focusComposer, isTyping } from './focus-composer';
import { PromptBox } from './prompt-box';
import boxStyles from './prompt-box.module.css';

/** Where the user writes to the agent, and stops it. */
export function Composer({ isShown }: { isShown: boolean }) {
  const { composer, stop } = useChat();
  const text = useDraft();
  const isWorking = useIsWorking();
  const isConnected = useConnection().status === 'connected';
  const isReady = isConnected && !isWorking;
  useFocusWhen(isShown && isReady);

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
    </div>
  );
}

function placeholder(isWorking: boolean, isConnected: boolean): string {
  if (isWorking) return 'Agent is working — press Esc to stop';
  return isConnected ? 'Ask anything, or Cmd+K for commands...' : 'Connecting...';
}

/** Puts the cursor into the composer each time it becomes ready, unless the user types elsewhere. */
function useFocusWhen(isReady: boolean): void {
  const wasReady = useRef(false);
  useEffect(() => {
    if (isReady && !wasReady.current && !isTyping()) focusComposer();
    wasReady.current = isReady;
  }, [isReady]);
}
