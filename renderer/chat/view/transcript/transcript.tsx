import { ArrowDown } from 'lucide-react';
import {
  type ReactNode,
  type RefObject,
  useEffect,
  useLayoutEffect,
  useRef,
  useState,
} from 'react';
import { useValue } from '../../../app/use-value';
import { useChat, useIsThinking, useLatestReplyId, useMessage, useMessageIds } from '../../core';
import { focusComposer } from '../composer/focus-composer';
import { Announcer } from './announcer';
import { useFollowEnd } from './follow-end';
import { MessageBlock } from './message-block';
import { ThinkingBlock } from './thinking-block';
import styles from './transcript.module.css';
import { useBackfill } from './use-backfill';
import { usePageKeys } from './use-page-keys';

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
  const { isAway, toEnd, toPlace } = useFollowEnd(area, content);
  const { first, drawnFrom, isFilled, showFrom } = useBackfill(ids.length, isAway, area, content);
  const soughtId = useSought(ids, drawnFrom, showFrom, content, toPlace);
  const delayOf = useEntrances(ids);
  usePageKeys(area);

  return (
    <div className={styles.frame}>
      <section
        ref={area}
        className={styles.area}
        aria-label="Messages"
        // biome-ignore lint/a11y/noNoninteractiveTabindex: what scrolls must be within the keys' reach
        tabIndex={0}
      >
        <div ref={content} className={styles.column} data-filled={isFilled || undefined}>
          {children}
          {ids.slice(first).map((id, index) => (
            // Each has its place from the start: to put one before the others would restyle them all.
            <div key={id} data-sought={id === soughtId || undefined}>
              {first + index >= drawnFrom && (
                <MessageBlock id={id} isLatest={id === latestReplyId} delay={delayOf(id)} />
              )}
            </div>
          ))}
          {isThinking && <ThinkingBlock />}
        </div>
      </section>
      <button
        type="button"
        className={styles.jump}
        aria-label="Jump to latest"
        title="Jump to latest"
        data-shown={isAway}
        tabIndex={isAway ? 0 : -1}
        onClick={() => {
          toEnd();
          focusComposer();
        }}
      >
        <ArrowDown size={16} aria-hidden />
      </button>
      <OwnMessages lastId={ids.at(-1)} onSent={toEnd} />
      <Announcer />
    </div>
  );
}

/** Takes the reader to the message that was looked for, once that is drawn. */
function useSought(
  ids: readonly string[],
  drawnFrom: number,
  showFrom: (index: number) => void,
  content: ElementRef,
  toPlace: (place: Element) => void,
): string | undefined {
  const { sought } = useChat();
  const wanted = useValue(sought);
  const [found, setFound] = useState<{ id?: string }>({});
  useEffect(() => {
    if (!wanted) return;
    // Only the latest messages are kept: an older one is nearest to the first of them.
    const index = Math.max(0, ids.indexOf(wanted.messageId ?? ''));
    // With some before it, it can stand in the middle.
    const from = Math.max(0, index - 5);
    if (from < drawnFrom) return showFrom(from);
    setFound({ id: ids[index] });
    sought.set(undefined);
  }, [sought, wanted, ids, drawnFrom, showFrom]);
  useEffect(() => {
    if (!found.id) return;
    // Whoever has just drawn it puts the view back first.
    const frame = requestAnimationFrame(() =>
      toPlace(content.current!.querySelector('[data-sought]')!),
    );
    return () => cancelAnimationFrame(frame);
  }, [found, content, toPlace]);
  return found.id;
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
