import { keepPreviousData, useQuery } from '@tanstack/react-query';
import { useMemo } from 'react';
import { useSettled } from '../../app/timers';
import { type SearchResult, withLinks } from './results';
import { findMore, loadAllResults } from './sources';

const PAUSE_MS = 200;
const NOTHING: readonly SearchResult[] = [];

/** All that can be found: what was loaded when the search opened, and what is found for the text itself. */
export function useSearchIndex(query: string) {
  const { data, isFetching } = useQuery({
    queryKey: ['search'],
    queryFn: loadAllResults,
    gcTime: 0,
  });
  const words = useSettled(query.trim(), PAUSE_MS);
  const { data: more = NOTHING, isFetching: isFinding } = useQuery({
    queryKey: ['search', words],
    queryFn: () => findMore(words),
    enabled: words.length > 1,
    placeholderData: keepPreviousData,
    gcTime: 0,
  });
  const index = useMemo(() => merged(more, data?.results ?? []), [more, data]);
  return {
    index,
    missing: data?.missing ?? [],
    isLoading: isFetching && !data,
    isFinding: isFinding || words !== query.trim(),
  };
}

function merged(found: readonly SearchResult[], loaded: readonly SearchResult[]): SearchResult[] {
  const keyOf = ({ category, id }: SearchResult) => `${category} ${id}`;
  const known = new Set(found.map(keyOf));
  return withLinks([...found, ...loaded.filter((result) => !known.has(keyOf(result)))]);
}
