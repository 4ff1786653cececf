import { memo, type ReactNode } from 'react';
import { mailLink } from '../../app/external-urls';
import { valueText } from '../../app/words';
import { isEmptyCell } from '../data/cells';
import styles from './table.module.css';

interface Props {
  value: unknown;
  columnType: string;
  /** Whether the cell may still be filled. */
  pending?: boolean;
  /** Of a link in it. */
  tabIndex?: number;
}

/** What a cell holds; addresses lead outside. */
export const DatasetTableCell = memo(
  ({ value, columnType, pending, tabIndex }: Props): ReactNode => {
    if (isEmptyCell(value)) {
      return pending ? (
        <span className={styles.bar} role="status" aria-label="Enriching…" />
      ) : (
        <span className={styles.empty}>No data</span>
      );
    }
    const text = valueText(value);
    if (isWebAddress(text)) {
      return (
        <a
          href={text}
          target="_blank"
          rel="noopener noreferrer"
          aria-label={`Open ${text}`}
          title={text}
          tabIndex={tabIndex}
        >
          {text.replace(WEB_START, '')}
        </a>
      );
    }
    if (columnType === 'email' && /^[^\s@]+@[^\s@]+\.[^\s@]+$/.test(text)) {
      // Only a window of its own brings it to the mail program.
      return (
        <a
          href={mailLink(text)}
          target="_blank"
          rel="noreferrer"
          aria-label={`Email ${text}`}
          tabIndex={tabIndex}
        >
          {text}
        </a>
      );
    }
    return text;
  },
);

/** All addresses begin like this, so it would fill a narrow column. */
const WEB_START = /^https?:\/\/(www\.)?/i;

export const isWebAddress = (text: string) => WEB_START.test(text);
