/*
 * Shows previous and next buttons around the current position, which turns into a number field
 * when clicked. The current page belongs to the parent; only the half-typed number is kept here,
 * and it reaches the parent once it is a valid, different page.
 */
import { ChevronLeft, ChevronRight } from 'lucide-react';
import { type KeyboardEvent, useState } from 'react';
import { IconButton, Tooltip } from '../../ui';
import styles from './pager.module.css';

interface Props {
  page: number;
  pageCount: number;
  onChange: (page: number) => void;
}

/** Leads through pages, one at a time or by number. One page alone needs none. */
export function Pager({ page, pageCount, onChange }: Props) {
  // Also covers the count of 0 that the account list passes while searching.
  if (pageCount <= 1) return null;
  return (
    <nav className={styles.pager} aria-label="Pages">
      <IconButton label="Previous page" busy={page <= 1} onClick={() => onChange(page - 1)}>
        <ChevronLeft />
      </IconButton>
      <PageInput currentPage={page} totalPages={pageCount} onNavigate={onChange} />
      <IconButton label="Next page" busy={page >= pageCount} onClick={() => onChange(page + 1)}>
        <ChevronRight />
      </IconButton>
    </nav>
  );
}

interface InputProps {
  currentPage: number;
  totalPages: number;
  onNavigate: (page: number) => void;
}

function PageInput({ currentPage, totalPages, onNavigate }: InputProps) {
  // Undefined means that the position is shown as a button. Any string, even an empty one, means
  // editing, so clearing the field doesn't end it.
  const [text, setText] = useState<string>();
  if (text === undefined) {
    return (
      <Tooltip text="Click to jump to a page">
        <button
          type="button"
          className={styles.position}
          onClick={() => setText(String(currentPage))}
        >
          {currentPage} / {totalPages}
        </button>
      </Tooltip>
    );
  }

  const commit = () => {
    // An empty field becomes 0 and fails the range check. With 5 pages, "12" is dropped as well,
    // and the position returns unchanged.
    const page = Number(text);
    setText(undefined);
    if (page >= 1 && page <= totalPages && page !== currentPage) onNavigate(page);
  };
  const onKeyDown = (event: KeyboardEvent) => {
    // Other keys keep their normal effect, or typing and moving the cursor would stop working.
    if (event.key !== 'Enter' && event.key !== 'Escape') return;
    event.preventDefault();
    if (event.key === 'Enter') commit();
    else setText(undefined);
  };
  // Non-digits are removed as they are typed, so "1a2" becomes "12" and commit never sees a sign
  // or a decimal point.
  return (
    <input
      // biome-ignore lint/a11y/noAutofocus: it takes the place of the button that was pressed
      autoFocus
      className={styles.input}
      aria-label="Go to page"
      inputMode="numeric"
      value={text}
      onFocus={(event) => event.target.select()}
      onChange={(event) => setText(event.target.value.replace(/\D/g, ''))}
      onKeyDown={onKeyDown}
      onBlur={commit}
    />
  );
}
