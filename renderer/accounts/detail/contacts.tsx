/*
 * Shows an account's identifiers as links and, in edit mode, lets the user remove them or add one.
 * Removal takes two steps: the first marks a row, the second sends the request. The list is drawn
 * from the account that is passed in and no copy is kept here, so a change shows once the parent
 * passes a changed account.
 */
import { Trash2 } from 'lucide-react';
import { type FormEvent, useState } from 'react';
import { Kept } from '../../app/in-sight';
import { Banner, Button, IconButton, OutsideLink, TextField } from '../../ui';
import { ContactTypeSelect } from '../contact-type-select';
import { useAddIdentifier, useRemoveIdentifier } from '../data/changes';
import type { Account } from '../data/records';
import { getTypeLabel, hrefOf } from '../data/words';
import styles from './contacts.module.css';

/** The ways to reach an account, and their editing. */
export function Contacts({ account }: { account: Account }) {
  const [isEditing, setIsEditing] = useState(false);
  // The row that waits for a confirmation. There is one id for the whole list, so asking to remove
  // a second contact withdraws the question about the first.
  const [leavingId, setLeavingId] = useState<string>();
  const removal = useRemoveIdentifier(account);

  // The mark is cleared both ways; otherwise a question left open on "Done" would be back at the
  // next "Edit".
  const toggle = () => {
    setIsEditing(!isEditing);
    setLeavingId(undefined);
  };
  // The question goes away before the answer comes, and the row shows its usual remove button
  // again. A failure is told below the list.
  const remove = (id: string) => {
    setLeavingId(undefined);
    removal.mutate(id);
  };
  return (
    <section className={styles.contacts}>
      <header>
        <h2>Contacts</h2>
        <Button variant="link" size="sm" onClick={toggle}>
          {isEditing ? 'Done' : 'Edit'}
        </Button>
      </header>
      {account.identifiers.length === 0 && !isEditing && <p>No contacts added yet</p>}
      <ul>
        {account.identifiers.map(({ id, identifier_type, identifier_value }) => (
          <li key={id}>
            <div>
              <small>{getTypeLabel(identifier_type)}</small>
              <OutsideLink href={hrefOf({ identifier_type, identifier_value })}>
                {identifier_value}
              </OutsideLink>
            </div>
            {isEditing && leavingId === id && (
              <>
                <Button
                  variant="danger"
                  size="sm"
                  aria-label={`Confirm remove ${identifier_value}`}
                  onClick={() => remove(id)}
                >
                  Remove
                </Button>
                <Button size="sm" onClick={() => setLeavingId(undefined)}>
                  Cancel
                </Button>
              </>
            )}
            {isEditing && leavingId !== id && (
              <IconButton label={`Remove ${identifier_value}`} onClick={() => setLeavingId(id)}>
                <Trash2 />
              </IconButton>
            )}
          </li>
        ))}
      </ul>
      {/* Hidden, it keeps what was typed. */}
      <Kept hidden={!isEditing}>
        <AddForm account={account} />
      </Kept>
      {removal.isError && <Banner tone="error">Failed to remove identifier</Banner>}
    </section>
  );
}

/**
 * It stays mounted while hidden, so its type, its text and an error outlast a switch out of edit
 * mode.
 */
function AddForm({ account }: { account: Account }) {
  const [type, setType] = useState('email');
  const [text, setText] = useState('');
  const addition = useAddIdentifier(account);

  const add = (event: FormEvent) => {
    event.preventDefault();
    // Enter can submit the form without the button, so both conditions are checked here as well:
    // nothing blank is sent, and nothing twice while a request runs.
    if (!text.trim() || addition.isPending) return;
    const identifier = { identifier_type: type, identifier_value: text.trim() };
    // The text is cleared only on success, so a failed entry can be sent again as it is. The type
    // stays chosen for the next one.
    addition.mutate(identifier, { onSuccess: () => setText('') });
  };
  return (
    <form onSubmit={add}>
      <ContactTypeSelect label="Contact type" value={type} onChange={setType} />
      <TextField
        aria-label="Contact value"
        placeholder="Enter value..."
        value={text}
        onChange={setText}
      />
      <Button
        type="submit"
        aria-label="Add contact"
        disabled={!text.trim()}
        busy={addition.isPending && ''}
      >
        Add
      </Button>
      {addition.isError && <Banner tone="error">Failed to add identifier</Banner>}
    </form>
  );
}
