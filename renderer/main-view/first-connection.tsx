import { useState } from 'react';
import { LoadingScreen } from '../app/loading';
import { ConnectButton, useHoldUp } from '../chat';
import { Button } from '../ui';

/** Fills the wait for the agent's first connection. When that takes long, it says why. */
export function FirstConnection({ signOut }: { signOut: () => Promise<void> }) {
  const holdUp = useHoldUp();
  const [state, setState] = useState<'idle' | 'leaving' | 'failed'>('idle');
  const leave = async () => {
    setState('leaving');
    try {
      await signOut();
    } catch (error) {
      console.error('Logout failed:', error);
      setState('failed');
    }
  };
  return (
    <LoadingScreen
      notice={state === 'failed' ? 'Signing out failed. Please try again.' : holdUp}
      actions={
        <>
          <ConnectButton>Try again</ConnectButton>
          <Button size="sm" busy={state === 'leaving' && 'Signing out...'} onClick={leave}>
            Sign out
          </Button>
        </>
      }
    />
  );
}
