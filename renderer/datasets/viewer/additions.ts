import { type UseMutationResult, useMutation, useQueryClient } from '@tanstack/react-query';
import { enrichDatasetColumn, ensureDatasetColumn, findMoreResults } from '../../app/rest';
import type { Follower } from '../data/follower';
import { readNewColumn } from '../data/records';

export type Request<Input> = UseMutationResult<unknown, Error, Input>;

/** Asks for so many more rows that meet the same criteria. */
export function useFindMore(datasetId: string, follower: Follower): Request<number> {
  const reload = useReload(datasetId);
  return useMutation({
    mutationFn: (count: number) => findMoreResults(datasetId, count),
    onSuccess: () => {
      follower.follow(datasetId);
      reload();
    },
  });
}

/** Adds a column by its name, and has it looked up for every row. */
export function useAddColumn(datasetId: string, follower: Follower): Request<string> {
  const reload = useReload(datasetId);
  return useMutation({
    mutationFn: async (name: string) => {
      const { column } = readNewColumn(await ensureDatasetColumn(datasetId, name));
      await enrichDatasetColumn(datasetId, column?.name ?? name);
      return column?.id;
    },
    onSuccess: (columnId) => {
      follower.follow(datasetId, columnId);
      reload();
    },
  });
}

function useReload(datasetId: string) {
  const client = useQueryClient();
  return () => void client.invalidateQueries({ queryKey: ['dataset', datasetId] });
}
