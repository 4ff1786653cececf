import { useState } from 'react';
import { messageOf } from '../../bridge/shared/message-of';

/**
 * Runs a form's request: clears the last error, says that it is busy, and shows what went wrong.
 * The request answers the text to show, or nothing when all went well.
 */
export function useTask(showError: (text: string) => void) {
  const [isBusy, setBusy] = useState(false);
  const run = async (request: () => Promise<string | undefined>) => {
    showError('');
    setBusy(true);
    try {
      showError((await request()) ?? '');
    } catch (error) {
      showError(messageOf(error));
    } finally {
      setBusy(false);
    }
  };
  return { isBusy, run };
}
