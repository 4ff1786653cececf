import { Check, Mic } from 'lucide-react';
import { useState } from 'react';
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
  const key = `${VOICE_STORAGE_KEY}_${useUserId()}`;
  const [state, setState] = useState<'idle' | 'asking' | 'failed' | 'listed'>(() =>
    recall(key) === 'true' ? 'listed' : 'idle',
  );
  const ask = async () => {
    setState('asking');
    const answer = await window.api.tindral
      .requestFeatureAccess(FEATURE)
      .catch(() => ({ success: false }));
    setState(answer.success ? 'listed' : 'failed');
    if (answer.success) remember(key, 'true');
  };
  return (
    <section className={voice.card}>
      <Mic aria-hidden />
      <h2>Voice Input</h2>
      <p>Talk to Tindral naturally using your microphone — hands-free dictation and commands.</p>
      {state === 'listed' ? (
        <strong role="status">
          <Check aria-hidden /> You're on the list!
        </strong>
      ) : (
        <Button
          size="sm"
          variant="primary"
          busy={state === 'asking' && 'Requesting...'}
          onClick={() => void ask()}
        >
          Request Early Access
        </Button>
      )}
      {state === 'failed' && <p role="alert">That didn't get through. Please try again.</p>}
    </section>
  );
}
