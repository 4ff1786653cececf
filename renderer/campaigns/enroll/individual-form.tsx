/*
 * Takes the details of one person and enrols them in the campaign. The text of all fields lives in
 * one map keyed by field name, which goes whole into the request. Which field comes first and must
 * be filled depends on the campaign; the others may stay empty.
 */
import { useState } from 'react';
import { errorText } from '../../app/friendly-errors';
import { Banner, Button, TextField } from '../../ui';
import { individualRequest, useEnrollIndividual } from '../data/enrolment';
import type { Campaign } from '../data/records';
import { furtherVariables, primaryFieldOf } from '../data/variables';
import styles from './enroll-panel.module.css';
import { RunningHint } from './running-hint';

interface Props {
  campaign: Campaign;
  variables: string[];
  onEnrolled: () => void;
}

/** Adds one person by hand. */
export function IndividualForm({ campaign, variables, onEnrolled }: Props) {
  // A field nobody has typed in has no entry and reads as ''.
  const [values, setValues] = useState<ReadonlyMap<string, string>>(new Map());
  const enrolment = useEnrollIndividual(campaign);
  const primary = primaryFieldOf(campaign);
  // Binds an input to its entry in the map, ready to be spread into a TextField. The name is also
  // the key under which the request finds the value.
  const field = (name: string) => ({
    value: values.get(name) ?? '',
    // Copies the map, as React needs a new object to notice the change.
    onChange: (text: string) => setValues(new Map(values).set(name, text)),
  });
  // The values are kept on failure, so the same person can be sent again.
  const add = () => {
    const request = individualRequest(campaign, variables, values);
    enrolment.mutate(request, { onSuccess: onEnrolled });
  };

  // The button looks at the entry named by primary, so the first input must write to that very
  // name. An address of spaces alone counts as empty.
  return (
    <div className={styles.individual}>
      {primary === 'email' ? (
        <TextField type="email" placeholder="Email address *" {...field('email')} />
      ) : (
        <TextField type="url" placeholder="LinkedIn profile URL *" {...field('linkedin_url')} />
      )}
      <div className={styles.pair}>
        <TextField placeholder="Name" {...field('name')} />
        <TextField placeholder="Company" {...field('company')} />
      </div>
      <TextField placeholder="Job title" {...field('title')} />
      {furtherVariables(campaign, variables).map((name) => (
        <TextField key={name} placeholder={`{{${name}}}`} {...field(name)} />
      ))}
      <RunningHint campaign={campaign} />
      <Button
        variant="primary"
        size="lg"
        disabled={!values.get(primary)?.trim()}
        busy={enrolment.isPending && 'Adding…'}
        onClick={add}
      >
        Add recipient
      </Button>
      {enrolment.isError && (
        <Banner tone="error">{errorText(enrolment.error, 'Failed to add recipient')}</Banner>
      )}
    </div>
  );
}
