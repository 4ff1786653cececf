/*
 * Shows the user's LinkedIn connections and runs their import and export. The stats decide what is
 * seen: with a total of 0 it is the import help, otherwise the table with its two buttons. Import,
 * export and the table's removals report through one shared message, so a later report replaces an
 * earlier one. A successful import invalidates the network and account queries, and the new total
 * then takes the user from the help to the table.
 */
import { Download, X } from 'lucide-react';
import { useState } from 'react';
import { useTellingMutation } from '../../app/late-answers';
import { dayAgo } from '../../app/relative-time';
import { counted } from '../../app/words';
import { Banner, BrandMark, Button, Dialog, IconButton, QueryView } from '../../ui';
import { useRefreshAccounts } from '../data/queries';
import styles from './connections-dialog.module.css';
import { ConnectionsTable } from './connections-table';
import { exportConnections } from './export-connections';
import { ImportHelp } from './import-help';
import { useNetworkStats, useRefreshConnections } from './queries';

/** The user's LinkedIn connections: brought in from LinkedIn's export, looked through, taken along. */
export function ConnectionsDialog({ onClose }: { onClose: () => void }) {
  const stats = useNetworkStats();
  const [message, setMessage] = useState<Message>();
  // Takes the tone first, so that say('error') can be passed on wherever a callback expects just
  // the text.
  const say = (tone: Message['tone']) => (text: string) => setMessage({ tone, text });
  // Goes up with each import that wasn't cancelled and serves as the table's key. A new number
  // mounts the table afresh, with an empty search and on page 1.
  const [importCount, setImportCount] = useState(0);
  const importing = useImport((text) => {
    say('success')(text);
    setImportCount((count) => count + 1);
  }, say('error'));
  const saving = useExport(say('error'));
  const start = () => {
    // The last outcome goes first, so it can't be taken for that of the new run. If the user then
    // cancels, no message is left at all.
    setMessage(undefined);
    importing.mutate();
  };

  // As long as there are no stats the total counts as 0, which leaves the description out.
  const { total_connections = 0, last_imported_at } = stats.data ?? {};
  const imported = last_imported_at?.trim() ? ` · Last imported ${dayAgo(last_imported_at)}` : '';
  return (
    <Dialog
      open
      wide
      onClose={onClose}
      title="LinkedIn Connections"
      description={
        total_connections > 0
          ? `${total_connections.toLocaleString()} connections${imported}`
          : undefined
      }
    >
      {message && (
        <Banner
          tone={message.tone}
          className={styles.message}
          action={
            <IconButton label="Dismiss" onClick={() => setMessage(undefined)}>
              <X />
            </IconButton>
          }
        >
          {message.text}
        </Banner>
      )}
      <QueryView
        query={stats}
        isEmpty={(data) => data.total_connections === 0}
        empty={<ImportHelp isImporting={importing.isPending} onImport={start} />}
      >
        {() => (
          // What was searched for before may hide all that is new.
          <ConnectionsTable key={importCount} onError={say('error')}>
            <Button busy={saving.isPending && saving.label} onClick={() => saving.mutate()}>
              <Download size={14} aria-hidden />
              Export CSV
            </Button>
            <Button busy={importing.isPending && 'Importing...'} onClick={start}>
              <BrandMark brand="linkedin" size={14} />
              Re-import
            </Button>
          </ConnectionsTable>
        )}
      </QueryView>
    </Dialog>
  );
}

interface Message {
  tone: 'success' | 'error';
  text: string;
}

function useImport(onDone: (text: string) => void, onError: (text: string) => void) {
  const refreshConnections = useRefreshConnections();
  const refreshAccounts = useRefreshAccounts();
  return useTellingMutation({
    mutationFn: async () => {
      const reply = await window.api.network.importZip();
      // Cancelling is no failure: the reply is returned as it is, and onSuccess stops at it
      // without a message or a refresh. Any other unsuccessful reply is thrown, so that it reaches
      // onError.
      if (!reply.success && !reply.cancelled) throw new Error(reply.error || 'Import failed');
      return reply;
    },
    notDone: () => 'Your LinkedIn connections were not imported.',
    onSuccess: async (reply) => {
      if (!reply.success) return;
      const { imported_count: added, skipped_count: updated } = reply.data;
      const news = added > 0 ? `Imported ${counted(added, 'new connection')}` : '';
      // With 0 added and 5 updated this reads “No new connections (5 updated)”; with nothing
      // updated the brackets are left out.
      onDone(`${news || 'No new connections'}${updated > 0 ? ` (${updated} updated)` : ''}`);
      // The message is out before this begins, so the total in the dialog's description may follow
      // a moment later.
      await Promise.all([refreshConnections(), refreshAccounts()]);
    },
    onError: (error) => onError(error.message),
  });
}

function useExport(onError: (text: string) => void) {
  const [progress, setProgress] = useState('');
  const saving = useTellingMutation({
    notDone: () => 'Your LinkedIn connections were not exported.',
    // After 400 of 1000 rows the label reads “400/1000…”.
    mutationFn: () => exportConnections(({ done, total }) => setProgress(`${done}/${total}…`)),
    // An export that went through may still return a note, for example that rows are lacking, and
    // that is shown in the error tone. Undefined says nothing.
    onSuccess: (note) => note && onError(note),
    onError: (error) => onError(error.message),
    // Runs after success and failure alike, so the next export doesn't start with the old numbers
    // on its button.
    onSettled: () => setProgress(''),
  });
  return { ...saving, label: progress || 'Exporting…' };
}
