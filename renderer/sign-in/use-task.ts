import { useState } from 'react';
import { errorText } from '../app/friendly-errors';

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
      const problem = await request();
      if (problem) showError(errorText(problem));
    } catch (error) {
      showError(errorText(error));
    } finally {
      setBusy(false);
    }
  };
  return { isBusy, run };
}
