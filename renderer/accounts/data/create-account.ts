/*
 * Makes an account from what was entered, or finds the one that already has its main contact. That
 * contact goes to resolveEntity, which also tells whether the account is new; if there is none,
 * the account is created directly. Then the other contacts are added, and a new account gets an
 * entity_created event. If no account can be had the promise rejects, whereas a refused contact or
 * event doesn't undo what was reached.
 */
import { once } from '../../../bridge/shared/once';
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
 * are added one by one. What didn't go as the user expects is told in `notice`.
 */
export const createAccount = (about: NewAccount, contacts: readonly Contact[]) =>
  once(`create ${JSON.stringify([about, contacts])}`, () => create(about, contacts));

async function create(about: NewAccount, contacts: readonly Contact[]) {
  const firstOf = (kind: string) => contacts.find(({ type }) => type === kind);
  const email = firstOf('email');
  const linkedIn = firstOf('linkedin_url');
  // An e-mail address goes before a profile, wherever it stands in the list. Of a phone number, a
  // profile and two e-mail addresses the first address is taken, and the other three are added
  // below.
  const main = email ?? linkedIn;
  const { entity, created } = main
    ? readResolved(
        await resolveEntity({ identifier_type: main.type, identifier_value: main.value, ...about }),
      )
    : { entity: readAccount(await createEntity({ ...about })), created: true };

  const added: string[] = [];
  const notAdded: string[] = [];
  for (const contact of contacts) {
    // Already sent with the resolve request. The comparison is by identity, so a second contact of
    // the same type is still added.
    if (contact === main) continue;
    const { type: identifier_type, value: identifier_value } = contact;
    // Each contact has its own try, so that a refused one doesn't keep the next from being added.
    try {
      await addIdentifier(entity.id, { identifier_type, identifier_value });
      added.push(identifier_value);
    } catch (error) {
      console.error('Failed to add identifier:', error);
      notAdded.push(identifier_value);
    }
  }
  if (created) {
    // The account exists by now, so a failure here is only logged; rejecting would make it look as
    // if nothing had been created.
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
  const notice = [
    !created && tellOwner(entity.display_name, about.display_name, added),
    notAdded.length > 0 && `Could not be added: ${notAdded.join(', ')}`,
  ];
  // Parts that don't apply are false and drop out. If none is left, the empty text becomes
  // undefined.
  return { id: entity.id, notice: notice.filter(Boolean).join(' ') || undefined };
}

/** Otherwise one would look in vain for the account, and not know what the other one was given. */
function tellOwner(owner: string, wanted: string, added: string[]): string {
  // If Ada was wanted and is the owner, and x and y were added, the whole reads “Ada has an
  // account already, and this is it; x, y were added here.”
  const outcome =
    owner === wanted
      ? `${owner} has an account already, and this is it`
      : `This address belongs to ${owner}. No account was made for ${wanted}`;
  const verb = added.length === 1 ? 'was' : 'were';
  return added.length > 0 ? `${outcome}; ${added.join(', ')} ${verb} added here.` : `${outcome}.`;
}
