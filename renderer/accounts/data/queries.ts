import {
  type InvalidateOptions,
  useInfiniteQuery,
  useQuery,
  useQueryClient,
} from '@tanstack/react-query';
import {
  getEntities,
  getEntity,
  getEntityCounts,
  getEntityTimeline,
  searchEntities,
} from '../../app/rest';
import { readAccount, readAccountPage, readCounts, readTimeline } from './records';

export const PAGE_SIZE = 30;
const TIMELINE_PAGE_SIZE = 20;

export type TypeFilter = 'person' | 'company' | 'custom' | 'all';

export interface ListRequest {
  filter: TypeFilter;
  /** Blank for no search. What a search finds comes in one page. */
  search: string;
  page: number;
  /** The page that was there before. */
  lastPage?: number;
}

export function useAccounts({ filter, search, page }: ListRequest) {
  const type = filter === 'all' ? undefined : filter;
  const words = search.trim();
  return useQuery({
    queryKey: ['accounts', 'list', filter, words, words ? 1 : page],
    queryFn: async () => {
      const answer = words
        ? searchEntities(words, type)
        : getEntities({ type, page, limit: PAGE_SIZE });
      const { entities, total_count } = readAccountPage(await answer);
      return { page, accounts: entities, total: total_count ?? (words ? entities.length : 0) };
    },
    // While the next ones are on their way: but never people under "Companies".
    placeholderData: (before, query) => (query?.queryKey[2] === filter ? before : undefined),
  });
}

export function useAccountCounts() {
  return useQuery({
    queryKey: ['accounts', 'counts'],
    queryFn: async () => readCounts(await getEntityCounts()),
  });
}

export function useAccount(id: string) {
  return useQuery({
    queryKey: ['accounts', 'one', id],
    queryFn: async () => readAccount(await getEntity(id)),
  });
}

/** What happened with an account, newest first, as far as it was asked for. */
export function useTimeline(id: string, source: string) {
  return useInfiniteQuery({
    queryKey: ['accounts', 'timeline', id, source],
    queryFn: async ({ pageParam }) =>
      readTimeline(
        await getEntityTimeline(id, {
          source_type: source,
          cursor: pageParam,
          limit: TIMELINE_PAGE_SIZE,
        }),
      ),
    initialPageParam: '',
    getNextPageParam: ({ next_cursor }) => next_cursor || undefined,
    select: ({ pages }) => {
      // What came in meanwhile has moved others to the next page, where they come again.
      const all = new Map(pages.flatMap((page) => page.activities).map((one) => [one.id, one]));
      return [...all.values()];
    },
  });
}

/** To be called after any change: whatever is on show of the accounts is read anew. */
export function useRefreshAccounts() {
  const client = useQueryClient();
  return (options?: InvalidateOptions) =>
    client.invalidateQueries({ queryKey: ['accounts'] }, options);
}
