import { ArrowDown } from 'lucide-react';
import { type ReactNode, useEffect, useLayoutEffect, useRef, useState } from 'react';
import { useIsThinking, useLatestReplyId, useMessage, useMessageIds } from '../../core';
import { Announcer } from './announcer';
import { useFollowEnd } from './follow-end';
import { MessageBlock } from './message-block';
import { ThinkingBlock } from './thinking-block';
import styles from './transcript.module.css';

/** More than a window holds. The messages before these follow once the first are on screen. */
const FIRST_MESSAGES = 8;
const STAGGER_MS = 20;

/** The open conversation; `children` stand before its first message. */
export function Transcript({ children }: { children?: ReactNode }) {
  const area = useRef<HTMLDivElement>(null);
  const content = useRef<HTMLDivElement>(null);
  const ids = useMessageIds();
  const latestReplyId = useLatestReplyId();
  const isThinking = useIsThinking();
  const { isAway, toEnd } = useFollowEnd(area, content);
  const missing = useBackfill(ids.length);
  const delayOf = useEntrances(ids);

  return (
    <div className={styles.frame}>
      <div ref={area} className={styles.area}>
        <div ref={content} className={styles.column}>
          {children}
          {ids.slice(missing).map((id) => (
            <MessageBlock key={id} id={id} isLatest={id === latestReplyId} delay={delayOf(id)} />
          ))}
          {isThinking && <ThinkingBlock />}
        </div>
      </div>
      <button
        type="button"
        className={styles.jump}
        aria-label="Jump to latest"
        title="Jump to latest"
        data-shown={isAway}
        tabIndex={isAway ? 0 : -1}
        onClick={toEnd}
      >
        <ArrowDown size={16} aria-hidden />
      </button>
      <OwnMessages lastId={ids.at(-1)} onSent={toEnd} />
      <Announcer />
    </div>
  );
}

/** How many of the oldest messages aren't drawn yet: fewer each time the page has a moment. */
function useBackfill(count: number): number {
  const [missing, setMissing] = useState(Math.max(0, count - FIRST_MESSAGES));
  useEffect(() => {
    if (missing === 0) return;
    const idle = requestIdleCallback(() => setMissing(missing - 1), { timeout: 200 });
    return () => cancelIdleCallback(idle);
  }, [missing]);
  return missing;
}

/** Messages on the first screen enter one after the other, later ones as they come. */
function useEntrances(ids: readonly string[]): (id: string) => number | undefined {
  const [opened] = useState(() => {
    const first = Math.max(0, ids.length - FIRST_MESSAGES);
    return new Map(ids.map((id, i) => [id, i < first ? undefined : (i - first) * STAGGER_MS]));
  });
  return (id) => (opened.has(id) ? opened.get(id) : 0);
}

/** Who sends a message wants to see it, wherever they were reading. */
function OwnMessages({ lastId = '', onSent }: { lastId?: string; onSent: () => void }) {
  const isOwn = useMessage(lastId)?.type === 'user';
  const seen = useRef(lastId);
  useLayoutEffect(() => {
    if (isOwn && seen.current !== lastId) onSent();
    seen.current = lastId;
  }, [isOwn, lastId, onSent]);
  return null;
}
