/*
 * Shows one row in a drawer: the value of each column, a button to the linked account, and the
 * reasoning recorded for the row. The values come straight from the row that is passed in, while
 * the reasoning is queried by the row's id and has loading, empty and error states of its own.
 * Each entry of it carries one of three verdicts and its sources, which are links only where
 * `safeHttpHref` returns an address.
 */
import { ExternalLink } from 'lucide-react';
import { briefErrorText } from '../../app/friendly-errors';
import { valueText } from '../../app/words';
import { Banner, Button, Drawer, OutsideLink, RingSpinner } from '../../ui';
import { useReasoning } from '../data/queries';
import type { CriterionReasoning, DatasetColumn, DatasetRow } from '../data/records';
import { hostnameOf, safeHttpHref } from './addresses';
import styles from './row-preview.module.css';

interface Props {
  row: DatasetRow;
  columns: DatasetColumn[];
  onClose: () => void;
  onOpenEntity: (entityId: string) => void;
}

/** A row with all it holds, and why it is there. The table beside it stays usable. */
export function RowPreview({ row, columns, onClose, onOpenEntity }: Props) {
  // A constant keeps the narrowing from the check below inside the click handler; `row.entity_id`
  // would lose it there. A row without an id gets the disabled button.
  const { entity_id } = row;
  return (
    <Drawer open onClose={onClose} title="Row Preview" closeLabel="Close row preview" width={384}>
      <dl className={styles.values}>
        {columns.map(({ id, name }) => (
          <div key={id}>
            <dt>{name}</dt>
            <dd>
              <OutsideLink href={valueText(row.cells[id])}>
                {valueText(row.cells[id]) || '—'}
              </OutsideLink>
            </dd>
          </div>
        ))}
      </dl>
      <div className={styles.account}>
        {entity_id ? (
          <Button
            variant="primary"
            aria-label="Open linked account"
            onClick={() => onOpenEntity(entity_id)}
          >
            Open account →
          </Button>
        ) : (
          <Button disabled aria-label="Resolve to entity (coming soon)">
            Resolve to account (coming soon)
          </Button>
        )}
      </div>
      <h3 className={styles.heading}>Why this matched</h3>
      <Reasoning key={row.id} rowId={row.id} />
    </Drawer>
  );
}

function Reasoning({ rowId }: { rowId: string }) {
  const { data, error, refetch } = useReasoning(rowId);
  // Data is looked at before the error, so reasoning that is already there stays on screen even if
  // the query also holds an error.
  if (data?.length) {
    return (
      <ul className={styles.reasons}>
        {data.map((entry) => (
          <ReasoningItem key={entry.id} entry={entry} />
        ))}
      </ul>
    );
  }
  // An empty list ends up here: its length of 0 fails the check above, yet the list itself is
  // truthy.
  if (data) return <p className={styles.none}>No reasoning recorded for this row.</p>;
  if (!error) return <RingSpinner size="sm" text="Loading..." />;
  return (
    <Banner
      tone="error"
      action={
        <Button size="sm" variant="ghost" onClick={() => void refetch()}>
          Retry
        </Button>
      }
    >
      {briefErrorText(error)}
    </Banner>
  );
}

function ReasoningItem({ entry }: { entry: CriterionReasoning }) {
  const verdict = verdictOf(entry.satisfied);
  return (
    <li data-verdict={verdict}>
      <p>
        <span className={styles.verdict} role="img" aria-label={`Criterion ${verdict}`}>
          {verdict}
        </span>
        {entry.criterion_text}
      </p>
      {entry.reasoning_text && <p className={styles.why}>{entry.reasoning_text}</p>}
      {entry.data_sources.length > 0 && (
        <div className={styles.sources}>
          {entry.data_sources.map((url, index) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: one address may stand there twice
            <Source key={index} url={url} />
          ))}
        </div>
      )}
    </li>
  );
}

function Source({ url }: { url: string }) {
  // Without a target the same icon and label stand as plain text, and the title still shows the
  // full address.
  const target = safeHttpHref(url);
  const label = hostnameOf(url) || 'source';
  const content = (
    <>
      <ExternalLink size={11} aria-hidden />
      <span>{label}</span>
    </>
  );
  return target ? (
    <a
      href={target}
      target="_blank"
      rel="noopener noreferrer"
      title={url}
      aria-label={`Open source ${label}`}
    >
      {content}
    </a>
  ) : (
    <span title={url}>{content}</span>
  );
}

/**
 * Ignores case but compares whole words: 'True' gives YES and 'Unsatisfied' gives NO, while
 * 'partly', an empty string or ' yes' with its leading space gives '?'.
 */
function verdictOf(satisfied: string): 'YES' | 'NO' | '?' {
  const verdict = satisfied.toLowerCase();
  if (['yes', 'true', 'satisfied'].includes(verdict)) return 'YES';
  return ['no', 'false', 'unsatisfied'].includes(verdict) ? 'NO' : '?';
}
