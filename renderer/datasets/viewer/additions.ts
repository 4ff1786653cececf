import { useQueryClient } from '@tanstack/react-query';
import { mayBeDone } from '../../../bridge/shared/failures';
import { useTellingMutation } from '../../app/late-answers';
import { enrichDatasetColumn, ensureDatasetColumn, findMoreResults } from '../../app/rest';
import type { Follower } from '../data/follower';
import { readNewColumn } from '../data/records';

/** What a dialog that adds to a dataset is given. */
export interface AdditionProps {
  datasetId: string;
  name: string;
  follower: Follower;
  onClose: () => void;
}

type Target = Omit<AdditionProps, 'onClose'>;

/** Asks for so many more rows that meet the same criteria. */
export function useFindMore({ datasetId, name, follower }: Target) {
  const reload = useReload(datasetId);
  return useTellingMutation({
    mutationFn: (count: number) => findMoreResults(datasetId, count),
    notDone: (count) => `The search for ${count} more rows of “${name}” did not start.`,
    onSuccess: () => {
      follower.follow(datasetId);
      reload();
    },
    onError: (error) => mayBeDone(error) && follower.follow(datasetId),
  });
}

/** Adds a column by its name, and has it looked up for every row. */
export function useAddColumn({ datasetId, name, follower }: Target) {
  const reload = useReload(datasetId);
  return useTellingMutation({
    mutationFn: async (wanted: string) => {
      const { column } = readNewColumn(await ensureDatasetColumn(datasetId, wanted));
      await enrichDatasetColumn(datasetId, column?.name ?? wanted);
      return column?.id;
    },
    notDone: (wanted) => `“${wanted}” is not being looked up for “${name}”.`,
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
