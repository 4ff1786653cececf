/** Longer than what is answered takes. A request that was lost on its way would hold up later ones. */
const PATIENCE_MS = 60_000;

const underWay = new Map<string, Promise<unknown>>();

/** Does something once: who asks for it again before it is done waits for the same answer. */
export function once<Answer>(what: string, work: () => Promise<Answer>): Promise<Answer> {
  const running = underWay.get(what) as Promise<Answer> | undefined;
  if (running) return running;
  const forget = () => {
    clearTimeout(timer);
    if (underWay.get(what) === started) underWay.delete(what);
  };
  const timer = setTimeout(forget, PATIENCE_MS);
  const started = work().finally(forget);
  underWay.set(what, started);
  return started;
}
