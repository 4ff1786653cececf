/*
 * Renders one select per variable, each offering the columns of a dataset. It keeps no state: the
 * caller owns the mapping and hears of each choice through onChange.
 */
import { Check } from 'lucide-react';
import { Select } from '../../ui';
import styles from './enroll-panel.module.css';

interface Props {
  /** The address first, then merge fields. */
  variables: string[];
  columns: string[];
  /**
   * From variable to column name; a missing entry and '' both mean that nothing is chosen.
   */
  mapping: ReadonlyMap<string, string>;
  onChange: (variable: string, column: string) => void;
}

/** Says which column of a dataset holds what. */
export function ColumnMapper({ variables, columns, mapping, onChange }: Props) {
  // The empty option lets a choice be taken back: onChange then gets ''.
  const options = [
    { value: '', label: 'Select column…' },
    ...columns.map((name) => ({ value: name, label: name })),
  ];
  return (
    <ul className={styles.mapper}>
      {variables.map((variable, index) => {
        // Position alone decides: ['email', 'company'] is shown as email and {{company}}.
        const name = index === 0 ? variable : `{{${variable}}}`;
        const column = mapping.get(variable) ?? '';
        return (
          <li key={variable}>
            <code>{name}</code>
            {column && <Check size={14} className={styles.mapped} aria-hidden />}
            <Select
              hideLabel
              label={`Column for ${name}`}
              value={column}
              options={options}
              onChange={(next) => onChange(variable, next)}
            />
          </li>
        );
      })}
    </ul>
  );
}
