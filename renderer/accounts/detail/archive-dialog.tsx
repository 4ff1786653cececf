/*
 * Asks before an account is archived, and stays open while the request runs and when it fails, so
 * that the user can confirm again.
 */
import { ConfirmDialog } from '../../ui';
import { useArchive } from '../data/changes';
import type { Account } from '../data/records';

interface Props {
  account: Account;
  onClose: () => void;
  onArchived: () => void;
}

export function ArchiveDialog({ account, onClose, onArchived }: Props) {
  const archive = useArchive(account, onArchived);
  // Covers an empty name too, so the title then reads "Archive this account?".
  const name = account.display_name || 'this account';
  return (
    <ConfirmDialog
      open
      danger
      title={`Archive ${name}?`}
      confirmLabel="Archive"
      busy={archive.isPending && 'Archiving…'}
      error={archive.isError ? 'The account could not be archived. Please try again.' : undefined}
      onConfirm={() => archive.mutate()}
      onCancel={onClose}
    >
      This will suppress the entity from your accounts list. It cannot be undone from the UI.
    </ConfirmDialog>
  );
}
