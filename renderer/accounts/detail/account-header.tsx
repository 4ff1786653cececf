/*
 * The header of an account shows its name with the actions on it, and gives way to a form while
 * the name is edited. Sending a mail or a LinkedIn message is not done here: the button puts a
 * request in words into the chat. Logging and archiving are handed to the parent. The form closes
 * itself through onEnd, either when it is given up or when the new name is saved.
 */
import { Archive, CalendarPlus, Mail, MessageSquare, Pencil } from 'lucide-react';
import { type FormEvent, type KeyboardEvent, useState } from 'react';
import { useUI } from '../../app/ui-state';
import { Banner, Button, IconButton, PanelHeader } from '../../ui';
import { useRename } from '../data/changes';
import type { Account } from '../data/records';
import styles from './account-detail.module.css';

interface Props {
  /** Missing while it loads. */
  account: Account | undefined;
  /**
   * Undefined where there is nothing to go back to, as beside a list.
   */
  onBack: (() => void) | undefined;
  onLog: () => void;
  onArchive: () => void;
}

export function AccountHeader({ account, onBack, onLog, onArchive }: Props) {
  const { sendMessage } = useUI();
  const [isEditing, setIsEditing] = useState(false);
  // The form is mounted anew for each edit, so it starts from the name as it is then and without
  // an earlier error.
  if (account && isEditing) {
    return <NameForm account={account} onEnd={() => setIsEditing(false)} />;
  }

  const name = account?.display_name;
  // Undefined while the account loads or when it has no identifier of this type; the button that
  // needs the address is then not drawn.
  const addressOf = (type: string) =>
    account?.identifiers.find((one) => one.identifier_type === type)?.identifier_value;
  const email = addressOf('email');
  const profile = addressOf('linkedin_url');
  const to = (address: string) => (name ? `${name} at ${address}` : address);
  // The title stays empty while the account loads, so that "Entity" appears only for one that
  // really has no name.
  return (
    <PanelHeader title={account ? name || 'Entity' : ''} onBack={onBack}>
      <IconButton label="Edit entity name" disabled={!account} onClick={() => setIsEditing(true)}>
        <Pencil />
      </IconButton>
      <IconButton label="Log interaction" disabled={!account} onClick={onLog}>
        <CalendarPlus />
      </IconButton>
      {email && (
        <IconButton
          label="Send email"
          aria-label="Send email via chat"
          onClick={() => sendMessage(`Send an email to ${to(email)}`)}
        >
          <Mail />
        </IconButton>
      )}
      {profile && (
        <IconButton
          label="Send LinkedIn message"
          aria-label="Send LinkedIn message via chat"
          onClick={() => sendMessage(`Send a LinkedIn message to ${to(profile)}`)}
        >
          <MessageSquare />
        </IconButton>
      )}
      <IconButton
        label="Archive"
        aria-label="Archive entity"
        className={styles.archive}
        disabled={!account}
        tooltipSide="left"
        onClick={onArchive}
      >
        <Archive />
      </IconButton>
    </PanelHeader>
  );
}

function NameForm({ account, onEnd }: { account: Account; onEnd: () => void }) {
  // Read once, on mounting: if the account is loaded again during the edit, what was typed stays.
  const [name, setName] = useState(account.display_name);
  const rename = useRename(account);
  // A blank name counts as no change, so a name cannot be emptied here. Spaces around it do not
  // count either: " Ada " is the same as "Ada".
  const isSame = !name.trim() || name.trim() === account.display_name;

  const save = (event: FormEvent) => {
    event.preventDefault();
    // The form ends only on success. After a failure it stays open with what was typed, above the
    // error, so that saving can be tried again.
    if (!isSame && !rename.isPending) rename.mutate(name.trim(), { onSuccess: onEnd });
  };
  const onKeyDown = (event: KeyboardEvent) => {
    // A form whose button is disabled takes no Enter itself.
    const isOver = event.key === 'Escape' || (event.key === 'Enter' && isSame);
    // While an input method is composing, Enter and Escape belong to it: they accept or drop the
    // characters and must not end the edit.
    if (!isOver || event.nativeEvent.isComposing) return;
    event.preventDefault();
    // During a save Escape does nothing, just as Cancel is disabled, so the outcome is still seen.
    if (!rename.isPending) onEnd();
  };
  return (
    <>
      <form className={styles.nameForm} onSubmit={save}>
        <input
          // biome-ignore lint/a11y/noAutofocus: it takes the place of the name that was to be changed
          autoFocus
          aria-label="Entity name"
          value={name}
          readOnly={rename.isPending}
          onFocus={(event) => event.target.select()}
          onChange={(event) => setName(event.target.value)}
          onKeyDown={onKeyDown}
        />
        <Button size="sm" aria-label="Cancel edit" disabled={rename.isPending} onClick={onEnd}>
          Cancel
        </Button>
        <Button
          type="submit"
          size="sm"
          variant="primary"
          aria-label="Save entity name"
          disabled={isSame}
          busy={rename.isPending && 'Saving…'}
        >
          Save
        </Button>
      </form>
      {rename.isError && (
        <Banner tone="error" className={styles.notice}>
          The name could not be saved. Please try again.
        </Banner>
      )}
    </>
  );
}
