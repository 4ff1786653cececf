import { useEffect, useState } from 'react';
import { type ConversationSearchResult, useChat } from '../../chat';

const SHORTEST_QUERY = 2;

/** Messages that hold the text, the latest first. The first `count` are told as soon as they are found. */
export function useConversationSearch(
  query: string,
  count: number,
): readonly ConversationSearchResult[] {
  const { search } = useChat();
  const [results, setResults] = useState<readonly ConversationSearchResult[]>([]);
  useEffect(() => {
    const overtaken = new AbortController();
    const look = async () => {
      const found: ConversationSearchResult[] = [];
      if (query.length >= SHORTEST_QUERY) {
        for await (const result of search(query, overtaken.signal)) {
          found.push(result);
          if (found.length === count) break;
        }
      }
      if (!overtaken.signal.aborted) setResults(found);
    };
    void look();
    return () => overtaken.abort();
  }, [search, query, count]);
  return results;
}
