import { Search } from 'lucide-react';
import { Dialog as Radix } from 'radix-ui';
import { type ReactNode, useState } from 'react';
import styles from './palette.module.css';
import { type PaletteGroup, PaletteList, usePaletteList } from './palette-list';
import { useFocusReturn } from './use-focus-return';

interface Props {
  /** What the window is for: "Commands". */
  label: string;
  placeholder: string;
  query: string;
  onQueryChange: (query: string) => void;
  /** Stands in the field's row: a key, a way to clear it. */
  fieldEnd?: ReactNode;
  /** Stands between the field and the rows: filters. */
  toolbar?: ReactNode;
  /** What else decides about the rows, such as a chosen filter: with it, too, the first is marked anew. */
  filter?: string;
  /** What the query finds. Filtering is up to whoever knows the rows. */
  groups: readonly PaletteGroup[];
  /** Stands where no row is: "Nothing found", "Searching...". */
  empty?: ReactNode;
  /** Stands under the rows, or alone. */
  after?: ReactNode;
  /** A line or controls under the rows. */
  footer?: ReactNode;
  onClose: () => void;
}

/** A window over the page with a field and what it finds. Choosing a row closes it. */
export function Palette({
  label,
  placeholder,
  query,
  onQueryChange,
  fieldEnd = <kbd>esc</kbd>,
  toolbar,
  filter = '',
  groups,
  empty = 'Nothing found',
  after,
  footer,
  onClose,
}: Props) {
  const focusReturn = useFocusReturn();
  const list = usePaletteList(groups, onClose, { wraps: false });
  const [sought, setSought] = useState({ query, filter });
  if (sought.query !== query || sought.filter !== filter) {
    setSought({ query, filter });
    list.restart();
  }
  return (
    <Radix.Root open onOpenChange={onClose}>
      <Radix.Portal>
        <Radix.Overlay className={styles.overlay} />
        <Radix.Content className={styles.palette} aria-describedby={undefined} {...focusReturn}>
          <Radix.Title className={styles.title}>{label}</Radix.Title>
          <label className={styles.search}>
            <Search aria-hidden />
            <input
              {...list.fieldProps}
              aria-label={placeholder}
              placeholder={placeholder}
              spellCheck={false}
              value={query}
              onChange={(event) => onQueryChange(event.target.value)}
              onKeyDown={list.onKeyDown}
            />
            {fieldEnd}
          </label>
          {toolbar}
          <PaletteList label={label} list={list} empty={empty} after={after} stacked />
          {footer && <footer className={styles.footer}>{footer}</footer>}
        </Radix.Content>
      </Radix.Portal>
    </Radix.Root>
  );
}
