// @vitest-environment happy-dom
import { QueryClientProvider } from '@tanstack/react-query';
import { act, useEffect } from 'react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { fakeBridge, mount } from '../../app/page-fixture';
import { createQueryClient } from '../../app/queries';
import { Follower } from './follower';
import { useDataset } from './queries';

beforeEach(() => {
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
});

const answer = (status: string, rowCount: number) => ({
  success: true as const,
  data: {
    table: { name: 'Leads', status },
    rows: Array.from({ length: rowCount }, (_, id) => ({ id: String(id), cells: {} })),
  },
});

/**
 * A count of -1 stands for no data, to tell it from a dataset without rows.
 */
const seen = { rows: -1, error: '' };

function Probe({ follower }: { follower: Follower }) {
  const { data, error } = useDataset('leads', follower).query;
  // Without a dependency list this runs after every render, so seen holds what was last shown.
  useEffect(() => {
    Object.assign(seen, { rows: data?.rows.length ?? -1, error: error?.message ?? '' });
  });
  return null;
}

test('a dataset is loaded again while it grows: never twice at once, and on after a failure', async () => {
  const follower = new Follower();
  const apiProxy = vi.fn();
  fakeBridge({ tindral: { apiProxy } });
  const pass = (ms: number) => act(() => vi.advanceTimersByTimeAsync(ms));

  apiProxy.mockResolvedValueOnce(answer('generating', 1));
  mount(
    <QueryClientProvider client={createQueryClient()}>
      <Probe follower={follower} />
    </QueryClientProvider>,
  );
  // No time passes; this just lets the promises of the first load settle.
  await pass(0);
  expect(seen).toEqual({ rows: 1, error: '' });

  // Slower than the rhythm, and still shown.
  apiProxy.mockImplementationOnce(
    () => new Promise((resolve) => setTimeout(() => resolve(answer('generating', 2)), 7_000)),
  );
  // The reload starts after 3,000 ms and takes 7,000, so it ends at 10,000. Intervals that elapse
  // meanwhile must not start a second request, hence two calls in all.
  await pass(10_500);
  expect(apiProxy).toHaveBeenCalledTimes(2);
  expect(seen.rows).toBe(2);

  apiProxy.mockResolvedValueOnce({ success: false, error: 'fetch failed' });
  await pass(3_000);
  // A failed reload leaves the earlier rows in place. They still say "generating", and that keeps
  // the reloads going.
  expect(seen).toEqual({ rows: 2, error: 'fetch failed' });

  apiProxy.mockResolvedValue(answer('completed', 3));
  await pass(3_000);
  expect(seen).toEqual({ rows: 3, error: '' });
  const { length } = apiProxy.mock.calls;
  // With the status "completed" and nothing followed, the interval is switched off, so a whole
  // minute adds no call.
  await pass(60_000);
  expect(apiProxy).toHaveBeenCalledTimes(length);

  // Without a column the follower holds an empty set, which is still truthy and turns the interval
  // on again: 6,000 / 3,000 makes two more loads.
  act(() => follower.follow('leads'));
  await pass(6_000);
  expect(apiProxy).toHaveBeenCalledTimes(length + 2);
});
