/** More than are ever at work at once. */
const MAX_RUNS_REMEMBERED = 200;

/**
 * To be called before something is remembered about one more run. The gateway doesn't tell the end of
 * each, so the oldest is forgotten when there are too many.
 */
export function makeRoom(runs: Map<string, unknown> | Set<string>): void {
  const [oldest] = runs.keys();
  if (oldest !== undefined && runs.size >= MAX_RUNS_REMEMBERED) runs.delete(oldest);
}
