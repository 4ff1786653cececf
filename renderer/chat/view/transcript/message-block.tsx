import { type CSSProperties, memo, useState } from 'react';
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
  const text = message ? readableText(message) : '';
  const [height] = useState(() => guessHeight(text));
  if (!message) return null;
  const more =
    message.type === 'agent' ? message.toolCalls : message.type === 'user' && message.attachments;
  if (!text && !(more && more.length > 0)) return null;

  return (
    <article
      className={styles.block}
      data-from={message.type === 'user' ? 'user' : 'agent'}
      data-enters={delay !== undefined || undefined}
      style={{ '--delay': `${delay ?? 0}ms`, '--height': `${height}px` } as CSSProperties}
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

/** What a message is taken for until it is seen, so that the scroll bar tells nearly the truth. */
function guessHeight(text: string): number {
  return Math.round(70 + text.length * 0.35 + text.split('\n').length * 16);
}
