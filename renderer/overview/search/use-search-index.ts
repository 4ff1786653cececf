import {
  keepPreviousData,
  type UseQueryResult,
  useQueries,
  useQueryClient,
} from '@tanstack/react-query';
import { useMemo } from 'react';
import { useSettled } from '../../app/timers';
import { type SearchCategory, type SearchResult, tokenize, withLinks } from './results';
import { type Found, SOURCES } from './sources';

const PAUSE_MS = 200;

/**
 * All that can be found: what the sources have, which is kept while the search is closed, and what they
 * find for the text itself. Each shows as soon as it answers; one that fails takes nothing from others.
 */
export function useSearchIndex(query: string) {
  const client = useQueryClient();
  const loaded = useQueries({
    queries: SOURCES.map(({ category, load }) => {
      const queryKey = ['search', category];
      return {
        queryKey,
        queryFn: () =>
          load(client.getQueryData<Found>(queryKey), (part) => client.setQueryData(queryKey, part)),
        gcTime: Number.POSITIVE_INFINITY,
      };
    }),
    combine: together,
  });
  const words = useSettled(query.trim(), PAUSE_MS);
  const found = useQueries({
    queries: SOURCES.map(({ category, find }) => ({
      queryKey: ['search', category, words],
      queryFn: async () => matching(await find!(words), words),
      enabled: find !== undefined && words.length > 1,
      placeholderData: keepPreviousData<Found>,
      gcTime: 0,
    })),
    combine: together,
  });
  const index = useMemo(() => merged(found.results, loaded.results), [found, loaded]);
  return {
    index,
    totals: words === query.trim() && !found.isFetching ? found.totals : {},
    missing: [...new Set([...loaded.missing, ...found.missing])],
    isLoading: loaded.isLoading,
    isFinding: found.isFetching || words !== query.trim(),
  };
}

/** What the sources have answered so far, in their order. */
function together(answers: UseQueryResult<Found>[]) {
  const categories = (holds: (answer: UseQueryResult<Found>) => boolean) =>
    SOURCES.filter((_, index) => holds(answers[index]!)).map(({ category }) => category);
  const totals: Partial<Record<SearchCategory, number>> = {};
  SOURCES.forEach(({ category }, index) => {
    totals[category] = answers[index]?.data?.total;
  });
  return {
    results: answers.flatMap(({ data }) => data?.results ?? []),
    totals,
    missing: categories(({ isError }) => isError),
    isLoading: answers.some(({ isLoading }) => isLoading),
    isFetching: answers.some(({ isFetching }) => isFetching),
  };
}

/** It counts as a match even where nobody sees why, such as by an older e-mail address. */
function matching({ results, total }: Found, text: string): Found {
  const words = tokenize(text).map((word) => ` ${word}`);
  return { results: results.map((one) => ({ ...one, words: one.words + words.join('') })), total };
}

function merged(found: readonly SearchResult[], loaded: readonly SearchResult[]): SearchResult[] {
  const keyOf = ({ category, id }: SearchResult) => `${category} ${id}`;
  const known = new Set(found.map(keyOf));
  return withLinks([...found, ...loaded.filter((result) => !known.has(keyOf(result)))]);
}
