/*
 * Collects the fields of a new event, sends them to the backend and tells the parent when the
 * event begins. Checks of the form and refusals by the backend end in the same error banner, as
 * both are thrown within the mutation. If the refusal is about write access, the banner also
 * offers to ask for that consent, and the outcome of the consent then clears or replaces the
 * error. The fields keep their values throughout, so the user can try again.
 */
import { useEffect, useRef, useState } from 'react';
import { z } from 'zod';
import { BackendRefusal } from '../../../bridge/shared/backend-refusal';
import { errorText } from '../../app/friendly-errors';
import { useTellingMutation } from '../../app/late-answers';
import { createCalendarEvent } from '../../app/rest';
import { reader } from '../../app/tolerant';
import { dateText } from '../../app/words';
import { useGoogleConsent } from '../../settings';
import { Banner, Button, TextField, useFocusInside } from '../../ui';
import { type NewEvent, proposeEvent, toRequest } from './new-event';
import styles from './quick-add-event.module.css';

/**
 * An answer that can't be read becomes undefined instead of an error, because by then the event
 * has been created and must not be reported as failed. A numeric id such as 42 becomes "42", as in
 * the list of events.
 */
const idIn = reader(
  z
    .object({ id: z.coerce.string() })
    .transform(({ id }) => id)
    .optional()
    .catch(undefined),
);

const DAY_AND_TIME = { month: 'long', day: 'numeric', hour: 'numeric', minute: '2-digit' } as const;

interface Props {
  /** Told when the event begins, and its id if the backend says that. */
  onCreated: (start: string, id?: string) => void;
  onCancel: () => void;
}

/** A small form that adds an event to the user's calendar. */
export function QuickAddEvent({ onCreated, onCancel }: Props) {
  // Proposed once, at the first render, so later renders don't overwrite what was typed. At 14:20
  // it is 15:00 to 15:30.
  const [event, setEvent] = useState(() => proposeEvent(new Date()));
  const [error, setError] = useState('');
  const [needsAccess, setNeedsAccess] = useState(false);
  const form = useRef<HTMLElement>(null);
  const consent = useGoogleConsent('calendar');
  useFocusInside(form, true);
  // The title is the first input, so typing can begin there at once.
  useEffect(() => form.current?.querySelector('input')?.focus(), []);

  const { outcome } = consent;
  // After a failed consent needsAccess stays set, so the banner shows the new error and still
  // offers the button.
  useEffect(() => {
    if (outcome?.kind === 'connected') setError('');
    if (outcome?.kind === 'failed') setError(outcome.error);
  }, [outcome]);

  const creation = useTellingMutation({
    mutationFn: async (event: NewEvent) => {
      // Throws on an empty title or an end that isn't after the start, before anything is sent;
      // onError then shows the message.
      const request = toRequest(event);
      // The start is passed on as the moment that was sent, not as the form's local text.
      return { start: request.start, id: idIn(await createCalendarEvent(request)) };
    },
    notDone: ({ title, date, start }) =>
      `“${title}” on ${dateText(`${date}T${start}`, DAY_AND_TIME)} is not in your calendar.`,
    onMutate: () => setError(''),
    onSuccess: ({ start, id }) => onCreated(start, id),
    onError: (error) => {
      const isForbidden = error instanceof BackendRefusal && error.status === 403;
      // Errors of other kinds carry no status to check, so their message is searched too.
      const isRefused = isForbidden || /write access|403/.test(error.message);
      // Set on each failure, so a later one of another kind takes the button away again.
      setNeedsAccess(isRefused);
      setError(
        isRefused
          ? 'Write access required to create events.'
          : errorText(error, 'Failed to create event'),
      );
    },
  });
  const create = () => {
    // Enter in the title gets here without the button, whose busy state therefore can't prevent a
    // second event.
    if (!creation.isPending) creation.mutate(event);
  };
  const field = (name: keyof NewEvent) => ({
    value: event[name],
    onChange: (text: string) => setEvent({ ...event, [name]: text }),
  });

  return (
    <section ref={form} className={styles.form} aria-label="New event">
      {error && (
        <Banner
          tone="error"
          action={
            needsAccess && (
              <Button
                size="sm"
                busy={consent.isPending && 'Upgrading…'}
                onClick={() => consent.connect({ upgradeScope: true })}
              >
                Grant Write Access
              </Button>
            )
          }
        >
          {error}
        </Banner>
      )}
      <TextField
        placeholder="Event title"
        {...field('title')}
        onKeyDown={(key) => {
          // Also while the button can't be pressed: then one reads why.
          if (key.key === 'Enter' && !key.shiftKey && !key.nativeEvent.isComposing) create();
        }}
      />
      <div className={styles.times}>
        <TextField type="date" aria-label="Date" {...field('date')} />
        <TextField type="time" aria-label="Start time" {...field('start')} />
        <span aria-hidden>—</span>
        <TextField type="time" aria-label="End time" {...field('end')} />
      </div>
      <TextField placeholder="Description (optional)" {...field('description')} />
      <div className={styles.actions}>
        <Button size="sm" onClick={onCancel}>
          Cancel
        </Button>
        <Button
          size="sm"
          variant="primary"
          disabled={!event.title.trim()}
          busy={creation.isPending && 'Creating…'}
          onClick={create}
        >
          Create Event
        </Button>
      </div>
    </section>
  );
}
