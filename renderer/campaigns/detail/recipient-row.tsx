/*
 * Shows one recipient with its address, status and day of enrolment, and the buttons that its
 * status permits. What it lacks for the campaign's message is worked out on each render; that
 * decides the warning marker, the mark on the address and the fields of the repair form. The row
 * keeps no state of its own: whether its form is open comes from the list, and its requests go
 * through actions shared with the other rows.
 */
import { RotateCw, TriangleAlert, X } from 'lucide-react';
import { useId } from 'react';
import { shortDay } from '../../app/relative-time';
import { Badge, IconButton } from '../../ui';
import type { useRecipientActions } from '../data/detail';
import type { Campaign, CampaignRecipient } from '../data/records';
import { missingOf } from '../data/variables';
import { recipientTone } from '../data/vocabulary';
import styles from './recipient-list.module.css';
import { RepairForm } from './repair-form';

interface Props {
  campaign: Campaign;
  recipient: CampaignRecipient;
  allTemplateVars: string[];
  actions: ReturnType<typeof useRecipientActions>;
  /**
   * Not enough by itself: the form also needs something to be missing, so it goes away once
   * nothing is.
   */
  isFixOpen: boolean;
  onToggleFix: (isOpen: boolean) => void;
}

export function RecipientRow({
  campaign,
  recipient,
  allTemplateVars,
  actions,
  isFixOpen,
  onToggleFix,
}: Props) {
  const { id, name, email, linkedin_url, title, company, status, last_error } = recipient;
  // Ties the warning button to its form for screen readers. The button names it only while the
  // form is open, as the id is on no element otherwise.
  const formId = useId();
  const missing = missingOf(campaign, allTemplateVars, recipient);
  // Either kind of gap raises the marker. A missing primary field gives it the error tone, missing
  // variables alone the warning tone.
  const hasWarning = missing.primary !== undefined || missing.variables.length > 0;
  // Lacking the primary field email and the variables city and role, this reads "Missing email ·
  // Missing: city, role". A part that doesn't apply is falsy and is filtered out, so no stray
  // separator is left.
  const warning = [
    missing.primary && `Missing ${missing.primary}`,
    missing.variables.length > 0 && `Missing: ${missing.variables.join(', ')}`,
  ]
    .filter(Boolean)
    .join(' · ');
  // Uses || so that an empty name falls through like a null one. It also goes into the buttons'
  // labels, which tells the rows apart for screen readers.
  const who = name || email || linkedin_url;
  const { remove, retry, reEnroll } = actions;
  // The mutations are shared by all rows, so being pending isn't enough: their variables hold the
  // recipient that was passed to mutate, and only the row with that id shows as busy.
  const isBusy = [retry, reEnroll].some((one) => one.isPending && one.variables.id === id);

  return (
    <li className={styles.row}>
      <div className={styles.line}>
        <div className={styles.words}>
          <strong>{who}</strong>
          <span title={(status === 'failed' && last_error) || undefined}>
            <Badge tone={recipientTone(status)}>{status}</Badge>
          </span>
          <p className={missing.primary && styles.wrong}>
            {addressOf(campaign, recipient, missing.primary !== undefined)}
          </p>
          {(title || company) && <p>{[title, company].filter(Boolean).join(' · ')}</p>}
        </div>
        <div className={styles.actions}>
          {['failed', 'bounced'].includes(status) && (
            <IconButton
              label="Retry"
              aria-label={`Retry ${who}`}
              busy={isBusy}
              onClick={() => retry.mutate(recipient)}
            >
              <RotateCw />
            </IconButton>
          )}
          {status === 'completed' ? (
            <IconButton
              label="Re-enroll"
              aria-label={`Re-enroll ${who}`}
              className={styles.again}
              busy={isBusy}
              onClick={() => reEnroll.mutate(recipient)}
            >
              <RotateCw />
            </IconButton>
          ) : (
            <IconButton
              label="Remove"
              aria-label={`Remove ${who}`}
              className={styles.remove}
              onClick={() => remove.mutate(recipient)}
            >
              <X />
            </IconButton>
          )}
        </div>
        {hasWarning ? (
          <IconButton
            label={warning}
            aria-expanded={isFixOpen}
            aria-controls={isFixOpen ? formId : undefined}
            className={styles.marker}
            data-tone={missing.primary ? 'error' : 'warning'}
            onClick={() => onToggleFix(!isFixOpen)}
          >
            <TriangleAlert />
          </IconButton>
        ) : (
          // Or "Remove" would come to where one has just pressed.
          <span className={styles.noMarker} />
        )}
        <time>{shortDay(recipient.enrolled_at)}</time>
      </div>
      {hasWarning && isFixOpen && (
        <RepairForm
          id={formId}
          campaign={campaign}
          recipient={recipient}
          missingVars={missing.variables}
          missingPrimary={missing.primary}
          onClose={() => onToggleFix(false)}
        />
      )}
    </li>
  );
}

/**
 * The line under the name. For LinkedIn only an absent address is marked and isWrong has no say;
 * for e-mail, an address that is there but counts as missing is shown with the mark, as in "⚠
 * ada@", so that one sees what to correct.
 */
function addressOf(
  { channel }: Campaign,
  { email, linkedin_url }: CampaignRecipient,
  isWrong: boolean,
): string {
  if (channel === 'linkedin') return linkedin_url || '⚠ no LinkedIn URL';
  if (!email) return '⚠ no email';
  return isWrong ? `⚠ ${email}` : email;
}
