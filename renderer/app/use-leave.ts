/*
 * Runs the given sign-out and keeps its progress as one state, from which both texts are derived,
 * so the busy text and the failure never show together.
 */
import { useState } from 'react';

/** Signs out, and tells how that goes. */
export function useLeave(signOut: () => Promise<void>) {
  const [state, setState] = useState<'idle' | 'leaving' | 'failed'>('idle');
  const leave = async () => {
    setState('leaving');
    try {
      // Success sets no state: 'leaving' stays, and the busy text with it.
      await signOut();
    } catch (error) {
      console.error('Logout failed:', error);
      setState('failed');
    }
  };
  return {
    leave: () => void leave(),
    busy: state === 'leaving' && 'Signing out...',
    failure: state === 'failed' ? 'Signing out failed. Please try again.' : undefined,
  };
}
