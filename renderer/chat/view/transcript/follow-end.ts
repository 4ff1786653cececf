import { type RefObject, useCallback, useEffect, useRef, useState } from 'react';

const NEAR_PX = 150;

interface Spot {
  top: number;
  /** How much lies below what is seen. */
  below: number;
}

/**
 * Whether the view goes on following the end of the text. Reading back stops it at once, however
 * near the end; coming back down to the end takes it up again.
 */
export function keepsFollowing(was: boolean, before: Spot, now: Spot): boolean {
  if (now.below <= 1) return true;
  const moved = now.top - before.top;
  if (moved < 0) return false;
  // What is added above moves the text along without the reader's doing.
  const added = Math.max(0, moved + now.below - before.below);
  return was || (moved > added && now.below < NEAR_PX);
}

/** Keeps the end of growing content in view while the reader is there. */
export function useFollowEnd(
  area: RefObject<HTMLElement | null>,
  content: RefObject<HTMLElement | null>,
) {
  const isFollowing = useRef(true);
  const [isAway, setIsAway] = useState(false);

  const toEnd = useCallback(() => {
    isFollowing.current = true;
    setIsAway(false);
    if (area.current) area.current.scrollTop = area.current.scrollHeight;
  }, [area]);

  /** Shows another place, and stays there. */
  const toPlace = useCallback((place: Element) => {
    isFollowing.current = false;
    place.scrollIntoView({ block: 'center' });
  }, []);

  useEffect(() => {
    const element = area.current!;
    let before = spotOf(element);
    const onScroll = () => {
      if (!element.clientHeight) return;
      const now = spotOf(element);
      isFollowing.current = keepsFollowing(isFollowing.current, before, now);
      before = now;
      setIsAway(!isFollowing.current && now.below > NEAR_PX);
    };
    const onWheel = ({ deltaY }: WheelEvent) => {
      if (deltaY < 0 && element.scrollTop > 0) isFollowing.current = false;
    };
    // Called before the new size is painted, so nothing jumps.
    const sizes = new ResizeObserver(() => {
      if (!isFollowing.current || !element.clientHeight) return;
      element.scrollTop = element.scrollHeight;
      // The reader hasn't moved, even where messages above are gone.
      before = spotOf(element);
    });
    sizes.observe(element);
    sizes.observe(content.current!);
    element.addEventListener('scroll', onScroll, { passive: true });
    element.addEventListener('wheel', onWheel, { passive: true });
    return () => {
      element.removeEventListener('wheel', onWheel);
      sizes.disconnect();
      element.removeEventListener('scroll', onScroll);
    };
  }, [area, content]);

  return { isAway, toEnd, toPlace };
}

function spotOf({ scrollTop, scrollHeight, clientHeight }: HTMLElement): Spot {
  return { top: scrollTop, below: scrollHeight - scrollTop - clientHeight };
}
