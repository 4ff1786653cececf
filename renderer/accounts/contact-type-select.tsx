/*
 * Offers the entries of CONTACT_TYPES in a select with a hidden label; the value is kept by the
 * caller.
 */
import { Select } from '../ui';
import { CONTACT_TYPES } from './data/vocabulary';

interface Props {
  /** The control's name for screen readers. */
  label: string;
  value: string;
  onChange: (type: string) => void;
}

export function ContactTypeSelect({ label, value, onChange }: Props) {
  return (
    <Select label={label} hideLabel value={value} options={CONTACT_TYPES} onChange={onChange} />
  );
}
