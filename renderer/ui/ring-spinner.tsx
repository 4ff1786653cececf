import styles from './ring-spinner.module.css';

interface Props {
  size?: 'sm' | 'md' | 'lg';
  /** A caption below the ring, or beside a small one. */
  text?: string;
  /** `inherit` takes the colour of the text around it. */
  variant?: 'default' | 'primary' | 'subtle' | 'inherit';
}

export function RingSpinner({ size = 'md', text, variant = 'default' }: Props) {
  return (
    <div className={styles.spinner} role="status" aria-label={text ?? 'Loading'}>
      <div className={styles.ring} data-size={size} data-variant={variant} />
      {text && <span className={styles.text}>{text}</span>}
    </div>
  );
}
