/*
 * Collects a name and contacts for a new account, creates it and hands the new id to the caller.
 * The form's state is turned into the data to send on each render, and that result also decides
 * whether the create button is enabled. While a creation is fresh the dialog can't be closed; once
 * it is late the user may leave, and the outcome is then told elsewhere. Someone still waiting
 * gets the account through onCreated, after which the dialog closes.
 */
import { Plus, X } from 'lucide-react';
import { useState } from 'react';
import { useTellingMutation, useTellWhenGone } from '../../app/late-answers';
import { useIsLate } from '../../app/timers';
import { useUI } from '../../app/ui-state';
import { Banner, Button, Dialog, FilterPills, IconButton, TextField } from '../../ui';
import { ContactTypeSelect } from '../contact-type-select';
import { type Contact, createAccount, type NewAccount } from '../data/create-account';
import { useRefreshAccounts } from '../data/queries';
import { find } from '../data/vocabulary';
import styles from './create-account-dialog.module.css';

/**
 * Declared as const so that the state's type can be taken from these ids; an id added here is
 * accepted there without further change.
 */
const TYPES = [
  { id: 'person', label: 'Person' },
  { id: 'company', label: 'Company' },
  { id: 'custom', label: 'Other' },
] as const;

/**
 * Keyed by contact type. A type that isn't listed, or none chosen yet, falls back to "Contact
 * value".
 */
const PLACEHOLDERS: Record<string, string> = {
  email: 'Email address',
  linkedin_url: 'LinkedIn profile URL',
  phone: 'Phone number',
  domain: 'Website domain',
};

interface Props {
  onClose: () => void;
  /** Hears of the account, with what the user should know about it, if anything. */
  onCreated: (accountId: string, notice?: string) => void;
}

export function CreateAccountDialog({ onClose, onCreated }: Props) {
  const [type, setType] = useState<(typeof TYPES)[number]['id']>('person');
  // All fields stay filled when the type changes, so switching back loses nothing. Companies and
  // custom accounts share the company field for their name.
  const [names, setNames] = useState({ first: '', last: '', company: '', customType: '' });
  const [contacts, setContacts] = useState<ContactRow[]>([newRow('email'), newRow('linkedin_url')]);
  const refresh = useRefreshAccounts();
  const { openAccount } = useUI();
  const tellWhenGone = useTellWhenGone();

  const about = readAbout(type, names);
  // Rows with a blank value are ignored, so the two rows offered at the start may stay empty.
  const filled = contacts.filter(({ value }) => value.trim());
  // Needs a name, a kind for custom accounts, and a type for each row that has a value. A type
  // without a value doesn't hold the form back.
  const isComplete =
    about.display_name && about.entity_type && filled.every((contact) => contact.type);

  // The submitted data travels as the mutation's variables, so the messages name the account that
  // was sent even if the fields have been edited since.
  const creation = useTellingMutation({
    mutationFn: ({ about, contacts }: { about: NewAccount; contacts: Contact[] }) =>
      createAccount(about, contacts),
    notDone: ({ about }) => `“${about.display_name}” could not be created.`,
    onSuccess: ({ id, notice }, { about }) => {
      // Comes before the check for a closed dialog, because the lists are out of date in either
      // case. Not awaited, so a slow reload doesn't delay the result.
      void refresh();
      // True means that the user had already left and was told by message. Calling onCreated after
      // that would pull them away from what they are doing now.
      const isTold = tellWhenGone({
        text: notice ?? `“${about.display_name}” is in your accounts.`,
        action: { label: 'Open', run: () => openAccount(id) },
      });
      if (isTold) return;
      onCreated(id, notice);
      onClose();
    },
    onError: (error) => console.error('Failed to create account:', error),
  });
  const create = () => {
    // Sends plain type and value pairs; the row key serves React only and is dropped here.
    const contacts = filled.map(({ type, value }) => ({ type, value: value.trim() }));
    creation.mutate({ about, contacts });
  };
  const isLate = useIsLate(creation.isPending);
  // Locked from the press until the answer arrives or the wait counts as late. After that the
  // dialog closes, but the creation runs on.
  const isLocked = creation.isPending && !isLate;
  // Used by both the dialog's own closing and the Cancel button, so neither gets round the lock.
  const close = () => !isLocked && onClose();

  // The placeholder doubles as the label unless another is given. For names other than "first" the
  // autofocus attribute becomes undefined, which leaves it out instead of writing "false".
  const nameField = (name: keyof typeof names, placeholder: string, label = placeholder) => (
    <TextField
      label={label}
      placeholder={placeholder}
      data-autofocus={name === 'first' || undefined}
      value={names[name]}
      onChange={(text) => setNames({ ...names, [name]: text })}
    />
  );
  return (
    <Dialog
      open
      onClose={close}
      title="Create Account"
      actions={
        <>
          <Button onClick={close} disabled={isLocked}>
            {isLate ? 'Close' : 'Cancel'}
          </Button>
          <Button
            variant="primary"
            aria-label="Create account"
            disabled={!isComplete}
            busy={creation.isPending && 'Creating…'}
            onClick={create}
          >
            Create Account
          </Button>
        </>
      }
    >
      <div className={styles.form}>
        <FilterPills label="Type" options={TYPES} value={type} onChange={setType} />
        {type === 'custom' && nameField('customType', 'e.g. Investor, Partner, Vendor', 'Kind')}
        {type === 'person' ? (
          <div className={styles.names}>
            {nameField('first', 'First name')}
            {nameField('last', 'Last name')}
          </div>
        ) : type === 'company' ? (
          nameField('company', 'Company name')
        ) : (
          nameField('company', 'Account name', 'Name')
        )}
        <ContactRows rows={contacts} onChange={setContacts} />
        {creation.isError && (
          <Banner tone="error">Failed to create account. Please try again.</Banner>
        )}
      </div>
    </Dialog>
  );
}

/**
 * The key gives a row an identity of its own, since two rows may have the same type and value.
 */
interface ContactRow extends Contact {
  key: string;
}

/**
 * With the index as key, removing a row would let the following ones take over its place in React.
 * An empty type means that none was chosen.
 */
const newRow = (type = ''): ContactRow => ({ key: crypto.randomUUID(), type, value: '' });

interface RowsProps {
  rows: ContactRow[];
  onChange: (rows: ContactRow[]) => void;
}

/**
 * Holds no state: each edit passes a whole new array up. The last remaining row has no remove
 * button, so the list can't become empty from here.
 */
function ContactRows({ rows, onChange }: RowsProps) {
  // Finds the row by key, because the changed row is a new object and would not match by identity.
  const change = (changed: ContactRow) =>
    onChange(rows.map((row) => (row.key === changed.key ? changed : row)));
  return (
    <fieldset className={styles.contacts}>
      <legend>Contacts</legend>
      {rows.map((row, index) => (
        <div key={row.key} className={styles.contact}>
          <ContactTypeSelect
            label={`Contact type for row ${index + 1}`}
            value={row.type}
            onChange={(type) => change({ ...row, type })}
          />
          <TextField
            aria-label={`Contact value for row ${index + 1}`}
            placeholder={find(PLACEHOLDERS, row.type) ?? 'Contact value'}
            value={row.value}
            onChange={(value) => change({ ...row, value })}
          />
          {rows.length > 1 && (
            <IconButton
              label={`Remove contact row ${index + 1}`}
              onClick={() => onChange(rows.filter((other) => other !== row))}
            >
              <X />
            </IconButton>
          )}
        </div>
      ))}
      <Button variant="link" size="sm" onClick={() => onChange([...rows, newRow()])}>
        <Plus size={14} aria-hidden />
        Add contact
      </Button>
    </fieldset>
  );
}

/**
 * Builds what is sent from the fields that belong to the chosen type and ignores leftovers of the
 * others.
 */
function readAbout(
  type: string,
  names: Record<'first' | 'last' | 'company' | 'customType', string>,
) {
  const [first, last] = [names.first.trim(), names.last.trim()];
  if (type !== 'person') {
    // For a custom account the typed kind itself is the entity type: kind "Partner" and name "
    // Blue Door " give entity_type "Partner" and display_name "Blue Door".
    const entity_type = type === 'custom' ? names.customType.trim() : type;
    return { entity_type, display_name: names.company.trim() };
  }
  // First " Ada " with an empty last name gives display_name "Ada" without a trailing space, and
  // no last_name at all.
  return {
    entity_type: type,
    display_name: [first, last].filter(Boolean).join(' '),
    first_name: first,
    ...(last && { last_name: last }),
  };
}
