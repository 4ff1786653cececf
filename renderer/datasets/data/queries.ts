import { keepPreviousData, useInfiniteQuery, useQuery } from '@tanstack/react-query';
import { useMemo } from 'react';
import { FAILURES } from '../../../bridge/shared/failures';
import { within } from '../../../bridge/shared/within';
import { getDataset, getRow, listDatasets } from '../../app/rest';
import { useValue } from '../../app/use-value';
import type { Follower } from './follower';
import { readDataset, readDatasetPage, readReasoning } from './records';

const ROWS = 500;
const RELOAD_MS = 3_000;
const PAGE_SIZE = 20;
/** A connection that died without a word would end the reloads for good. */
const LIMIT_MS = 30_000;

/** One dataset with its first rows. It is loaded again and again while anything is added to it. */
export function useDataset(id: string, follower: Follower) {
  const pendingColumns = useValue(follower.followed, (all) => all.get(id));
  const query = useQuery({
    queryKey: ['dataset', id],
    queryFn: async () => {
      const dataset = readDataset(await inTime(getDataset(id, { limit: ROWS, offset: 0 })));
      follower.loaded(id, dataset);
      return dataset;
    },
    refetchInterval: ({ state }) =>
      pendingColumns || (state.data && isGenerating(state.data.table)) ? RELOAD_MS : false,
    refetchIntervalInBackground: true,
  });
  return { query, pendingColumns };
}

/** The user's datasets, newest first, as far as they were asked for. */
export function useDatasets(search: string) {
  const query = useInfiniteQuery({
    queryKey: ['datasets', search.trim()],
    queryFn: async ({ pageParam }) =>
      readDatasetPage(
        await inTime(listDatasets({ limit: PAGE_SIZE, offset: pageParam, q: search })),
      ),
    initialPageParam: 0,
    getNextPageParam: ({ total, datasets }, pages) => {
      const loaded = pages.reduce((count, page) => count + page.datasets.length, 0);
      return datasets.length > 0 && loaded < total ? loaded : undefined;
    },
    placeholderData: keepPreviousData,
    // The list tells each one's status.
    refetchInterval: ({ state }) =>
      state.data?.pages.some(({ datasets }) => datasets.some(isGenerating)) ? 2 * RELOAD_MS : false,
  });
  const { data } = query;
  const datasets = useMemo(() => {
    // One that was changed in the meantime has moved to another page, and may come twice.
    const all = new Map(data?.pages.flatMap((page) => page.datasets).map((one) => [one.id, one]));
    return [...all.values()];
  }, [data]);
  return { query, datasets };
}

/** Why a row is in its dataset. */
export function useReasoning(rowId: string) {
  return useQuery({
    queryKey: ['dataset-row', rowId],
    queryFn: async () => readReasoning(await inTime(getRow(rowId))),
  });
}

const isGenerating = ({ status }: { status: string }) => status === 'generating';

const inTime = <Answer>(answer: Promise<Answer>): Promise<Answer> =>
  within(answer, LIMIT_MS, FAILURES.noAnswer);
