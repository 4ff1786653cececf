/*
 * Lays out one message that isn't the user's: text, cards, action trace, running jobs, a note if
 * it was stopped, and the actions beneath. A status message takes the same path, but the parts
 * that hang on an agent's reply fall away. Running jobs are shown under the latest message alone,
 * whichever kind it is.
 */
import { tindralLogo } from '../../../app/brand';
import { needsBrowserHelp } from '../../../app/friendly-errors';
import type { AgentMessage, StatusMessage } from '../../core';
import { BrowserHelp } from '../browser/browser-help';
import { CopyButton } from '../copy-button';
import { Markdown } from '../markdown/markdown';
import { ActionTrace } from './action-trace';
import { InlineCards } from './inline-cards';
import styles from './message-block.module.css';
import { JobProgressList } from './operation-progress-indicator';
import { Rating } from './rating';
import { StoppedNote } from './stopped-note';
import { Time } from './time';

interface Props {
  message: AgentMessage | StatusMessage;
  /**
   * Prepared by MessageBlock, and empty when a reply has only tool calls to show; the text block
   * is then left out.
   */
  text: string;
  isLatest: boolean;
}

/** What the agent says, or a notice of the application's own. */
export function AgentRow({ message, text, isLatest }: Props) {
  // Narrows the union once, so that what reads from it below needs no check of the type.
  const reply = message.type === 'agent' ? message : undefined;
  // The browser help waits for this to end, because it is chosen by the text, which may still be
  // growing.
  const isWriting = reply?.status === 'progress';
  const isError =
    reply?.status === 'error' || (message.type === 'status' && message.statusType === 'error');

  return (
    <div className={styles.row}>
      <img className={styles.avatar} src={tindralLogo} alt="Tindral" data-latest={isLatest} />
      <div className={styles.said}>
        {text && (
          <div className={styles.text} data-tone={isError ? 'error' : undefined}>
            <Markdown text={text} isGrowing={isWriting} isStopped={reply?.interrupted} />
          </div>
        )}
        {reply?.cards?.length ? <InlineCards cards={reply.cards} /> : null}
        {reply?.toolCalls?.length ? (
          <ActionTrace
            toolCalls={reply.toolCalls}
            status={reply.status}
            isLatest={isLatest}
            isStopped={reply.interrupted}
          />
        ) : null}
        {isLatest && <JobProgressList />}
        {reply?.interrupted && <StoppedNote toolCalls={reply.toolCalls} />}
        <div className={styles.actions}>
          <Time at={message.timestamp} />
          <CopyButton text={text} label="Copy message" />
          <span className={styles.divider} />
          <Rating messageId={message.id} />
        </div>
        {!isWriting && needsBrowserHelp(text) && <BrowserHelp />}
      </div>
    </div>
  );
}
