import { flushSync } from 'react-dom';

// What the pages that measure themselves have in common.

export const nextFrame = () => new Promise(requestAnimationFrame);
export const nextTask = () => new Promise((resolve) => setTimeout(resolve));

/** Once the next frame is on the screen. */
export async function drawn(): Promise<void> {
  await nextFrame();
  await nextTask();
}

/** What some work costs, up to where everything has its place. */
export function timeOf(work: () => void): number {
  const start = performance.now();
  flushSync(work);
  document.body.getBoundingClientRect();
  return performance.now() - start;
}

/** Collects the elements of a kind in which anything changes; `end` answers them. */
export function watchChanges(kind: string): { end(): Set<Element> } {
  const touched = new Set<Element>();
  const observer = new MutationObserver((changes) => {
    for (const { target } of changes) {
      const element = target instanceof Element ? target : target.parentElement;
      const found = element?.closest(kind);
      if (found) touched.add(found);
    }
  });
  observer.observe(document.body, {
    subtree: true,
    childList: true,
    characterData: true,
    attributes: true,
  });
  return {
    end() {
      observer.disconnect();
      return touched;
    },
  };
}
