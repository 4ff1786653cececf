/*
 * Lists an account's relationships, each with a label and a button that opens the other account.
 * The label depends on which end of the link this account is.
 */
import { Network } from 'lucide-react';
import { useUI } from '../../app/ui-state';
import { Badge, Button, EmptyState } from '../../ui';
import type { Account } from '../data/records';
import { formatRelationshipLabel, truncateId } from '../data/words';
import styles from './account-detail.module.css';

/** The accounts that this one is related to. */
export function ConnectionsTab({ account }: { account: Account }) {
  const { openAccount } = useUI();
  const { id, relationships } = account;
  if (relationships.length === 0) return <EmptyState icon={Network} title="No connections yet" />;
  return (
    <ul className={styles.connections} aria-label="Entity connections">
      {relationships.map((relationship) => {
        const { relationship_type, related_entity_id, related_entity_name } = relationship;
        // One works_at link reads "Works At" on the person's page, where it starts, and "Employee"
        // on the company's.
        const isSource = relationship.source_entity_id === id;
        // The key is made of all that tells two links apart, the direction included, since two
        // accounts can be linked by one type both ways. Without a name the button shows the
        // shortened id, and "Unknown" if that is empty too; the title keeps the id in full.
        return (
          <li key={`${relationship_type} ${isSource} ${related_entity_id} ${related_entity_name}`}>
            <Badge tone="accent">{formatRelationshipLabel(relationship_type, isSource)}</Badge>
            <Button
              variant="link"
              title={related_entity_name || related_entity_id || 'Unknown'}
              disabled={!related_entity_id}
              onClick={() => openAccount(related_entity_id)}
            >
              {related_entity_name || truncateId(related_entity_id) || 'Unknown'}
            </Button>
          </li>
        );
      })}
    </ul>
  );
}
