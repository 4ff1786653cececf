import { useTellWhenGone } from '../../app/late-answers';
import { useUI } from '../../app/ui-state';

/**
 * What to do once a dataset is made: it opens, unless the user has gone elsewhere meanwhile. There
 * a line tells of it.
 */
export function useArrival() {
  const ui = useUI();
  const tellWhenGone = useTellWhenGone();
  const newsOf = (tableId: string, name: string) => ({
    text: `Your dataset “${name}” is there.`,
    action: { label: 'Open', run: () => ui.openDatasetFromAccounts(tableId) },
  });
  return {
    announce: (tableId: string, name: string) => ui.tell(newsOf(tableId, name)),
    made(tableId: string, name: string) {
      const news = newsOf(tableId, name);
      if (tellWhenGone(news)) return;
      // Whoever has asked for it twice is told once.
      ui.closeNotice(news);
      ui.openDatasetFromAccounts(tableId);
    },
  };
}
