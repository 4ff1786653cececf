import {
  type RefObject,
  useCallback,
  useEffect,
  useEffectEvent,
  useLayoutEffect,
  useState,
} from 'react';
import { flushSync } from 'react-dom';

/** The messages that get their place together. */
const PORTION = 200;
/** For how long at a time the page may be kept busy with older messages. */
const SLICE_MS = 25;

type ElementRef = RefObject<HTMLElement | null>;

/**
 * Which messages have a place, and which of them are drawn: the newest, and older ones as one scrolls up
 * to them. Those that fill the window come first, the others whenever the page has a moment. Out of sight
 * they cost no layout: their height is guessed until they are scrolled to.
 */
export function useBackfill(count: number, isAway: boolean, area: ElementRef, content: ElementRef) {
  const [{ first, drawnFrom, isFilled }, setDrawn] = useState({
    first: Math.max(0, count - PORTION),
    drawnFrom: Math.max(0, count - 1),
    isFilled: false,
  });
  const showFrom = useCallback(
    (index: number) => setDrawn((drawn) => ({ ...drawn, first: Math.min(drawn.first, index) })),
    [],
  );
  const onCount = useEffectEvent(() => {
    // With what is said, the oldest go, unless somebody may be reading them.
    const isTooMany = !isAway && count - first > 2 * PORTION;
    if (!isTooMany && first < Math.max(1, count)) return;
    const newest = Math.max(0, count - PORTION);
    setDrawn({ first: newest, drawnFrom: Math.max(newest, drawnFrom), isFilled });
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: the change is the reason
  useLayoutEffect(() => onCount(), [count]);

  useLayoutEffect(() => {
    if (isFilled || drawnFrom === first) return;
    const { clientHeight } = area.current!;
    const hasRoom = clientHeight > 0 && content.current!.offsetHeight <= clientHeight;
    if (hasRoom) setDrawn({ first, drawnFrom: drawnFrom - 1, isFilled });
  }, [first, drawnFrom, isFilled, area, content]);

  useEffect(() => {
    if (isFilled && drawnFrom === first) return;
    const drawMore = () => {
      const { scrollHeight, scrollTop } = area.current!;
      const end = performance.now() + SLICE_MS;
      let next = drawnFrom;
      do {
        next = Math.max(first, next - 1);
        flushSync(() => setDrawn({ first, drawnFrom: next, isFilled: true }));
      } while (next > first && performance.now() < end);
      // What is being read stays where it is.
      area.current!.scrollTop = area.current!.scrollHeight - (scrollHeight - scrollTop);
    };
    const idle = requestIdleCallback(drawMore, { timeout: 200 });
    return () => cancelIdleCallback(idle);
  }, [first, drawnFrom, isFilled, area]);

  useEffect(() => {
    const element = area.current!;
    if (first === 0 || drawnFrom > first) return;
    const onScroll = () => {
      if (element.scrollTop < 2 * element.clientHeight) showFrom(Math.max(0, first - PORTION));
    };
    element.addEventListener('scroll', onScroll, { passive: true });
    return () => element.removeEventListener('scroll', onScroll);
  }, [first, drawnFrom, showFrom, area]);
  return { first, drawnFrom, isFilled, showFrom };
}
