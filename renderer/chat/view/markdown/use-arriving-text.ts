import { useEffect, useState } from 'react';

/**
 * The part of a growing text to show now. Replies come in bursts; this lets them flow, a little
 * with each frame, and never more than a moment behind.
 */
export function useArrivingText(text: string): string {
  const [length, setLength] = useState(text.length);
  const isBehind = length < text.length;

  useEffect(() => {
    if (!isBehind) return;
    const frame = requestAnimationFrame(() =>
      setLength(prefersStillness() ? text.length : nextLength(text, length)),
    );
    return () => cancelAnimationFrame(frame);
  }, [text, length, isBehind]);

  return isBehind ? text.slice(0, length) : text;
}

function nextLength(text: string, length: number): number {
  const next = length + Math.max(2, Math.ceil((text.length - length) / 8));
  // Never between the two halves of an emoji.
  const isHalf = /[\uD800-\uDBFF]/.test(text.charAt(next - 1));
  return Math.min(text.length, isHalf ? next + 1 : next);
}

function prefersStillness(): boolean {
  return window.matchMedia('(prefers-reduced-motion: reduce)').matches;
}
