/*
 * Asks for an address and for values of the merge fields, sends one test of the campaign and shows
 * the outcome in the same dialog. Submitting builds a request from both states and hands it to a
 * mutation, whose error or answer becomes a banner below the fields. An answer's text may hold a
 * web address, which is made a link only under certain conditions.
 */
import { useState } from 'react';
import { useWebsite } from '../app/external-urls';
import { errorText } from '../app/friendly-errors';
import { useTellingMutation } from '../app/late-answers';
import { testSendCampaign } from '../app/rest';
import { Banner, Button, Dialog, TextField } from '../ui';
import { type Campaign, readTestResult } from './data/records';
import styles from './test-send-modal.module.css';

interface Props {
  campaign: Campaign;
  /** The merge fields that may be given a value. */
  templateVars: string[];
  onClose: () => void;
}

/** Sends a campaign's e-mail to one address, to see how it arrives. */
export function TestSendModal({ campaign, templateVars, onClose }: Props) {
  const [address, setAddress] = useState('');
  // Has a key only for fields that were typed in; one that was emptied again stays as ''. Names
  // are looked up with Object.hasOwn, since a field called constructor would otherwise find what
  // every object inherits.
  const [values, setValues] = useState<Record<string, string>>({});
  // Failure has two forms: a rejected request ends in test.error, while an answer with success
  // false arrives as test.data. Each has its own banner.
  const test = useTellingMutation({
    mutationFn: async (request: { recipient_email: string; variable_values?: typeof values }) =>
      readTestResult(await testSendCampaign(campaign.id, request)),
    // Takes the address from the request itself, as the field may hold another one by now.
    notDone: ({ recipient_email }) =>
      `The test of “${campaign.name}” was not sent to ${recipient_email}.`,
  });
  // With no value typed, variable_values is left out altogether, because spreading false adds
  // nothing. An emptied field still counts as a key and is sent as ''.
  const send = () =>
    test.mutate({
      recipient_email: address.trim(),
      ...(Object.keys(values).length > 0 && { variable_values: values }),
    });

  return (
    <Dialog
      open
      title="Send Test Email"
      onClose={onClose}
      onSubmit={send}
      actions={
        <>
          <Button onClick={onClose}>Close</Button>
          <Button
            type="submit"
            variant="primary"
            aria-label="Send test email"
            disabled={!address.includes('@')}
            busy={test.isPending && 'Sending…'}
          >
            Send Test
          </Button>
        </>
      }
    >
      <div className={styles.form}>
        <TextField
          data-autofocus
          label="Send to"
          aria-label="Recipient email for test send"
          type="email"
          placeholder="you@company.com"
          value={address}
          onChange={setAddress}
        />
        {templateVars.length > 0 && <h3>Template variables</h3>}
        {templateVars.map((name) => (
          <TextField
            key={name}
            label={`{{${name}}}`}
            placeholder={`Value for ${name}`}
            value={Object.hasOwn(values, name) ? values[name] : ''}
            onChange={(text) => setValues({ ...values, [name]: text })}
            onKeyDown={(event) => {
              // One is still filling in the others, and the mail would be gone.
              if (event.key === 'Enter') event.preventDefault();
            }}
          />
        ))}
        {test.isError && (
          <Banner tone="error">
            {errorText(test.error, 'An error occurred. Check your Gmail connection.')}
          </Banner>
        )}
        {test.data && (
          <Banner tone={test.data.success ? 'success' : 'error'}>
            <Message>
              {test.data.message || (test.data.success ? 'Test email sent!' : 'Send failed')}
            </Message>
          </Banner>
        )}
      </div>
    </Dialog>
  );
}

/** The service may say where on its own website the mail can be read. */
function Message({ children }: { children: string }) {
  const website = useWebsite();
  // The lazy first group stops at the first address, which then runs to the next whitespace. The s
  // flag lets the text around it span several lines. Without a match all parts are undefined, and
  // the text is returned as it came.
  const [, before, address, after] = /^(.*?)(https?:\/\/\S+)(.*)$/s.exec(children) ?? [];
  if (!address || !website || !URL.canParse(address)) return children;
  // Scheme, host and port must all equal the website's; an address anywhere else stays plain text.
  if (new URL(address).origin !== new URL(website).origin) return children;
  return (
    <>
      {before}
      <a href={address} target="_blank" rel="noreferrer">
        {address}
      </a>
      {after}
    </>
  );
}
