/*
 * Lists the recipients loaded so far and fetches more on demand. One set of actions is created
 * here and shared by the rows, the failure banner and the load button, so a failure in a row is
 * told above the list. Which repair form is open is kept here too.
 */
import { Users } from 'lucide-react';
import { useState } from 'react';
import { errorText } from '../../app/friendly-errors';
import { Banner, Button, EmptyState } from '../../ui';
import { useRecipientActions } from '../data/detail';
import type { Campaign, CampaignRecipient } from '../data/records';
import styles from './recipient-list.module.css';
import { RecipientRow } from './recipient-row';

interface Props {
  campaign: Campaign;
  recipients: CampaignRecipient[];
  recipientTotal: number;
  /** The merge fields of the campaign's message. */
  allTemplateVars: string[];
}

export function RecipientList({ campaign, recipients, recipientTotal, allTemplateVars }: Props) {
  const actions = useRecipientActions(campaign);
  // One id for the whole list, so opening a second repair form closes the first. Undefined means
  // none is open.
  const [openFixId, setOpenFixId] = useState<string>();
  // With 120 in total and 50 loaded, the button offers 70 more and passes on 50, the count already
  // here. At 0 or below there is no button.
  const remaining = recipientTotal - recipients.length;

  // Asks the total, not the loaded rows: a total of 5 with none loaded still gets the load button.
  // The hooks stay above this return because React needs them in the same order on each render.
  if (recipientTotal === 0) {
    return (
      <EmptyState
        icon={Users}
        title="No recipients yet"
        text="Click Enroll to add recipients from a dataset or manually."
      />
    );
  }
  return (
    <>
      <LastFailure actions={actions} />
      <ul>
        {recipients.map((recipient) => (
          <RecipientRow
            key={recipient.id}
            campaign={campaign}
            recipient={recipient}
            allTemplateVars={allTemplateVars}
            actions={actions}
            isFixOpen={recipient.id === openFixId}
            onToggleFix={(isOpen) => setOpenFixId(isOpen ? recipient.id : undefined)}
          />
        ))}
      </ul>
      {remaining > 0 && (
        <Button
          className={styles.more}
          busy={actions.loadMore.isPending && 'Loading…'}
          onClick={() => actions.loadMore.mutate(recipients.length)}
        >
          Load more ({remaining.toLocaleString('en-US')} remaining)
        </Button>
      )}
    </>
  );
}

/** Why the latest thing that was asked for didn't happen. A repair tells that in its form. */
function LastFailure({ actions }: { actions: ReturnType<typeof useRecipientActions> }) {
  const { remove, retry, reEnroll, loadMore } = actions;
  // Newest first, and only that one counts: if a retry fails and a later removal succeeds, the
  // removal is the latest and the old failure is no longer shown. The array is made here, so
  // sorting it in place disturbs nothing.
  const [latest] = [remove, retry, reEnroll, loadMore].sort(
    (a, b) => b.submittedAt - a.submittedAt,
  );
  if (!latest?.isError) return null;
  return (
    <Banner tone="error" className={styles.failure}>
      {errorText(latest.error)}
    </Banner>
  );
}
