/*
 * Shows who is signed in and lets them sign out from a dialog. Whether it is open lives in the
 * shared UI state, while the progress of signing out is kept here.
 */
import { LogOut } from 'lucide-react';
import { useState } from 'react';
import type { AuthUser } from '../../../bridge/sign-in';
import { useUI, useUIState } from '../../app/ui-state';
import { Banner, Button, Dialog } from '../../ui';
import { useChat } from '../core';

/** Who is signed in, and the way out. */
export function SettingsPanel({ user, onLogout }: { user: AuthUser; onLogout: () => void }) {
  const ui = useUI();
  const { isSettingsOpen } = useUIState();
  const chat = useChat();
  const [state, setState] = useState<'idle' | 'leaving' | 'failed'>('idle');

  const leave = async () => {
    setState('leaving');
    try {
      // onLogout has to wait for this: a rejection skips it, shows the banner and frees the button
      // for another try. After a success the state stays at leaving, so the button remains busy
      // while the panel is mounted.
      await chat.signOut();
      onLogout();
    } catch (error) {
      console.error('Logout failed:', error);
      setState('failed');
    }
  };
  return (
    <Dialog
      open={isSettingsOpen}
      onClose={ui.closeSettings}
      title="Settings"
      description={`Signed in as ${user.email}`}
      actions={
        <Button
          variant="danger"
          busy={state === 'leaving' && 'Signing out...'}
          onClick={() => void leave()}
        >
          <LogOut size={14} aria-hidden />
          Sign out
        </Button>
      }
    >
      {state === 'failed' && <Banner tone="error">Signing out failed. Please try again.</Banner>}
    </Dialog>
  );
}
