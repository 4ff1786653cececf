/*
 * Offers the two ways to give a campaign its message, as pills; the choice itself is the caller's
 * to keep.
 */
import { FilterPills } from '../../ui';
import type { ContentMode } from '../data/create-request';
import styles from './campaign-creation-wizard.module.css';

/**
 * Literal through `as const`, so that the ids fit `ContentMode`.
 */
const OPTIONS = [
  { id: 'template', label: 'Use template' },
  { id: 'inline', label: 'Write inline' },
] as const;

interface Props {
  value: ContentMode;
  onChange: (mode: ContentMode) => void;
}

export function ContentModes(props: Props) {
  return (
    <div className={styles.modes}>
      <FilterPills label="Message" options={OPTIONS} {...props} />
    </div>
  );
}
