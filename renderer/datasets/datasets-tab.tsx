import { lazy, Suspense } from 'react';
import { Loading } from '../ui';

/** Home loads at once with the window; the rest waits until it is asked for. */
const DatasetBrowser = lazy(async () => ({
  default: (await import('./dataset-browser')).DatasetBrowser,
}));

interface Props {
  /** Shows the account that a row is known to be. */
  onOpenEntity: (entityId: string) => void;
}

/** The user's datasets. It fills the place it is given. */
export function DatasetsTab(props: Props) {
  return (
    <Suspense fallback={<Loading label="Loading..." />}>
      <DatasetBrowser {...props} />
    </Suspense>
  );
}
