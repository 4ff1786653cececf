import { useEffect, useRef } from 'react';
import { useUI } from '../../app/ui-state';

/**
 * What to do once a dataset is made: it opens, unless the user has gone elsewhere meanwhile. There
 * a line tells of it, or of why it was not made.
 */
export function useArrival() {
  const ui = useUI();
  const isHere = useRef(true);
  useEffect(() => {
    isHere.current = true;
    return () => {
      isHere.current = false;
    };
  }, []);
  const announce = (tableId: string, name: string) => {
    const open = () => ui.openDatasetFromAccounts(tableId);
    ui.tell({ text: `Your dataset “${name}” is there.`, action: { label: 'Open', run: open } });
  };
  return {
    announce,
    made(tableId: string, name: string) {
      if (isHere.current) ui.openDatasetFromAccounts(tableId);
      else announce(tableId, name);
    },
    failed(name: string, reason: string) {
      if (!isHere.current) ui.tell({ text: `“${name}” could not be made. ${reason}` });
    },
  };
}
