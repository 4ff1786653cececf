/*
 * Shows a message as its reader might get it, beside fields for trying other values. Typed values
 * go into one map, and subject and body are filled from it on each render, so both follow every
 * keystroke.
 */
import { useState } from 'react';
import { TextField } from '../../ui';
import type { CampaignChannel } from '../data/records';
import { renderPreview, SAMPLES } from '../data/variables';
import { EmailPreview } from '../editor';
import styles from './email-template-editor.module.css';

interface Props {
  channel: CampaignChannel;
  subject: string;
  body: string;
  variables: string[];
}

/** A message with values in place of its merge fields, which one can change. */
export function TemplatePreview({ channel, subject, body, variables }: Props) {
  // Holds only what was typed. An emptied field keeps its '' here, and as ?? passes over only null
  // and undefined, the sample does not come back.
  const [overrides, setOverrides] = useState<ReadonlyMap<string, string>>(new Map());
  const fill = (text: string) => renderPreview(text, variables, overrides);
  return (
    <>
      {variables.length > 0 && (
        <fieldset className={styles.values}>
          <legend>Preview values</legend>
          {variables.map((name) => {
            // Samples are looked up in lower case, overrides under the name as written: FirstName
            // finds the sample for firstname but keeps its own typed value.
            const sample = SAMPLES.get(name.toLowerCase());
            return (
              <TextField
                key={name}
                label={`{{${name}}}`}
                placeholder={sample ?? name}
                value={overrides.get(name) ?? sample ?? ''}
                onChange={(text) => setOverrides(new Map(overrides).set(name, text))}
              />
            );
          })}
        </fieldset>
      )}
      {channel === 'email' && (
        <>
          <p className={styles.caption}>Subject</p>
          <p className={styles.subject}>{fill(subject) || '—'}</p>
        </>
      )}
      <p className={styles.caption}>Body</p>
      <div className={styles.paper}>
        {channel === 'email' && body ? (
          <EmailPreview html={fill(body)} />
        ) : (
          <p className={styles.plain}>{fill(body) || '—'}</p>
        )}
      </div>
    </>
  );
}
