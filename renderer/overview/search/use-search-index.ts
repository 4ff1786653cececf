import { keepPreviousData, useQuery } from '@tanstack/react-query';
import { useMemo } from 'react';
import { useSettled } from '../../app/timers';
import { type SearchResult, withLinks } from './results';
import { findMore, type Loaded, loadAllResults } from './sources';

const PAUSE_MS = 200;
const NOTHING: Loaded = { results: [], missing: [] };

/** All that can be found: what was loaded when the search opened, and what is found for the text itself. */
export function useSearchIndex(query: string) {
  const { data: loaded = NOTHING, isLoading } = useQuery({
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
  const index = useMemo(() => merged(more.results, loaded.results), [more, loaded]);
  return {
    index,
    missing: [...new Set([...loaded.missing, ...more.missing])],
    isLoading,
    isFinding: isFinding || words !== query.trim(),
  };
}

function merged(found: readonly SearchResult[], loaded: readonly SearchResult[]): SearchResult[] {
  const keyOf = ({ category, id }: SearchResult) => `${category} ${id}`;
  const known = new Set(found.map(keyOf));
  return withLinks([...found, ...loaded.filter((result) => !known.has(keyOf(result)))]);
}
