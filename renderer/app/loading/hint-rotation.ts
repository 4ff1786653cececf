/**
 * Moves a loading hint through its motions by timers and hands each step to a callback, which does
 * the drawing.
 */
interface HintView {
  index: number;
  motion: 'entering' | 'visible' | 'exiting';
}

export const FIRST_HINT: HintView = { index: 0, motion: 'entering' };

/** Shows each of `count` hints for five seconds in turn. Returns the function that ends it. */
export function rotateHints(count: number, show: (view: HintView) => void): () => void {
  let index = 0;
  const pending = new Set<ReturnType<typeof setTimeout>>();
  const after = (milliseconds: number, step: () => void) => {
    const timer = setTimeout(() => {
      pending.delete(timer);
      step();
    }, milliseconds);
    pending.add(timer);
  };

  after(800, () => show({ index, motion: 'visible' }));
  // The first hint leaves at 5000 ms; the second enters at 5400 and is visible at 5450.
  const turns = setInterval(() => {
    show({ index, motion: 'exiting' });
    after(400, () => {
      index = (index + 1) % count;
      show({ index, motion: 'entering' });
      after(50, () => show({ index, motion: 'visible' }));
    });
  }, 5000);

  // The steps within a turn have timers of their own, which would call `show` after the end if
  // only the interval were cleared.
  return () => {
    clearInterval(turns);
    pending.forEach(clearTimeout);
  };
}
