import { type ReactNode, useEffect } from 'react';
import { tindralBird } from '../app/brand';
import { palette } from '../app/theme';
import styles from './all-set.module.css';

/** The end of a set-up, with a little confetti. */
export function AllSet({ text, children }: { text: string; children: ReactNode }) {
  useEffect(() => void throwConfetti().catch(() => {}), []);
  return (
    <main className={styles.screen} aria-label="Setup">
      <img src={tindralBird} alt="" />
      <h1>You're all set!</h1>
      <p>{text}</p>
      {children}
    </main>
  );
}

/** Once and briefly; none where the system asks for less motion. */
async function throwConfetti(): Promise<void> {
  const { default: confetti } = await import('canvas-confetti');
  const { accent, accentSoft, success, warning } = palette.light;
  // The page's rules allow no worker made from a text.
  const fire = confetti.create(undefined, { resize: true, useWorker: false });
  await fire({
    particleCount: 70,
    spread: 75,
    startVelocity: 34,
    ticks: 110,
    origin: { y: 0.45 },
    colors: [accent, accentSoft, success, warning],
    disableForReducedMotion: true,
  });
}
