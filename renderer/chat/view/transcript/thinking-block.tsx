/*
 * Cycles through short phrases during the wait and, from the sixth second on, also shows how long
 * it has lasted. Two hooks each keep a counter and a timer of their own, and both begin at zero
 * with every mount.
 */
import { useEffect, useState } from 'react';
import { tindralLogo } from '../../../app/brand';
import styles from './thinking-block.module.css';

const thinkingPhrases = [
  { text: 'On it', duration: 1_200 },
  { text: 'Looking into this', duration: 1_800 },
  { text: 'Pulling together info', duration: 2_000 },
  { text: 'Almost there', duration: 1_500 },
  { text: 'Wrapping up', duration: 1_500 },
];
const FADE_MS = 180;
const SHOW_SECONDS_FROM = 6;

/** Fills the wait for the first word of a reply. */
export function ThinkingBlock() {
  const { text, isVisible } = usePhrase();
  const seconds = useSeconds();
  return (
    <div className={styles.block}>
      <img src={tindralLogo} alt="Tindral" />
      <div>
        <p className={styles.phrase} data-visible={isVisible}>
          {text}…
        </p>
        {seconds >= SHOW_SECONDS_FROM && <p className={styles.seconds}>{seconds}s</p>}
      </div>
    </div>
  );
}

/** Each phrase has two steps: it is there, and it fades. */
function usePhrase() {
  const [step, setStep] = useState(0);
  // Steps 0 and 1 show and fade the first phrase, steps 2 and 3 the second. Step 10 gives 5 % 5 =
  // 0 and starts over.
  const { text, duration } = thinkingPhrases[Math.floor(step / 2) % thinkingPhrases.length]!;
  const isVisible = step % 2 === 0;
  useEffect(() => {
    const timer = setTimeout(() => setStep(step + 1), isVisible ? duration : FADE_MS);
    return () => clearTimeout(timer);
  }, [step, isVisible, duration]);
  return { text, isVisible };
}

function useSeconds(): number {
  const [seconds, setSeconds] = useState(0);
  useEffect(() => {
    // The updater function gets the current count. With the empty dependency list, a `seconds`
    // read from the closure would stay 0.
    const timer = setInterval(() => setSeconds((before) => before + 1), 1_000);
    return () => clearInterval(timer);
  }, []);
  return seconds;
}
