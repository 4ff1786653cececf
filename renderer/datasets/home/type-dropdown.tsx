/*
 * Lets the user choose the type of a search and, for a custom one, describe it in a field that
 * takes the place of the label. Both values belong to the parent; nothing is stored here.
 */
import { ChevronDown } from 'lucide-react';
import { useEffect, useRef } from 'react';
import type { DatasetType } from '../../../bridge/datasets';
import { Menu, MenuItem } from '../../ui';
import styles from './type-dropdown.module.css';

/**
 * The order is that of the menu. The CSV import offers the same list in its select.
 */
export const ENTITY_TYPES: readonly { value: DatasetType; label: string }[] = [
  { value: 'companies', label: 'Companies' },
  { value: 'people', label: 'People' },
  { value: 'custom', label: 'Custom' },
];

interface Props {
  value: DatasetType;
  onChange: (type: DatasetType) => void;
  /** What a custom type is. */
  customValue: string;
  onCustomChange: (text: string) => void;
}

/** Chooses what is looked for. */
export function TypeDropdown({ value, onChange, customValue, onCustomChange }: Props) {
  // With a custom type the trigger shows only an arrow, which is why it then gets a label for
  // screen readers.
  const isCustom = value === 'custom';
  const label = ENTITY_TYPES.find((type) => type.value === value)?.label;
  return (
    <div className={styles.type}>
      {isCustom && <CustomField value={customValue} onChange={onCustomChange} />}
      <Menu
        align="start"
        trigger={
          <button type="button" aria-label={isCustom ? 'Change type' : undefined}>
            {!isCustom && label}
            <ChevronDown aria-hidden />
          </button>
        }
      >
        {ENTITY_TYPES.map((type) => (
          <MenuItem
            key={type.value}
            isCurrent={type.value === value}
            onSelect={() => onChange(type.value)}
          >
            {type.label}
          </MenuItem>
        ))}
      </Menu>
    </div>
  );
}

function CustomField({ value, onChange }: { value: string; onChange: (text: string) => void }) {
  const field = useRef<HTMLInputElement>(null);
  // The field is mounted when "Custom" is chosen, so one can type the description right away.
  useEffect(() => field.current?.focus(), []);
  // The width follows the text between 8 and 28 characters: 3 letters give 8ch, 12 give 12ch and
  // 40 give 28ch.
  return (
    <input
      ref={field}
      aria-label="Custom type"
      placeholder="e.g. podcasts"
      style={{ width: `${Math.min(28, Math.max(8, value.length))}ch` }}
      value={value}
      onChange={(event) => onChange(event.target.value)}
    />
  );
}
