/*
 * Edits a copy of a campaign's schedule and stores it on request. Each field writes into one
 * draft; saving has the draft read and checked first, and only a schedule that comes out of that
 * is sent. The form closes when the request succeeds, and otherwise stays open with the draft as
 * it was and the reason above the fields.
 */
import { useState } from 'react';
import { errorText } from '../../app/friendly-errors';
import { Banner, Button, ChoicePills, Select, TextField, toggled } from '../../ui';
import { useSaveSchedule } from '../data/queries';
import type { Campaign } from '../data/records';
import { DAYS, readDraft, type ScheduleDraft, scheduleOf } from '../data/schedule';
import { timezoneOptions } from '../data/vocabulary';
import styles from './schedule-form.module.css';

interface Props {
  campaign: Campaign;
  onClose: () => void;
}

/** Changes when a campaign sends. Nothing is stored before "Save". */
export function ScheduleForm({ campaign, onClose }: Props) {
  // Taken once, when the form opens: a campaign that is refreshed meanwhile changes neither the
  // draft nor what it is read against. Its timezone also goes into the options, whatever is chosen
  // since.
  const [before] = useState(() => scheduleOf(campaign));
  // The limit is kept as text, 50 as "50", so that the field can be empty or half typed until it
  // is read.
  const [draft, setDraft] = useState<ScheduleDraft>({
    ...before,
    daily_limit: String(before.daily_limit),
  });
  const [problem, setProblem] = useState<string>();
  const save = useSaveSchedule(campaign);

  // Any edit takes back the complaint about the draft, which may no longer hold. The error of a
  // failed save isn't touched here.
  const change = (changes: Partial<ScheduleDraft>) => {
    setDraft({ ...draft, ...changes });
    setProblem(undefined);
  };
  // The reading gives either a problem or a schedule, and the check for the key tells which. A
  // problem ends it before any request, and the banner prefers it to an older save error.
  const submit = () => {
    const read = readDraft(draft, before);
    if ('problem' in read) setProblem(read.problem);
    else save.mutate(read.schedule, { onSuccess: onClose });
  };

  return (
    <section className={styles.form} aria-label="Edit Schedule">
      <header>
        <h2>Edit Schedule</h2>
        <Button size="sm" disabled={save.isPending} onClick={onClose}>
          Cancel
        </Button>
        <Button size="sm" variant="primary" busy={save.isPending && 'Saving…'} onClick={submit}>
          Save
        </Button>
      </header>
      {(problem || save.isError) && (
        <Banner tone="error">{problem ?? errorText(save.error)}</Banner>
      )}
      <ChoicePills
        label="Send days"
        options={DAYS}
        chosen={draft.send_days}
        onToggle={(day) => change({ send_days: toggled(draft.send_days, day) })}
      />
      <div className={styles.fields}>
        <TextField
          label="From"
          type="time"
          value={draft.send_window_start}
          onChange={(send_window_start) => change({ send_window_start })}
        />
        <TextField
          label="To"
          type="time"
          value={draft.send_window_end}
          onChange={(send_window_end) => change({ send_window_end })}
        />
        <TextField
          label="Daily limit"
          inputMode="numeric"
          value={draft.daily_limit}
          onChange={(daily_limit) => change({ daily_limit })}
        />
        <Select
          label="Timezone"
          value={draft.timezone}
          options={timezoneOptions(before.timezone)}
          onChange={(timezone) => change({ timezone })}
        />
      </div>
    </section>
  );
}
