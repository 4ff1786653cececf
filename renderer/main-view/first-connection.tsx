/*
 * Shows a loading screen with a notice, a way to try again and a way to sign out. The setup stage
 * decides what is tried again: an unreadable profile is read anew through `setup`, anything else
 * is left to the connect button.
 */
import { LoadingScreen } from '../app/loading';
import { useLeave } from '../app/use-leave';
import { ConnectButton, useChat, useHoldUp, useSetup } from '../chat';
import { Button } from '../ui';

const PROFILE_UNREADABLE =
  "Your profile can't be read at the moment. Please check your internet connection: Tindral carries on by itself once it's back.";

/** Fills the wait for the agent and the user's profile. When that takes long, it says why. */
export function FirstConnection({ signOut }: { signOut: () => Promise<void> }) {
  const { setup } = useChat();
  const isUnreadable = useSetup().stage === 'unreadable';
  const agentHoldUp = useHoldUp();
  // Trouble with the profile hides the agent's, in step with the button below. A failed sign-out
  // is shown ahead of both.
  const holdUp = isUnreadable ? PROFILE_UNREADABLE : agentHoldUp;
  const { leave, busy, failure } = useLeave(signOut);
  return (
    <LoadingScreen
      notice={failure ?? holdUp}
      actions={
        <>
          {isUnreadable ? (
            <Button size="sm" onClick={() => setup.retry()}>
              Try again
            </Button>
          ) : (
            <ConnectButton>Try again</ConnectButton>
          )}
          <Button size="sm" busy={busy} onClick={leave}>
            Sign out
          </Button>
        </>
      }
    />
  );
}
