/*
 * Provides a mutation hook for each change the user can make to an account, from renaming it to
 * logging an interaction. Each hook supplies its request and the sentences that tell of the
 * outcome, and useChange does the rest: after a success it refreshes the accounts and then calls
 * onDone, after a failure it writes to the console.
 */
import { once } from '../../../bridge/shared/once';
import { useTellingMutation } from '../../app/late-answers';
import { addIdentifier, ingestEvents, removeIdentifier, updateEntity } from '../../app/rest';
import { useRefreshAccounts } from './queries';
import type { Account } from './records';
import { formatFullTimestamp, getDescription } from './words';

interface Change<Value> {
  /** For the log. */
  what: string;
  change: (value: Value) => Promise<unknown>;
  notDone: (value: Value) => string;
  done?: (value: Value) => string;
  /** Called even when whoever asked for it has closed meanwhile. */
  onDone?: () => void;
}

/** One change of an account. It is over when the screen shows what came of it. */
function useChange<Value = void>({ what, change, onDone, ...words }: Change<Value>) {
  const refresh = useRefreshAccounts();
  return useTellingMutation({
    ...words,
    mutationFn: change,
    onSuccess: async () => {
      // onDone has to wait for this, so that whatever it leads to finds the accounts already up to
      // date.
      await refresh();
      onDone?.();
    },
    // `what` completes this sentence, as in “Failed to add identifier:”, so it must begin with a
    // verb.
    onError: (error) => console.error(`Failed to ${what}:`, error),
  });
}

/**
 * Without a display name the messages still read as sentences: “The account was not renamed to …”.
 */
const nameOf = ({ display_name }: Account) => display_name || 'The account';

export const useRename = (account: Account) =>
  useChange({
    what: 'rename the account',
    change: (display_name: string) => updateEntity(account.id, { display_name }),
    notDone: (name) => `${nameOf(account)} was not renamed to “${name}”.`,
  });

export const useArchive = (account: Account, onDone: () => void) =>
  useChange({
    what: 'archive the account',
    // Archiving deletes nothing; it is an update that sets the account's state.
    change: () => updateEntity(account.id, { confidence_state: 'suppressed' }),
    notDone: () => `“${nameOf(account)}” could not be archived.`,
    done: () => `“${nameOf(account)}” is archived.`,
    onDone,
  });

export const useAddIdentifier = (account: Account) =>
  useChange({
    what: 'add identifier',
    change: (identifier: { identifier_type: string; identifier_value: string }) =>
      addIdentifier(account.id, identifier),
    notDone: ({ identifier_value }) => `${identifier_value} was not added to ${nameOf(account)}.`,
  });

export const useRemoveIdentifier = (account: Account) =>
  useChange({
    what: 'remove identifier',
    change: (identifierId: string) => removeIdentifier(account.id, identifierId),
    notDone: (identifierId) => {
      // The mutation is given just the id, so the value for the message is looked up among the
      // identifiers of the account passed to the hook.
      const one = account.identifiers.find(({ id }) => id === identifierId);
      return `${one?.identifier_value} is still among the contacts of ${nameOf(account)}.`;
    },
  });

interface LoggedEvent extends Record<string, unknown> {
  source_record_id: string;
  event_type: string;
  occurred_at: string;
  payload: { notes?: string };
}

/**
 * source_record_id is kept out of the text passed to `once`, as it would make two attempts at the
 * same interaction look different. It is put back into the event that is sent.
 */
export const useLogEvent = (account: Account, onDone: () => void) =>
  useChange({
    what: 'log interaction',
    // Its own id is new each time.
    change: ({ source_record_id, ...event }: LoggedEvent) =>
      once(`log ${JSON.stringify(event)}`, () => ingestEvents([{ ...event, source_record_id }])),
    // The message repeats the date and what was entered, so that the user can tell which
    // interaction is meant even after the form has closed.
    notDone: ({ event_type, occurred_at, payload }) => {
      const what = getDescription({ activity_type: event_type, activity_data: payload });
      return `Your interaction with ${nameOf(account)} on ${formatFullTimestamp(occurred_at)} was not logged: ${what}`;
    },
    onDone,
  });
