/**
 * Waits for `work`, but no longer than the limit; then it answers `undefined`, or fails with the words
 * given for that, while the work goes on.
 */
export async function within<T>(work: Promise<T>, limitMs: number): Promise<T | undefined>;
export async function within<T>(work: Promise<T>, limitMs: number, tooLate: string): Promise<T>;
export async function within<T>(work: Promise<T>, limitMs: number, tooLate?: string) {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const limit = new Promise<undefined>((resolve, reject) => {
    timer = setTimeout(() => (tooLate ? reject(new Error(tooLate)) : resolve(undefined)), limitMs);
  });
  try {
    return await Promise.race([work, limit]);
  } finally {
    clearTimeout(timer);
  }
}
