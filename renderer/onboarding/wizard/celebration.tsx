/*
 * Saves the answers in the background as soon as the closing screen appears, and lets the user
 * leave once that has worked. The button waits for the save already begun instead of starting
 * another. If it fails, the user can try again or go on; both ways out run the same leave.
 */
import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { within } from '../../../bridge/shared/within';
import { useChat } from '../../chat';
import { saveSkillId } from '../../skills';
import { Banner, Button } from '../../ui';
import { AllSet } from '../all-set';
import { DEFAULT_SKILL_IDS, noteAnswers, type OnboardingAnswers, toPayload } from './answers';
import styles from './celebration.module.css';

/** What saving may take before the user can go on without it. */
const PATIENCE_MS = 15_000;

interface Props {
  answers: OnboardingAnswers;
  termsAccepted: boolean;
}

/** The end of the set-up. */
export function Celebration({ answers, termsAccepted }: Props) {
  const { setup } = useChat();
  // The payload is built when a save starts, not on render, so a second try builds it again.
  const { state, finish } = useSaving(() => setup.save(toPayload(answers, termsAccepted)));
  // Completing comes last, after the local notes and the default skills are written. noteAnswers
  // catches its own storage errors, so full or blocked storage doesn't keep the user here.
  const leave = () => {
    noteAnswers(answers);
    DEFAULT_SKILL_IDS.forEach(saveSkillId);
    setup.complete();
  };
  const start = async () => {
    if (await finish()) leave();
  };

  return (
    <AllSet text="Tindral is ready to find your people, run outreach, and automate your workflow.">
      {state === 'failed' && (
        <Banner tone="error" className={styles.failure}>
          Your answers couldn't be saved. Check your internet and try again, or go on: they are kept
          on this computer and sent later.
        </Banner>
      )}
      <div className={styles.actions}>
        <Button
          variant="primary"
          size="lg"
          autoFocus
          busy={state === 'saving' && 'Saving your answers…'}
          onClick={() => void start()}
        >
          {state === 'failed' ? 'Try again' : 'Get started'}
        </Button>
        {state === 'failed' && (
          <Button size="lg" onClick={leave}>
            Go on
          </Button>
        )}
      </div>
    </AllSet>
  );
}

/** Saving begins at once; the user waits only for what is left of it. */
function useSaving(save: () => Promise<boolean>) {
  // Stays 'idle' while the first save runs unseen; only pressing the button shows 'saving' or
  // 'failed'. After a success it remains 'saving', so the button doesn't become ready again before
  // the screen is left.
  const [state, setState] = useState<'idle' | 'saving' | 'failed'>('idle');
  // The save that is under way, shared by the mount effect and finish. Both assign with ??=, so
  // whichever comes second joins the first and nothing is sent twice.
  const attempt = useRef<Promise<boolean>>(undefined);
  const begin = useEffectEvent(() => {
    attempt.current ??= save();
  });
  useEffect(() => begin(), []);

  const finish = async (): Promise<boolean> => {
    setState('saving');
    attempt.current ??= save();
    // No result from within counts as not saved. Emptying the ref afterwards makes the next try
    // call save anew, where it would otherwise await the old promise again.
    const isSaved = (await within(attempt.current, PATIENCE_MS)) ?? false;
    attempt.current = undefined;
    if (!isSaved) setState('failed');
    return isSaved;
  };
  return { state, finish };
}
