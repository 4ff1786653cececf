/*
 * Opens a popover from the microphone button, in which the user can ask for early access to voice
 * input. The request goes over `window.api`; its success is remembered locally under a key for
 * that user, so the confirmation also shows the next time. Pending, done and failed states come
 * from the mutation.
 */
import { Check, Mic } from 'lucide-react';
import { useState } from 'react';
import { accepted } from '../../../app/answers';
import { useTellingMutation } from '../../../app/late-answers';
import { recall, remember } from '../../../app/local-notes';
import { Button, Popover } from '../../../ui';
import { useUserId } from '../../core';
import styles from './attachments.module.css';
import voice from './voice.module.css';

const VOICE_STORAGE_KEY = 'tindral_voice_waitlist_requested';
const FEATURE = 'desktop_voice';

/** Speaking to the agent is not there yet: the button tells so, and takes down who waits for it. */
export function VoiceWaitlistPopover() {
  return (
    <Popover
      label="Voice Input"
      side="top"
      trigger={
        <button
          type="button"
          id="msg-voice"
          className={styles.tool}
          aria-label="Voice input"
          title="Voice input"
        >
          <Mic aria-hidden />
        </button>
      }
    >
      <Waitlist />
    </Popover>
  );
}

function Waitlist() {
  // The user's id is part of the key, so accounts sharing one machine keep separate notes.
  const key = `${VOICE_STORAGE_KEY}_${useUserId()}`;
  // Read once, when the card mounts. A request that succeeds later shows through
  // `asking.isSuccess` instead.
  const [wasListed] = useState(() => recall(key) === 'true');
  // The note is written only on success, so after a failure the button remains and can be pressed
  // again.
  const asking = useTellingMutation({
    mutationFn: () => accepted(window.api.tindral.requestFeatureAccess(FEATURE)),
    notDone: () => 'You are not on the waiting list for voice input.',
    onSuccess: () => remember(key, 'true'),
  });
  return (
    <section className={voice.card}>
      <Mic aria-hidden />
      <h2>Voice Input</h2>
      <p>Talk to Tindral naturally using your microphone — hands-free dictation and commands.</p>
      {wasListed || asking.isSuccess ? (
        <strong role="status">
          <Check aria-hidden /> You're on the list!
        </strong>
      ) : (
        <Button
          size="sm"
          variant="primary"
          busy={asking.isPending && 'Requesting...'}
          onClick={() => asking.mutate()}
        >
          Request Early Access
        </Button>
      )}
      {asking.isError && <p role="alert">That didn't get through. Please try again.</p>}
    </section>
  );
}
