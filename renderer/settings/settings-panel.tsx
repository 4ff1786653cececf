import { LogOut } from 'lucide-react';
import { useState } from 'react';
import { useUI, useUIState } from '../app/ui-state';
import { Banner, Button, Dialog } from '../ui';

/** Who is signed in, and the way out. */
export function SettingsPanel({ signOut }: { signOut: () => Promise<void> }) {
  const ui = useUI();
  const { isSettingsOpen } = useUIState();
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
    <Dialog
      open={isSettingsOpen}
      onClose={ui.closeSettings}
      title="Settings"
      description={`Signed in as ${ui.user.email}`}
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
