import { Tabs as Radix } from 'radix-ui';
import styles from './tabs.module.css';

interface Props<Id extends string> {
  label: string;
  tabs: readonly { id: Id; label: string; count?: number }[];
  value: Id;
  onChange: (id: Id) => void;
  /** The arrows only point at a tab, and Enter opens it: for tabs that may ask before they open. */
  opensOnEnter?: boolean;
  /** Under a panel's head: the line goes from edge to edge. */
  ofPanel?: boolean;
}

/** The row of tabs alone: whoever uses it shows what belongs to `value`. */
export function Tabs<Id extends string>({
  label,
  tabs,
  value,
  onChange,
  opensOnEnter = false,
  ofPanel = false,
}: Props<Id>) {
  return (
    <Radix.Root
      value={value}
      activationMode={opensOnEnter ? 'manual' : 'automatic'}
      onValueChange={(id) => onChange(id as Id)}
    >
      <Radix.List className={styles.tabs} data-of-panel={ofPanel} aria-label={label}>
        {tabs.map((tab) => (
          // What a tab shows is not in here, so there is no element to name.
          <Radix.Trigger
            key={tab.id}
            value={tab.id}
            className={styles.tab}
            aria-controls={undefined}
          >
            {tab.label}
            {tab.count !== undefined && <small>{tab.count.toLocaleString()}</small>}
          </Radix.Trigger>
        ))}
      </Radix.List>
    </Radix.Root>
  );
}
