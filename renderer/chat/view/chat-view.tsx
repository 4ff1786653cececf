import { type ReactNode, useEffect } from 'react';
import {
  useActiveConversationId,
  useChat,
  useIsOpening,
  useIsWorking,
  useMessageIds,
} from '../core';
import styles from './chat-view.module.css';
import { Composer } from './composer/composer';
import { SuggestionPills } from './composer/suggestion-pills';
import { ConnectionErrorTooltip } from './connection-notice';
import { QrCard, useQrCode } from './qr-card';
import { Transcript } from './transcript/transcript';
import { Unanswered } from './working/unanswered';
import { WorkingStrip } from './working/working-strip';

interface Props {
  /** Hidden, it lives on behind what is shown instead. */
  isShown: boolean;
  /** Stands over the conversation. */
  header: ReactNode;
  /** What a conversation shows before it has begun. */
  whenEmpty: ReactNode;
  /** Shows that in place of any conversation. */
  isCovered?: boolean;
}

/** The open conversation: what was said, and where one writes. */
export function ChatView({ isShown, header, whenEmpty, isCovered = false }: Props) {
  const conversationId = useActiveConversationId();
  const isOpening = useIsOpening();
  const isWorking = useIsWorking();
  // A routine's run begins without a message.
  const hasBegun = (useMessageIds().length > 0 || isWorking) && !isCovered;
  const { watched } = useChat();
  useEffect(
    () => watched.set(isShown ? conversationId : undefined),
    [watched, isShown, conversationId],
  );
  const { qrCode, dismissQrCode } = useQrCode();
  const qrCard = qrCode && <QrCard code={qrCode} onDismiss={dismissQrCode} />;

  return (
    <main className={styles.area} data-item="chat" hidden={!isShown}>
      {header}
      {isShown && hasBegun && <ConnectionErrorTooltip />}
      {hasBegun ? (
        <Transcript key={conversationId}>{qrCard}</Transcript>
      ) : (
        <div className={styles.page}>{qrCard || (!isOpening && whenEmpty)}</div>
      )}
      {hasBegun && <SuggestionPills />}
      {hasBegun && <Unanswered />}
      {hasBegun && <WorkingStrip />}
      <Composer isShown={isShown} />
    </main>
  );
}
