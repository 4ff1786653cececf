/*
 * Edits a message template, new or existing, with a preview on a second tab. Channel, subject and
 * body live in one draft, which the fields, the insert chips and the preview share; the name is
 * kept apart. Merge fields are tidied on the way to the preview, the list of detected variables
 * and the request, while the inputs keep the text as typed. Saving builds the request from the
 * current draft and passes the template's id to the caller.
 */
import { useRef, useState } from 'react';
import { errorText } from '../../app/friendly-errors';
import { Banner, Button, FieldLabel, Tabs, TextArea, TextField } from '../../ui';
import panel from '../campaigns-panel.module.css';
import { ChannelChoice } from '../channel-choice';
import { useSaveTemplate } from '../data/queries';
import type { CampaignChannel, EmailTemplate } from '../data/records';
import { extractVariables, MERGE_VARS, tidyFields } from '../data/variables';
import { RichTextEditor, type RichTextHandle } from '../editor';
import styles from './email-template-editor.module.css';
import { TemplatePreview } from './template-preview';
import { UnrecognisedFields } from './unrecognised-fields';
import { useMessageDraft } from './use-message-draft';

const TABS = [
  { id: 'edit', label: 'Edit' },
  { id: 'preview', label: 'Preview' },
] as const;

interface Props {
  /** The template to change; a new one may begin with its channel alone. */
  template?: Partial<EmailTemplate>;
  /**
   * Gets the id of the saved template, also when the backend's answer holds no data.
   */
  onSaved: (templateId: string) => void;
  onCancel: () => void;
}

export function EmailTemplateEditor({ template, onSaved, onCancel }: Props) {
  const [name, setName] = useState(template?.name ?? '');
  const message = useMessageDraft(template?.channel ?? 'email', template);
  const [tab, setTab] = useState<(typeof TABS)[number]['id']>('edit');
  // Without an id there is no template to change yet, and the button says "Create template".
  const saving = useSaveTemplate(template?.id);
  const { channel, subject, body } = message;
  // Read from the tidied text, the same form that is previewed and sent, so the list matches what
  // will be saved.
  const variables = extractVariables(tidyFields(`${subject} ${body}`));
  const fields = useInsertion(message.change);

  // Both tabs stay mounted and are only hidden. Taking the fields out while previewing would lose
  // the cursor and empty the refs that the insertion relies on.
  return (
    <div className={styles.editor}>
      <div className={panel.content}>
        <Tabs label="Template" tabs={TABS} value={tab} onChange={setTab} />
        <div className={`${panel.form} ${styles.fields}`} hidden={tab !== 'edit'}>
          <TextField
            autoFocus
            label="Template name"
            placeholder="e.g. Cold Outreach V1"
            value={name}
            onChange={setName}
          />
          <ChannelChoice value={channel} onChange={message.setChannel} />
          <div>
            <p className={styles.caption}>Insert variable — click to add at cursor</p>
            <div className={styles.chips}>
              {MERGE_VARS.map(({ key, label }) => (
                <button
                  key={key}
                  type="button"
                  title={`Insert {{${key}}}`}
                  aria-label={`Insert ${label} variable`}
                  onClick={() => fields.insertVariable(key)}
                >{`{{${key}}}`}</button>
              ))}
            </div>
          </div>
          {channel === 'email' && (
            <TextField
              ref={fields.subject}
              label="Subject"
              placeholder="e.g. Quick question about {{company}}"
              value={subject}
              onChange={(text) => message.change({ subject: text })}
              onFocus={() => fields.used('subject')}
            />
          )}
          {channel === 'email' ? (
            <div>
              <FieldLabel>Body</FieldLabel>
              <RichTextEditor
                ref={fields.editor}
                label="Body"
                minHeight={220}
                placeholder="Hi {{first_name}}, I noticed that {{company}} is..."
                value={body}
                onChange={(html) => message.change({ body: html })}
                onFocus={() => fields.used('body')}
              />
            </div>
          ) : (
            <TextArea
              ref={fields.plainBody}
              label="Body"
              rows={10}
              placeholder="Hi {{first_name}}, I came across {{company}} and wanted to connect..."
              value={body}
              onChange={(text) => message.change({ body: text })}
              onFocus={() => fields.used('body')}
            />
          )}
          {variables.length > 0 && (
            <div>
              <p className={styles.caption}>Detected in template</p>
              <div className={styles.detected}>
                {variables.map((variable) => (
                  <code key={variable}>{`{{${variable}}}`}</code>
                ))}
              </div>
              <p className={styles.caption}>
                These will be replaced with recipient data when sent.
              </p>
            </div>
          )}
          <UnrecognisedFields text={`${subject} ${body}`} />
        </div>
        {/* Kept like the fields: with the values that one has tried. */}
        <div className={styles.fields} hidden={tab !== 'preview'}>
          <TemplatePreview
            channel={channel}
            subject={tidyFields(subject)}
            body={tidyFields(body)}
            variables={variables}
          />
        </div>
      </div>
      <footer className={panel.foot}>
        {saving.isError && (
          <Banner tone="error">{errorText(saving.error, 'Failed to save')}</Banner>
        )}
        <div className={styles.actions}>
          <Button onClick={onCancel}>Cancel</Button>
          <Button
            variant="primary"
            disabled={!name.trim()}
            busy={saving.isPending && 'Saving…'}
            onClick={() =>
              saving.mutate(templateRequest(name, channel, subject, body), { onSuccess: onSaved })
            }
          >
            {template?.id ? 'Save changes' : 'Create template'}
          </Button>
        </div>
      </footer>
    </div>
  );
}

/**
 * Turns the draft into what is sent to the backend. A subject exists only for e-mail: for
 * 'linkedin' it is null even if the draft still holds one, and an e-mail subject of spaces alone
 * becomes null too. The name is trimmed but not checked here; the button stays disabled while it
 * is blank.
 */
export function templateRequest(
  name: string,
  channel: CampaignChannel,
  subject: string,
  body: string,
) {
  return {
    name: name.trim(),
    subject: channel === 'email' ? tidyFields(subject).trim() || null : null,
    body: tidyFields(body).trim(),
    channel,
  };
}

/** Puts merge fields where one has last been writing. */
function useInsertion(change: (changes: { subject?: string; body?: string }) => void) {
  // React fills these refs only while their element is mounted. E-mail has the subject and the
  // rich editor, other channels the plain body, so a null ref tells which fields are there.
  const subject = useRef<HTMLInputElement>(null);
  const plainBody = useRef<HTMLTextAreaElement>(null);
  const editor = useRef<RichTextHandle>(null);
  // Remembered because a click on a chip can take the focus out of the field before the insertion
  // runs. A ref is enough, as nothing on screen depends on it. Before any field has been used, the
  // body is the target.
  const last = useRef<'subject' | 'body'>('body');

  const insertVariable = (key: string) => {
    // The last field may be a subject that has gone since, after a change from e-mail to another
    // channel. Its ref is null then, and the insertion goes to the body.
    const isSubject = last.current === 'subject' && subject.current;
    // The rich editor places the variable itself; cutting and joining text as below works only for
    // plain fields.
    if (!isSubject && editor.current) return editor.current.insertVariable(key);
    const field = isSubject ? subject.current : plainBody.current;
    if (!field) return;
    const tag = `{{${key}}}`;
    const { value } = field;
    // The selection is replaced, or the tag goes in at the cursor if nothing is selected. In "Hi
    // you" with "you" selected (3 to 6), the key name gives "Hi {{name}}". Where the field reports
    // no selection, the tag goes to the end.
    const start = field.selectionStart ?? value.length;
    const end = field.selectionEnd ?? value.length;
    const text = value.slice(0, start) + tag + value.slice(end);
    // The draft owns the text, so the change goes there and reaches the field with the next
    // render.
    change(isSubject ? { subject: text } : { body: text });
    // Once the field shows the new text.
    requestAnimationFrame(() => {
      // Brings the focus back from the chip and puts the cursor behind the tag, in the example at
      // 3 + 8 = 11. Done at once, the position would be cut to the old length of 6.
      field.focus();
      field.setSelectionRange(start + tag.length, start + tag.length);
    });
  };
  // Each field reports here when it gets the focus; one that does not would never be chosen as the
  // target.
  const used = (field: typeof last.current) => {
    last.current = field;
  };
  return { subject, plainBody, editor, used, insertVariable };
}
