import styles from './live-dot.module.css';

interface Props {
  tone?: 'accent' | 'error';
  /** It only waits: the dot is pale and still. */
  isPaused?: boolean;
  className?: string;
}

/** Says beside its words that something goes on at this moment. */
export function LiveDot({ tone = 'accent', isPaused, className = '' }: Props) {
  return (
    <span
      className={`${styles.dot} ${className}`}
      data-tone={tone}
      data-paused={isPaused || undefined}
    />
  );
}
