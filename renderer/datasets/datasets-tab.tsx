import { onDemand } from '../app/on-demand';
import { Loading } from '../ui';

interface Props {
  /** Shows the account that a row is known to be. */
  onOpenEntity: (entityId: string) => void;
}

/**
 * The user's datasets. It fills the place it is given. Home loads at once with the window; this waits
 * until it is asked for.
 */
export const DatasetsTab = onDemand<Props>(
  async () => (await import('./dataset-browser')).DatasetBrowser,
  <Loading label="Loading..." />,
);
