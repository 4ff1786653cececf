/*
 * Renders one account as labelled sections: contacts first, then fixed details, then whatever
 * attributes the account carries. Everything is derived from the account prop on each render, and
 * nothing is kept in state. Rows go through one small helper that fills gaps with a dash, so
 * callers decide only whether a row appears at all.
 */
import type { ReactNode } from 'react';
import { useUI } from '../../app/ui-state';
import { valueText } from '../../app/words';
import { Button } from '../../ui';
import type { Account } from '../data/records';
import { find, ORIGIN_LABELS } from '../data/vocabulary';
import { capitalizeWords, formatDate } from '../data/words';
import styles from './account-detail.module.css';
import { Contacts } from './contacts';

export function OverviewTab({ account }: { account: Account }) {
  // Needed for the dataset link alone, which appears when the source type is "tindral" and a
  // source id exists.
  const { openDatasetFromAccounts } = useUI();
  const { identifiers, attributes, source_type, source_id } = account;
  const details = Object.entries(attributes);
  // A source type without a label gives nothing here, and the whole Source row is then left out,
  // link included.
  const origin = find(ORIGIN_LABELS, source_type);
  return (
    <div className={styles.content}>
      <Contacts account={account} />
      <Section label="Details">
        {account.first_name && <InfoRow label="First name">{account.first_name}</InfoRow>}
        {account.last_name && <InfoRow label="Last name">{account.last_name}</InfoRow>}
        <InfoRow label="Type">{account.entity_type}</InfoRow>
        <InfoRow label="Confidence">{account.confidence_state}</InfoRow>
        <InfoRow label="First seen">{formatDate(account.first_seen_at)}</InfoRow>
        <InfoRow label="Last activity">{formatDate(account.last_activity_at)}</InfoRow>
        {origin && (
          <InfoRow label="Source">
            {origin}
            {source_type === 'tindral' && source_id && (
              <Button
                variant="link"
                aria-label="View source dataset"
                onClick={() => openDatasetFromAccounts(source_id)}
              >
                View dataset →
              </Button>
            )}
          </InfoRow>
        )}
      </Section>
      {details.length > 0 && (
        <Section label="Attributes">
          {details.map(([name, value]) => (
            <InfoRow key={name} label={capitalizeWords(name)}>
              {valueText(value)}
            </InfoRow>
          ))}
        </Section>
      )}
      {identifiers.length === 0 && details.length === 0 && (
        <p className={styles.none}>No details available.</p>
      )}
    </div>
  );
}

/**
 * The children land inside a dl, so they should be InfoRow elements, which supply the dt and dd
 * pairs.
 */
function Section({ label, children }: { label: string; children: ReactNode }) {
  return (
    <section>
      <h2 className={styles.label}>{label}</h2>
      <dl className={styles.info}>{children}</dl>
    </section>
  );
}

function InfoRow({ label, children }: { label: string; children: ReactNode }) {
  // Any falsy child, an empty string included, shows as a dash, so a missing value still keeps its
  // row.
  return (
    <div>
      <dt>{label}</dt>
      <dd>{children || '—'}</dd>
    </div>
  );
}
