import type { Clock, Page } from './surroundings';

const CHECK_MS = 30_000;
const ASLEEP_MS = 60_000;

/**
 * Calls back when the network returns or the machine wakes, which shows in a clock that went on
 * while the page stood still.
 */
export function onWakeUp(page: Page, clock: Clock, callback: () => void): () => void {
  let lastCheck = clock.now();
  let cancel = () => {};

  function check() {
    const wasAsleep = clock.now() - lastCheck > ASLEEP_MS;
    lastCheck = clock.now();
    if (wasAsleep) callback();
  }
  function tick() {
    check();
    cancel = clock.after(CHECK_MS, tick);
  }
  tick();
  const ends = [page.on('visible', check), page.on('online', callback)];
  return () => {
    cancel();
    for (const end of ends) end();
  };
}
