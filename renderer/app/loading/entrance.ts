import { useEffect, useState } from 'react';

let onScreen = 0;
let began = 0;

/**
 * How many milliseconds of the entrance have passed already. One loading screen often takes over
 * from another (sign-in check, then first connection): the newcomer carries on where that one was.
 */
export function useEntrance(): number {
  const [passed] = useState(() => {
    const now = performance.now();
    if (onScreen === 0) began = now;
    return Math.round(now - began);
  });
  useEffect(() => {
    onScreen++;
    return () => {
      onScreen--;
    };
  }, []);
  return passed;
}

/** The page itself shows the bird before any script runs; it then stays instead of fading in. */
export function useBirdIsShown(): boolean {
  const [shown] = useState(() => document.getElementById('first-paint') !== null);
  return shown;
}
