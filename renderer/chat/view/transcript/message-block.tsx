import { type CSSProperties, memo } from 'react';
import { readableText, useMessage } from '../../core';
import { AgentRow } from './agent-row';
import styles from './message-block.module.css';
import { UserBubble } from './user-bubble';

interface Props {
  id: string;
  /** The newest message that isn't the user's. */
  isLatest: boolean;
  /** Milliseconds before it enters; without one it is simply there. */
  delay?: number;
}

/** One message. Only its own changes draw it again. */
export const MessageBlock = memo(function MessageBlock({ id, isLatest, delay }: Props) {
  const message = useMessage(id);
  if (!message) return null;
  const text = readableText(message);
  const more =
    message.type === 'agent' ? message.toolCalls : message.type === 'user' && message.attachments;
  if (!text && !(more && more.length > 0)) return null;

  return (
    <article
      className={styles.block}
      data-from={message.type === 'user' ? 'user' : 'agent'}
      data-enters={delay !== undefined || undefined}
      style={{ '--delay': `${delay ?? 0}ms` } as CSSProperties}
      aria-label={message.type === 'user' ? 'You' : 'Tindral'}
    >
      {message.type === 'user' ? (
        <UserBubble message={message} text={text} />
      ) : (
        <AgentRow message={message} text={text} isLatest={isLatest} />
      )}
    </article>
  );
});
