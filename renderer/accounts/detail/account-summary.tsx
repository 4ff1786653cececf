/*
 * The summary picks what matters most from an account: its type, its state if that is not
 * "resolved", its best identifier and its employer. Each part is left out when the record has
 * nothing for it.
 */
import { useUI } from '../../app/ui-state';
import { capitalizeFirst } from '../../app/words';
import { Badge, Button, OutsideLink } from '../../ui';
import type { Account } from '../data/records';
import { bestIdentifier, hrefOf } from '../data/words';
import styles from './account-detail.module.css';

/** Who this is, how to reach them and where they work. */
export function AccountSummary({ account }: { account: Account }) {
  const { openAccount } = useUI();
  const { id, entity_type, confidence_state, identifiers, relationships } = account;
  const best = bestIdentifier(identifiers);
  // The direction matters: a company has works_at links too, but they start from its employees.
  // Without the second condition an employee would be shown as the company's employer.
  const employer = relationships.find(
    (one) => one.relationship_type === 'works_at' && one.source_entity_id === id,
  );
  // An empty name falls back to the id, which ?? would not do. With a name but no id the employer
  // is still shown, but its button is disabled.
  const employerName = employer?.related_entity_name || employer?.related_entity_id;
  return (
    <div className={styles.summary}>
      <p className={styles.badges}>
        {entity_type && (
          <Badge tone={entity_type === 'person' ? 'accent' : 'success'}>
            {capitalizeFirst(entity_type).replaceAll('_', ' ')}
          </Badge>
        )}
        {confidence_state && confidence_state !== 'resolved' && (
          <Badge tone={confidence_state === 'provisional' ? 'warning' : 'error'}>
            {capitalizeFirst(confidence_state)}
          </Badge>
        )}
      </p>
      {best && (
        <p>
          <OutsideLink href={hrefOf(best)}>{best.identifier_value}</OutsideLink>
        </p>
      )}
      {employer && employerName && (
        <p>
          Works at:{' '}
          <Button
            variant="link"
            aria-label={`Navigate to ${employerName}`}
            disabled={!employer.related_entity_id}
            onClick={() => openAccount(employer.related_entity_id)}
          >
            {employerName}
          </Button>
        </p>
      )}
    </div>
  );
}
