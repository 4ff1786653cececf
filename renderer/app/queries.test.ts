/*
 * Runs the query client on fake timers to show which failed mutations make the queries on show
 * read again, and for how long.
 */
import { MutationObserver, QueryObserver } from '@tanstack/react-query';
import { expect, onTestFinished, test, vi } from 'vitest';
import { FAILURES } from '../../bridge/shared/failures';
import { createQueryClient } from './queries';

test('what may have been done is read again until that succeeds', async () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const client = createQueryClient();
  const read = vi.fn(async () => 'done');
  // The first read gives "before", the second fails, and later ones fall back to "done".
  read.mockResolvedValueOnce('before').mockRejectedValueOnce(new Error('fetch failed'));
  const shown = new QueryObserver(client, { queryKey: ['campaigns'], queryFn: read });
  onTestFinished(shown.subscribe(() => {}));
  const fail = async (message: string) => {
    const mutationFn = () => Promise.reject(new Error(message));
    await expect(new MutationObserver(client, { mutationFn }).mutate()).rejects.toThrow();
    // One second covers the first attempt, which has no pause, but not the second, which waits
    // two.
    await vi.advanceTimersByTimeAsync(1_000);
  };
  await fail('Refused');
  expect(read).toHaveBeenCalledTimes(1);
  await fail(FAILURES.answerLost);
  expect(shown.getCurrentResult()).toMatchObject({ data: 'before', status: 'error' });
  await vi.advanceTimersByTimeAsync(300_000);
  expect(shown.getCurrentResult().data).toBe('done');
  // Pauses were left over in the five minutes, yet the success ended the reading.
  expect(read).toHaveBeenCalledTimes(3);
});
