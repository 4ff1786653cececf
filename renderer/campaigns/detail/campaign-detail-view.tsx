/*
 * Shows one campaign with its header, figures and recipients, and lets the user enroll people,
 * send a test or delete it. The outer component owns the section and its focus, while the inner
 * one loads the campaign, the templates and those who wait for a message. Until a campaign is
 * there, it shows loading or a reason with a way to try again. After that, the text is worked out
 * from campaign and templates, and its merge fields go to the header, the list and the test
 * dialog. Enrolling takes the place of the recipient list, and one state decides which dialog is
 * open.
 */
import { CircleAlert, Plus, X } from 'lucide-react';
import { useRef, useState } from 'react';
import { errorText, isTechnicalError } from '../../app/friendly-errors';
import { useIsHere } from '../../app/late-answers';
import {
  Badge,
  Button,
  ConfirmDialog,
  EmptyState,
  Loading,
  PanelHeader,
  QueryView,
  useFocusInside,
} from '../../ui';
import panel from '../campaigns-panel.module.css';
import { useCampaignDetail, useWaiting } from '../data/detail';
import { useDeleteCampaign, useEmailTemplates } from '../data/queries';
import type { Campaign } from '../data/records';
import {
  campaignVariables,
  effectiveContent,
  findUnrecognised,
  needsTemplate,
} from '../data/variables';
import { EnrollPanel } from '../enroll/enroll-panel';
import { TestSendModal } from '../test-send-modal';
import styles from './campaign-detail-view.module.css';
import { CampaignHeader } from './campaign-header';
import { RecipientList } from './recipient-list';
import { StatsStrip } from './stats-strip';

interface Props {
  campaignId: string;
  onBack: (() => void) | undefined;
  onDeleted: () => void;
  onClose: (() => void) | undefined;
}

/** One campaign. Give it the id as its key: nothing of one may last into the next. */
export function CampaignDetailView(props: Props) {
  // tabIndex −1 lets a script focus the section without making it a stop for the Tab key. Whether
  // there is a way back is passed on to the focus hook.
  const view = useRef<HTMLElement>(null);
  useFocusInside(view, props.onBack !== undefined);
  return (
    <section ref={view} className={panel.view} tabIndex={-1} aria-label="Campaign">
      <Detail {...props} />
    </section>
  );
}

/**
 * All hooks stand above the early return for a missing campaign, since React needs the same hooks
 * in the same order at each render.
 */
function Detail({ campaignId, onBack, onDeleted, onClose }: Props) {
  const query = useCampaignDetail(campaignId);
  const templateQuery = useEmailTemplates();
  // While the templates are missing the list is empty, so fields that stand in a template alone
  // are not yet among the variables.
  const { data: templates = [] } = templateQuery;
  const [isEnrolling, setIsEnrolling] = useState(false);
  // One value for both dialogs, so they can't be open together.
  const [dialog, setDialog] = useState<'delete' | 'test'>();
  const [isRefreshing, setIsRefreshing] = useState(false);
  // A deletion may be answered after the user has moved on. onDeleted is passed on only if this
  // still says that the view is here.
  const isHere = useIsHere();
  // The status is undefined until the campaign has loaded; the hook has to cope with that.
  const waiting = useWaiting(campaignId, query.data?.campaign?.status);
  const { campaign, stats, recipients = [], recipientTotal = 0 } = query.data ?? {};

  // Data without a campaign ends here too, not just a failed request. With campaign data at hand,
  // a later failure doesn't replace the whole view.
  if (!campaign) {
    return (
      <>
        <PanelHeader title="Campaign" onBack={onBack} />
        {query.isFetching ? (
          <Loading label="Loading…" />
        ) : (
          <EmptyState
            icon={CircleAlert}
            title="Something went wrong"
            text={whyMissing(query.error)}
          >
            <Button onClick={() => void query.refetch()}>Try again</Button>
            {onBack && <Button onClick={onBack}>Back</Button>}
          </EmptyState>
        )}
      </>
    );
  }

  const variables = campaignVariables(campaign, templates);
  // Subject and body are what would really be sent, the template's parts included, so malformed
  // fields in a template are reported as well.
  const { subject, body } = effectiveContent(campaign, templates);
  // A flag of its own, set by the refresh button alone, so polling in the background doesn't show
  // as refreshing. If the query for those who wait is disabled, false goes into Promise.all, which
  // lets plain values through.
  const refresh = async () => {
    setIsRefreshing(true);
    await Promise.all([query.refetch(), waiting.isEnabled && waiting.refetch()]);
    setIsRefreshing(false);
  };
  // Enrolling waits for the templates only if a part of the message stands there. An email with a
  // template, a body and no subject has to wait; one with both, or without a template, gets the
  // templates known so far and no error, so a failed request for them can't block it.
  return (
    <>
      <CampaignHeader
        campaign={campaign}
        recipientTotal={recipientTotal}
        waiting={waiting}
        variables={variables}
        unrecognised={findUnrecognised(`${subject} ${body}`)}
        onBack={onBack}
        onClose={onClose}
        onDeleteClick={() => setDialog('delete')}
        onTestSendClick={() => setDialog('test')}
      />
      <StatsStrip
        channel={campaign.channel}
        stats={stats}
        isRefreshing={isRefreshing}
        onRefresh={() => void refresh()}
      />
      <div className={panel.content}>
        <header className={styles.bar}>
          <h2>Recipients</h2>
          {recipientTotal > 0 && <Badge>{recipientTotal.toLocaleString('en-US')}</Badge>}
          <Button
            size="sm"
            variant={isEnrolling ? 'secondary' : 'primary'}
            onClick={() => setIsEnrolling(!isEnrolling)}
          >
            {isEnrolling ? <X size={14} aria-hidden /> : <Plus size={14} aria-hidden />}
            {isEnrolling ? 'Cancel' : 'Enroll'}
          </Button>
        </header>
        <QueryView query={query}>
          {() =>
            isEnrolling ? (
              // Without its template nobody knows what the message needs of a recipient.
              <QueryView
                query={
                  needsTemplate(campaign)
                    ? templateQuery
                    : { ...templateQuery, data: templates, error: null }
                }
                failure="The campaign’s message could not be loaded"
              >
                {(known) => (
                  <EnrollPanel
                    campaign={campaign}
                    templates={known}
                    onEnrolled={() => setIsEnrolling(false)}
                  />
                )}
              </QueryView>
            ) : (
              <RecipientList
                campaign={campaign}
                recipients={recipients}
                recipientTotal={recipientTotal}
                allTemplateVars={variables}
              />
            )
          }
        </QueryView>
      </div>
      {dialog === 'delete' && (
        <DeleteDialog
          campaign={campaign}
          onCancel={() => setDialog(undefined)}
          onDeleted={() => isHere.current && onDeleted()}
        />
      )}
      {dialog === 'test' && (
        <TestSendModal
          campaign={campaign}
          templateVars={variables}
          onClose={() => setDialog(undefined)}
        />
      )}
    </>
  );
}

/**
 * No error means that the request went through but brought no campaign. Technical errors get a
 * general sentence, others their own text.
 */
function whyMissing(error: Error | null): string {
  if (!error) return 'We couldn’t find this campaign. It may have been deleted.';
  return isTechnicalError(error)
    ? 'We couldn’t load this campaign. Check your connection and try again.'
    : errorText(error);
}

interface DeleteProps {
  campaign: Campaign;
  onCancel: () => void;
  onDeleted: () => void;
}

/**
 * Mounted only while it is open, so each opening starts with a new useDeleteCampaign. Closing it
 * doesn't take back a request that is under way.
 */
function DeleteDialog({ campaign, onCancel, onDeleted }: DeleteProps) {
  // An old error is hidden while a new attempt is pending; the dialog then shows "Deleting…"
  // instead.
  const remove = useDeleteCampaign(onDeleted);
  return (
    <ConfirmDialog
      open
      danger
      title="Delete campaign?"
      confirmLabel="Delete"
      busy={remove.isPending && 'Deleting…'}
      error={remove.isError && !remove.isPending ? errorText(remove.error) : null}
      onCancel={onCancel}
      onConfirm={() => remove.mutate(campaign)}
    >
      This will permanently delete "{campaign.name}" and all its recipients.
    </ConfirmDialog>
  );
}
