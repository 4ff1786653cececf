/*
 * Draws a single-choice row of pills as a Radix radio group. The caller holds the choice: a press
 * only reports the option's id through `onChange`, and the mark moves once `value` comes back
 * changed.
 */
import { RadioGroup } from 'radix-ui';
import type { ReactNode } from 'react';
import styles from './pills.module.css';

interface Props<Id extends string> {
  label: string;
  /**
   * A `count` of 0 is shown; only an absent one leaves the number out.
   */
  options: readonly { id: Id; label: string; icon?: ReactNode; count?: number }[];
  value: Id;
  onChange: (id: Id) => void;
}

/** A row of filters of which one holds. */
export function FilterPills<Id extends string>({ label, options, value, onChange }: Props<Id>) {
  return (
    <RadioGroup.Root
      className={styles.pills}
      aria-label={label}
      orientation="horizontal"
      value={value}
      onValueChange={(id) => onChange(id as Id)}
    >
      {options.map((option) => (
        <RadioGroup.Item key={option.id} value={option.id}>
          {option.icon}
          {option.label}
          {option.count !== undefined && <small>{option.count.toLocaleString()}</small>}
        </RadioGroup.Item>
      ))}
    </RadioGroup.Root>
  );
}
