import { type ReactNode, useState } from 'react';
import { getFriendlyErrorMessage } from '../app/friendly-errors';
import { LoadError } from './load-error';
import { Loading } from './loading';
import styles from './query-view.module.css';
import { RetryBanner } from './retry-banner';

/** What is needed of the answer of `useQuery` or `useInfiniteQuery`. */
interface Query<Data> {
  data: Data | undefined;
  error: unknown;
  isFetching: boolean;
  refetch: () => unknown;
}

interface Props<Data> {
  query: Query<Data>;
  isEmpty?: (data: Data) => boolean;
  /** Shown in place of the data when there is none. */
  empty?: ReactNode;
  /** What to say when the first load fails, ahead of the reason. */
  failure?: string;
  children: (data: Data) => ReactNode;
}

/**
 * Shows what a query yields: the first load, a first load that failed, and the data. When loading it
 * anew failed, the data stays and a line above it says so.
 */
export function QueryView<Data>({ query, isEmpty, empty, failure, children }: Props<Data>) {
  const { data, error, refetch } = query;
  const [isRetried, setIsRetried] = useState(false);
  if (data === undefined) {
    if (!error) return <Loading />;
    const retry = () => {
      setIsRetried(true);
      void refetch();
    };
    return <LoadError title={failure} error={error} isRetried={isRetried} onRetry={retry} />;
  }
  return (
    <>
      {error != null && (
        <RetryBanner tone="warning" query={query} className={styles.stale}>
          {getFriendlyErrorMessage(error).message} This is how it was before.
        </RetryBanner>
      )}
      {isEmpty?.(data) ? empty : children(data)}
    </>
  );
}
