/*
 * Asks for the fields that a recipient lacks and saves them in one request. The fields are settled
 * when the form opens; what is typed gathers in a map by field name, and saving turns that map
 * into a request without the blank ones. The form closes after a successful save. After a failed
 * one it stays, with the typed text and the error.
 */
import { useEffect, useRef, useState } from 'react';
import { errorText } from '../../app/friendly-errors';
import { Banner, Button, TextField } from '../../ui';
import { type RecipientUpdateRequest, useRepair } from '../data/detail';
import type { Campaign, CampaignRecipient } from '../data/records';
import type { PrimaryField } from '../data/variables';
import styles from './recipient-list.module.css';

interface Props {
  id: string;
  campaign: Campaign;
  recipient: CampaignRecipient;
  missingVars: string[];
  missingPrimary: PrimaryField | undefined;
  onClose: () => void;
}

/**
 * Shown as placeholders only. They never enter the typed values, so an untouched field sends
 * nothing.
 */
const SAMPLES = { email: 'name@company.com', linkedin_url: 'https://www.linkedin.com/in/name' };

/** Takes what a recipient lacks to get the message as it was meant. */
export function RepairForm({
  id,
  campaign,
  recipient,
  missingVars,
  missingPrimary,
  onClose,
}: Props) {
  // What is missing is fixed while one types: a row that changes meanwhile takes no field away.
  const [fields] = useState({ missingVars, missingPrimary });
  // Holds just the fields that were typed in, the primary one and the variables alike; one that
  // isn't in it reads as empty.
  const [values, setValues] = useState<ReadonlyMap<string, string>>(new Map());
  const field = (name: string) => ({
    value: values.get(name) ?? '',
    // A new map each time, because React skips the render when it is given the same object again.
    onChange: (text: string) => setValues(new Map(values).set(name, text)),
  });
  const form = useRef<HTMLDivElement>(null);
  // Brings a form that opens beyond the visible edge into view; "nearest" doesn't scroll when it
  // is already there. The void keeps the effect from returning a value, which React would take for
  // a cleanup.
  useEffect(() => void form.current?.scrollIntoView({ block: 'nearest' }), []);
  const repair = useRepair(campaign, recipient);
  const save = () => {
    const changes = repairRequest(fields.missingVars, fields.missingPrimary, values);
    repair.mutate(changes, { onSuccess: onClose });
  };

  return (
    <div ref={form} id={id} className={styles.repair}>
      <h3>Fix missing fields</h3>
      {fields.missingPrimary && (
        <TextField
          autoFocus
          label={`${fields.missingPrimary} *`}
          type={fields.missingPrimary === 'email' ? 'email' : 'url'}
          placeholder={SAMPLES[fields.missingPrimary]}
          {...field(fields.missingPrimary)}
        />
      )}
      {fields.missingVars.map((name) => (
        <TextField key={name} label={`{{${name}}}`} placeholder={name} {...field(name)} />
      ))}
      {repair.isError && <Banner tone="error">{errorText(repair.error)}</Banner>}
      <footer>
        <Button size="sm" disabled={repair.isPending} onClick={onClose}>
          Cancel
        </Button>
        <Button size="sm" variant="primary" busy={repair.isPending && 'Saving…'} onClick={save}>
          Save
        </Button>
      </footer>
    </div>
  );
}

/** What was typed, without blanks around it; what was left blank is not sent. */
export function repairRequest(
  missingVars: string[],
  missingPrimary: PrimaryField | undefined,
  values: ReadonlyMap<string, string>,
): RecipientUpdateRequest {
  const typed = (name: string) => values.get(name)?.trim() ?? '';
  // A blank variable yields an empty list, which flatMap drops. With role typed as " CTO " and
  // city as "  ", metadata is { role: 'CTO' }.
  const metadata = Object.fromEntries(
    missingVars.flatMap((name) => (typed(name) ? [[name, typed(name)]] : [])),
  );
  // Spreading false, undefined or an empty string adds no key, so a field that wasn't filled in is
  // absent from the request rather than sent empty. With nothing typed the result is {}.
  return {
    ...(missingPrimary && typed(missingPrimary) && { [missingPrimary]: typed(missingPrimary) }),
    ...(Object.keys(metadata).length > 0 && { metadata }),
  };
}
