import { addIdentifier, createEntity, ingestEvents, resolveEntity } from '../../app/rest';
import { readAccount, readResolved } from './records';

export interface NewAccount {
  entity_type: string;
  display_name: string;
  /** People only. */
  first_name?: string;
  last_name?: string;
}

export interface Contact {
  type: string;
  value: string;
}

/**
 * Adds an account, or finds the one that has this e-mail address or profile already. The other contacts
 * are added one by one; those that could not be are named in `notAdded`.
 */
export async function createAccount(about: NewAccount, contacts: readonly Contact[]) {
  const firstOf = (kind: string) => contacts.find(({ type }) => type === kind);
  const email = firstOf('email');
  const linkedIn = firstOf('linkedin_url');
  const main = email ?? linkedIn;
  const { entity, created } = main
    ? readResolved(
        await resolveEntity({ identifier_type: main.type, identifier_value: main.value, ...about }),
      )
    : { entity: readAccount(await createEntity({ ...about })), created: true };

  const notAdded: string[] = [];
  for (const contact of contacts) {
    if (contact === main) continue;
    const { type: identifier_type, value: identifier_value } = contact;
    await addIdentifier(entity.id, { identifier_type, identifier_value }).catch((error) => {
      console.error('Failed to add identifier:', error);
      notAdded.push(identifier_value);
    });
  }
  if (created) {
    await ingestEvents([
      {
        event_type: 'entity_created',
        source_system: 'manual',
        source_record_id: `created_${entity.id}_${Date.now()}`,
        payload: {
          method: 'create_account_modal',
          ...(email && { email: email.value }),
          ...(linkedIn && { linkedin: linkedIn.value }),
        },
        entity_id: entity.id,
        identifiers: [],
      },
    ]).catch((error) => console.error('Failed to log entity_created activity:', error));
  }
  return { id: entity.id, notAdded };
}
