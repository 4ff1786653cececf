import type { Clock } from '../../../bridge/shared/clock';

interface Rhythm {
  first: number;
  every: number;
}

/**
 * Does some work again and again until the returned function is called. A turn that comes while the
 * last one is still at work is left out.
 */
export function repeat(clock: Clock, { first, every }: Rhythm, work: () => Promise<void>) {
  let isBusy = false;
  const takeTurn = async () => {
    cancel = clock.after(every, takeTurn);
    if (isBusy) return;
    isBusy = true;
    try {
      await work();
    } catch (error) {
      console.error('Looking for meetings failed:', error);
    } finally {
      isBusy = false;
    }
  };
  let cancel = clock.after(first, takeTurn);
  return () => cancel();
}
