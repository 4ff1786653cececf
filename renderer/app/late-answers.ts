import { useEffect, useRef } from 'react';
import { briefErrorText } from './friendly-errors';
import { type Notice, useUI } from './ui-state';

const underWay = new Map<string, Promise<unknown>>();

/** Does something once: who asks for it again before it is done waits for the same answer. */
export function once<Answer>(what: string, work: () => Promise<Answer>): Promise<Answer> {
  const running = underWay.get(what) as Promise<Answer> | undefined;
  if (running) return running;
  const started = work().finally(() => underWay.delete(what));
  underWay.set(what, started);
  return started;
}

/** Whether the component is still on the page, for what happens later. */
export function useIsHere() {
  const isHere = useRef(true);
  useEffect(() => {
    isHere.current = true;
    return () => {
      isHere.current = false;
    };
  }, []);
  return isHere;
}

/** Tells of something only if the component is gone, which would have shown it. Answers whether it did. */
export function useTellWhenGone() {
  const { tell } = useUI();
  const isHere = useIsHere();
  return (notice: Notice) => {
    if (!isHere.current) tell(notice);
    return !isHere.current;
  };
}

/** Follows what a dialog has asked for to its end, and tells of that end if the dialog is closed by then. */
export function useFollowUp() {
  const tellWhenGone = useTellWhenGone();
  return (work: Promise<unknown>, name: string, what: 'archived' | 'deleted', onDone: () => void) =>
    void work.then(
      () => {
        tellWhenGone({ text: `“${name}” is ${what}.`, isPassing: true });
        onDone();
      },
      (error) => tellWhenGone({ text: `“${name}” could not be ${what}. ${briefErrorText(error)}` }),
    );
}
