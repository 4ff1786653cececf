import { isStopIntent } from '../../../../bridge/shared/stop-intent';
import { Button } from '../../../ui';
import { useChat, useIsWorking, useMessage, useMessageIds } from '../../core';
import styles from './working-strip.module.css';

/** Lets the user ask again where the application or the agent ended before the first word of a reply. */
export function Unanswered() {
  const { send } = useChat();
  const isWorking = useIsWorking();
  const last = useMessage(useMessageIds().at(-1) ?? '');
  if (isWorking || last?.type !== 'user' || isStopIntent(last.content)) return null;
  // The agent may never have got it, nor its files, which only the user can pick again.
  if (last.attachments?.length)
    return (
      <div className={styles.working}>This wasn't answered. Send it again with its files.</div>
    );
  return (
    <div className={styles.working}>
      This wasn't answered.
      <Button size="sm" variant="link" onClick={() => void send(last.content)}>
        Try again
      </Button>
    </div>
  );
}
