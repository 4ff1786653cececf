import { useState } from 'react';
import { useChat, useIsWorking } from '../../core';

export const TAKES_OVER =
  "I'll take over the browser and do this manually. I'll let you know when I'm done.";
export const GIVES_BACK = "I've completed the action manually. Please continue.";

/** Brings the agent's browser to the user, and has the agent wait. */
export function useTakeOver() {
  const { send, stop } = useChat();
  const isWorking = useIsWorking();
  const [state, setState] = useState<'idle' | 'opening' | 'failed'>('idle');
  const takeOver = async () => {
    setState('opening');
    try {
      await window.api.showBrowser();
      setState('idle');
    } catch (error) {
      console.error('[Chat] The browser could not be shown:', error);
      setState('failed');
      return;
    }
    // Only now: without a browser there is nothing to take over.
    if (isWorking) await stop();
    void send(TAKES_OVER);
  };
  return { state, takeOver };
}
