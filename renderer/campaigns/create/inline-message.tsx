/*
 * Edits the message in the form its channel takes: a subject and rich text for email, a single
 * plain text area for LinkedIn. Each field reports only its own part through the draft's `change`,
 * and the new value comes back with the next render. Subject and body are then checked together
 * for unrecognised fields, with a blank between them so that the end of one and the start of the
 * other do not run into one placeholder.
 */
import { FieldLabel, TextArea, TextField } from '../../ui';
import panel from '../campaigns-panel.module.css';
import { RichTextEditor } from '../editor';
import { UnrecognisedFields } from '../templates/unrecognised-fields';
import type { useMessageDraft } from '../templates/use-message-draft';
import styles from './campaign-creation-wizard.module.css';

/** A message for this campaign alone. */
export function InlineMessage({ message }: { message: ReturnType<typeof useMessageDraft> }) {
  // `body` is one field for both forms: HTML when it comes from the rich text editor, bare text
  // when it comes from the text area.
  const { channel, subject, body, change } = message;
  return (
    <div className={panel.form}>
      {channel === 'email' ? (
        <>
          <TextField
            autoFocus
            label="Subject *"
            placeholder="e.g. Quick question about {{company}}"
            value={subject}
            onChange={(text) => change({ subject: text })}
          />
          <div>
            <FieldLabel>Body</FieldLabel>
            <RichTextEditor
              label="Body"
              placeholder="Hi {{first_name}}, ..."
              value={body}
              onChange={(html) => change({ body: html })}
            />
          </div>
        </>
      ) : (
        <TextArea
          autoFocus
          label="Message"
          rows={6}
          placeholder={'Hi {{first_name}},\n\nI came across your profile…'}
          value={body}
          onChange={(text) => change({ body: text })}
        />
      )}
      <p className={styles.hint}>
        Use {'{{first_name}}'}, {'{{company}}'}, {'{{title}}'} for personalization.
      </p>
      <UnrecognisedFields text={`${subject} ${body}`} />
    </div>
  );
}
