/*
 * Collects type, recipients, notes and date in a form and sends them as one manual event for the
 * account. Saving builds the event, gives it a record id and hands it to the mutation; success
 * closes the dialog, while a failure leaves it open with its input and a banner. A second try with
 * unchanged input keeps the id of the first.
 */
import { useState } from 'react';
import { Banner, Button, Dialog, FilterPills, TextArea, TextField } from '../../ui';
import { useLogEvent } from '../data/changes';
import type { Account } from '../data/records';
import { activityKind, INTERACTION_TYPES } from '../data/vocabulary';
import { toDatetimeLocalValue } from '../data/words';
import styles from './log-interaction-dialog.module.css';
import { ParticipantPicker, type Recipient } from './participant-picker';

/**
 * Built once outside the component, as the options and their icons don't depend on the account.
 */
const TYPES = INTERACTION_TYPES.map((type) => {
  const { icon: Icon } = activityKind(type.id);
  return { ...type, icon: <Icon size={13} aria-hidden /> };
});

interface Props {
  account: Account;
  onClose: () => void;
  onLogged: () => void;
}

/** Records by hand what happened with an account. */
export function LogInteractionDialog({ account, onClose, onLogged }: Props) {
  const [type, setType] = useState('');
  const [recipients, setRecipients] = useState<Recipient[]>([]);
  const [notes, setNotes] = useState('');
  // Passed as a function so that the current time is taken at opening, not on each render.
  const [date, setDate] = useState(() => toDatetimeLocalValue(new Date()));
  const log = useLogEvent(account, onLogged);

  const save = () => {
    const { id, identifiers } = account;
    // Falls back to the first identifier if none is primary. With an empty list this is undefined,
    // and the event goes out with no identifiers.
    const main = identifiers.find(({ is_primary }) => is_primary) ?? identifiers[0];
    // Blank notes and an empty choice of recipients leave their keys out of the payload
    // altogether. The date field holds local time, which toISOString turns into UTC.
    const event = {
      event_type: type,
      source_system: 'manual',
      payload: {
        ...(notes.trim() && { notes: notes.trim() }),
        ...(recipients.length > 0 && {
          participants: recipients.map((one) => ({
            entity_id: one.id,
            name: one.name,
            role: 'recipient',
          })),
        }),
      },
      occurred_at: (date ? new Date(date) : new Date()).toISOString(),
      entity_id: id,
      identifiers: main ? [{ type: main.identifier_type, value: main.identifier_value }] : [],
    };
    // The first try may have arrived and only its answer been lost: the same again is no second one.
    const last = log.variables;
    // JSON.stringify skips undefined values, so this compares everything but the record id. It
    // relies on both having their keys in the same order, which holds because the last event was
    // spread from one built here. Before the first try it compares "{}" and is false.
    const isRepeated =
      JSON.stringify({ ...last, source_record_id: undefined }) === JSON.stringify(event);
    // Changed input counts as a new event and gets a new id.
    const source_record_id = (isRepeated && last?.source_record_id) || newRecordId();
    log.mutate({ ...event, source_record_id }, { onSuccess: onClose });
  };

  return (
    <Dialog
      open
      onClose={onClose}
      title={`Log Interaction — ${account.display_name}`}
      actions={
        <>
          <Button disabled={log.isPending} onClick={onClose}>
            Cancel
          </Button>
          <Button
            variant="primary"
            aria-label="Log interaction"
            disabled={!type}
            busy={log.isPending && 'Logging...'}
            onClick={save}
          >
            Log Interaction
          </Button>
        </>
      }
    >
      <div className={styles.form}>
        <FilterPills label="Type" options={TYPES} value={type} onChange={setType} />
        <ParticipantPicker accountId={account.id} chosen={recipients} onChange={setRecipients} />
        <TextArea
          label="Notes"
          rows={3}
          placeholder="Add details..."
          value={notes}
          onChange={setNotes}
        />
        <TextField label="Date" type="datetime-local" value={date} onChange={setDate} />
        {log.isError && <Banner tone="error">Failed to log interaction. Please try again.</Banner>}
      </div>
    </Dialog>
  );
}

/**
 * The slice skips the leading "0." and takes up to six base-36 digits; they tell apart ids made in
 * the same millisecond. A random value of 0.5 is "0.i" and yields just "i".
 */
const newRecordId = () => `manual_${Date.now()}_${Math.random().toString(36).slice(2, 8)}`;
