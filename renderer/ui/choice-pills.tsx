import { useId } from 'react';
import styles from './choice-pills.module.css';
import pills from './pills.module.css';

interface Props {
  label: string;
  options: readonly string[];
  chosen: readonly string[];
  /** Called with the one that was pressed, chosen or not. */
  onToggle: (option: string) => void;
  /** What is wrong with the choice. */
  error?: string;
}

/** Any number of a few options, or one that can be taken back. */
export function ChoicePills({ label, options, chosen, onToggle, error }: Props) {
  const id = useId();
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset's legend can't stand in the flow
    <div
      role="group"
      aria-labelledby={id}
      className={styles.group}
      data-missing={error !== undefined}
    >
      <span id={id} className={styles.label}>
        {label}
      </span>
      <div className={`${pills.pills} ${pills.large}`}>
        {options.map((option) => (
          <button
            key={option}
            type="button"
            aria-pressed={chosen.includes(option)}
            onClick={() => onToggle(option)}
          >
            {option}
          </button>
        ))}
      </div>
      {error && (
        <p className={styles.error} role="alert">
          {error}
        </p>
      )}
    </div>
  );
}

/** The list with the option at its end, or without it. */
export function toggled<Option>(chosen: readonly Option[], option: Option): Option[] {
  return chosen.includes(option) ? chosen.filter((it) => it !== option) : [...chosen, option];
}
