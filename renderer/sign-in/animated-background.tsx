/*
 * Draws three circles and an SVG of two waves, with no props or state; placing and movement are
 * left to the stylesheet. Both paths close along the bottom edge, so they fill as areas.
 */
import styles from './animated-background.module.css';

/** Drifting light and two low waves behind the content. Purely decorative. */
export function AnimatedBackground() {
  return (
    <div className={styles.background} aria-hidden="true">
      <span className={styles.circle} />
      <span className={styles.circle} />
      <span className={styles.circle} />
      <svg className={styles.waves} viewBox="0 0 1440 320" preserveAspectRatio="none" role="none">
        <path d="M0 160C240 60 430 70 700 150S1190 260 1440 130V320H0Z" />
        <path d="M0 230C260 300 480 250 760 200S1230 150 1440 240V320H0Z" />
      </svg>
    </div>
  );
}
