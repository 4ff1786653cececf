import { ArrowDown } from 'lucide-react';
import {
  type ReactNode,
  type RefObject,
  useEffect,
  useLayoutEffect,
  useRef,
  useState,
} from 'react';
import { flushSync } from 'react-dom';
import { useIsThinking, useLatestReplyId, useMessage, useMessageIds } from '../../core';
import { Announcer } from './announcer';
import { useFollowEnd } from './follow-end';
import { MessageBlock } from './message-block';
import { ThinkingBlock } from './thinking-block';
import styles from './transcript.module.css';

/** The messages that enter one after the other when a conversation opens. */
const STAGGERED = 6;
const STAGGER_MS = 20;

type ElementRef = RefObject<HTMLElement | null>;

/** The open conversation; `children` stand before its first message. */
export function Transcript({ children }: { children?: ReactNode }) {
  const area = useRef<HTMLDivElement>(null);
  const content = useRef<HTMLDivElement>(null);
  const ids = useMessageIds();
  const latestReplyId = useLatestReplyId();
  const isThinking = useIsThinking();
  const { isAway, toEnd } = useFollowEnd(area, content);
  const missing = useBackfill(ids.length, area, content);
  const delayOf = useEntrances(ids);

  return (
    <div className={styles.frame}>
      <div ref={area} className={styles.area}>
        <div ref={content} className={styles.column} data-complete={missing === 0 || undefined}>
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

/**
 * How many of the oldest messages aren't drawn yet. Those that fill the window come first, the
 * others whenever the page has a moment.
 */
function useBackfill(count: number, area: ElementRef, content: ElementRef): number {
  const [missing, setMissing] = useState(Math.max(0, count - 1));

  useLayoutEffect(() => {
    const isFilled = content.current!.offsetHeight > area.current!.clientHeight;
    if (missing > 0 && !isFilled) setMissing(missing - 1);
  }, [missing, area, content]);

  useEffect(() => {
    if (missing === 0) return;
    const addOne = () => {
      const { scrollHeight, scrollTop } = area.current!;
      flushSync(() => setMissing(missing - 1));
      // What is being read stays where it is.
      area.current!.scrollTop = area.current!.scrollHeight - (scrollHeight - scrollTop);
    };
    const idle = requestIdleCallback(addOne, { timeout: 200 });
    return () => cancelIdleCallback(idle);
  }, [missing, area]);
  return missing;
}

/** Messages on the first screen enter one after the other, later ones as they come. */
function useEntrances(ids: readonly string[]): (id: string) => number | undefined {
  const [opened] = useState(() => {
    const first = Math.max(0, ids.length - STAGGERED);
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
