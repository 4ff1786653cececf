import { typeIcon } from '../data/vocabulary';
import styles from './type-mark.module.css';

/** Tells people, companies and other accounts apart at a glance. */
export function TypeMark({ type }: { type: string }) {
  const Icon = typeIcon(type);
  return (
    <span className={styles.mark} data-type={type}>
      <Icon size={16} aria-hidden />
    </span>
  );
}
