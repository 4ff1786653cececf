/*
 * Lets the user add other accounts as participants by typing into a search field. The text goes
 * through useFound, which asks the backend once typing has paused; the hits become rows, and
 * usePaletteList ties those rows to both the input and the list. What was picked is not kept here:
 * a choice or a removal hands a new array to onChange, and the owner must pass it back as `chosen`
 * for it to show.
 */
import { useQuery } from '@tanstack/react-query';
import { Search, X } from 'lucide-react';
import { Popover } from 'radix-ui';
import { useId, useRef, useState } from 'react';
import { searchEntities } from '../../app/rest';
import { useSettled } from '../../app/timers';
import { FieldLabel, PaletteList, RingSpinner, usePaletteList } from '../../ui';
import { type Account, readAccountPage } from '../data/records';
import { capitalizeWords } from '../data/words';
import styles from './log-interaction-dialog.module.css';

const SEARCH_DELAY_MS = 300;

export interface Recipient {
  id: string;
  name: string;
}

interface Props {
  /** The account itself is no participant of its own. */
  accountId: string;
  chosen: Recipient[];
  onChange: (chosen: Recipient[]) => void;
}

/** Who else was there, out of the user's accounts. */
export function ParticipantPicker({ accountId, chosen, onChange }: Props) {
  const fieldId = useId();
  const field = useRef<HTMLInputElement>(null);
  const [text, setText] = useState('');
  const [isOpen, setIsOpen] = useState(false);
  const { found, isSearching } = useFound(text);
  // The account itself and those already chosen are left out of the rows, so nobody can be picked
  // twice. With account a, and b chosen, the hits a, b and c leave c alone.
  const taken = [accountId, ...chosen.map(({ id }) => id)];
  // The popover below is open whenever there are rows, so closing it works by emptying them, and a
  // search without hits never shows an empty box.
  const rows = (isOpen ? found : [])
    .filter(({ id }) => !taken.includes(id))
    .map((account) => ({
      id: account.id,
      label: nameOf(account),
      detail: describe(account),
      onChoose: () => onChange([...chosen, { id: account.id, name: nameOf(account) }]),
    }));
  const list = usePaletteList([{ id: 'found', rows }], () => setText(''));

  return (
    <div className={styles.picker}>
      <FieldLabel htmlFor={fieldId}>
        With <small>(optional)</small>
      </FieldLabel>
      {chosen.length > 0 && (
        <ul className={styles.chosen} aria-label="Selected recipients">
          {chosen.map((one) => (
            <li key={one.id}>
              {one.name}
              <button
                type="button"
                aria-label={`Remove ${one.name}`}
                onClick={() => {
                  // Comparing by identity is enough, since `one` comes out of this same array.
                  onChange(chosen.filter((other) => other !== one));
                  // The pressed button disappears together with its entry, so the focus needs a
                  // new place, or keyboard users would lose theirs.
                  field.current?.focus();
                }}
              >
                <X size={12} aria-hidden />
              </button>
            </li>
          ))}
        </ul>
      )}
      {/* A layer of its own: Escape closes the list alone, and what was filled in stays. */}
      <Popover.Root open={rows.length > 0} onOpenChange={setIsOpen}>
        <Popover.Anchor className={styles.search}>
          <Search size={15} aria-hidden />
          <input
            {...list.fieldProps}
            ref={field}
            id={fieldId}
            autoComplete="off"
            placeholder="Search people or companies…"
            value={text}
            onChange={(event) => {
              setText(event.target.value);
              // Typing opens the list again if it was closed while the field kept the focus.
              setIsOpen(true);
              list.restart();
            }}
            onKeyDown={list.onKeyDown}
            onFocus={() => setIsOpen(true)}
          />
          {isSearching && <RingSpinner size="sm" text="Searching" />}
        </Popover.Anchor>
        <Popover.Content
          className={styles.found}
          sideOffset={4}
          onOpenAutoFocus={(event) => event.preventDefault()}
          onCloseAutoFocus={(event) => event.preventDefault()}
          onInteractOutside={(event) => event.target === field.current && event.preventDefault()}
        >
          <PaletteList label="Entity search results" list={list} />
        </Popover.Content>
      </Popover.Root>
    </div>
  );
}

/** The accounts that fit, once typing has paused. */
function useFound(text: string) {
  // Trimming comes before the wait, so a space added at the end doesn't count as new words and
  // starts no second search.
  const words = useSettled(text.trim(), SEARCH_DELAY_MS);
  const { data, isFetching } = useQuery({
    queryKey: ['accounts', 'participants', words],
    queryFn: async () => readAccountPage(await searchEntities(words)).entities,
    enabled: words !== '',
  });
  // This checks the text as it is now, not the settled one: a cleared field empties the list at
  // once instead of after the delay.
  return { found: text.trim() && data ? data : [], isSearching: isFetching };
}

/**
 * An empty string counts as no name here, which is why this uses || and not ??.
 */
const nameOf = ({ display_name, canonical_identifier }: Account) =>
  display_name || canonical_identifier || 'Unknown';

/**
 * The identifier is shown only if it is an e-mail address. For other kinds the empty part is
 * filtered out, and the separating dot goes with it.
 */
function describe(account: Account): string {
  const { entity_type, canonical_identifier, canonical_identifier_type } = account;
  const email = canonical_identifier_type === 'email' ? canonical_identifier : '';
  return [capitalizeWords(entity_type), email].filter(Boolean).join(' · ');
}
