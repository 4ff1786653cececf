/*
 * Leads through the making of a campaign in two steps and sends a single create request at the
 * end. The fields live in the wizard and not in its steps, so the details can be unmounted and
 * come back filled in. The content step is mounted from the start and merely hidden, which keeps a
 * template that is being written there when the user goes back. Each render gathers the fields
 * into `content`, which `canCreate` judges and the mutation sends; the new campaign's id then goes
 * to `onComplete`.
 */
import { X } from 'lucide-react';
import { useRef, useState } from 'react';
import { errorText } from '../../app/friendly-errors';
import { Banner, Button, IconButton, PanelHeader, useFocusInside } from '../../ui';
import panel from '../campaigns-panel.module.css';
import { type ContentMode, canCreate } from '../data/create-request';
import { type useConnections, useCreateCampaign, useEmailTemplates } from '../data/queries';
import { EmailTemplateEditor } from '../templates/email-template-editor';
import { useMessageDraft } from '../templates/use-message-draft';
import styles from './campaign-creation-wizard.module.css';
import { ContentModes } from './content-modes';
import { DetailsStep } from './details-step';
import { InlineMessage } from './inline-message';
import { TemplateChoice } from './template-choice';

/**
 * The place in the list is the number of the step: 0 for the details, 1 for the content. The names
 * are also the keys of the dots, so no two may be alike.
 */
const CAMPAIGN_WIZARD_STEPS = ['Details', 'Content'];

interface Props {
  connections: ReturnType<typeof useConnections>;
  onComplete: (campaignId: string) => void;
  onBack: () => void;
  /**
   * Undefined where the head over both columns has the cross already; none is drawn here then.
   */
  onClose: (() => void) | undefined;
}

/** Makes a campaign: who it is for, then what it says. Nothing is sent yet. */
export function CampaignCreationWizard({ connections, onComplete, onBack, onClose }: Props) {
  const [step, setStep] = useState(0);
  const [name, setName] = useState('');
  const [description, setDescription] = useState('');
  // The channel picked among the details is part of this draft, next to subject and body, and
  // starts as email.
  const message = useMessageDraft('email');
  const [mode, setMode] = useState<ContentMode>('template');
  const [templateId, setTemplateId] = useState('');
  const [isWritingTemplate, setIsWritingTemplate] = useState(false);
  const templates = useEmailTemplates();
  const view = useRef<HTMLElement>(null);
  useFocusInside(view, true);
  const creation = useCreateCampaign();

  const { channel, subject, body } = message;
  // Empty until the templates have loaded, which leaves the template below, and its id in
  // `content`, undefined.
  const matching = templates.data?.filter((one) => one.channel === channel) ?? [];
  // A chosen id that is not among the channel's templates gives way to the first of them. Say A is
  // for email and B for LinkedIn: with A chosen, a switch to LinkedIn yields B, and a switch back
  // yields A again, because `templateId` itself was never changed.
  const template = matching.find(({ id }) => id === templateId) ?? matching[0];
  // Template id and inline text both go along whatever the mode, so switching modes loses neither.
  const content = { name, description, channel, mode, templateId: template?.id, subject, body };
  const isDetails = step === 0;
  // One banner with two places: above the form at the details, in the foot by the button at the
  // content.
  const refusal = creation.isError && (
    <Banner tone="error">{errorText(creation.error, 'Failed to create campaign')}</Banner>
  );

  return (
    <section ref={view} className={panel.view} tabIndex={-1} aria-label="New campaign">
      <PanelHeader
        title="New Campaign"
        subtitle={CAMPAIGN_WIZARD_STEPS[step]}
        onBack={() => (isDetails ? onBack() : setStep(0))}
      >
        <StepDots current={step} />
        {onClose && (
          <IconButton label="Close campaigns" tooltipSide="left" onClick={onClose}>
            <X />
          </IconButton>
        )}
      </PanelHeader>
      {/* It may come when the user has gone back a step. */}
      {isDetails && refusal && <div className={panel.content}>{refusal}</div>}
      {isDetails && (
        <DetailsStep
          {...{ name, setName, description, setDescription, connections }}
          channel={channel}
          setChannel={message.setChannel}
          onContinue={() => setStep(1)}
        />
      )}
      <div className={styles.step} hidden={isDetails}>
        {channel === 'linkedin' && (
          <div className={styles.note}>
            <strong>Smart outreach</strong>
            <p>
              Already connected → sends as a direct message. Not connected → sends a connection
              request with your message as the note (truncated to 300 chars). Follow-up after
              acceptance is automatic.
            </p>
          </div>
        )}
        {isWritingTemplate ? (
          <EmailTemplateEditor
            template={{ channel }}
            onSaved={(id) => {
              // Should the loaded list not hold the new template yet, the channel's first one
              // counts as chosen until it does; the id is kept meanwhile.
              setTemplateId(id);
              setIsWritingTemplate(false);
            }}
            onCancel={() => setIsWritingTemplate(false)}
          />
        ) : (
          <>
            <div className={panel.content}>
              <ContentModes value={mode} onChange={setMode} />
              {mode === 'template' ? (
                <TemplateChoice
                  channel={channel}
                  query={templates}
                  templates={matching}
                  selectedId={template?.id}
                  onSelect={setTemplateId}
                  onCreate={() => setIsWritingTemplate(true)}
                  onWriteInline={() => setMode('inline')}
                />
              ) : (
                <InlineMessage message={message} />
              )}
            </div>
            <footer className={panel.foot}>
              {refusal}
              <Button
                variant="primary"
                disabled={!canCreate(content)}
                busy={creation.isPending && 'Creating…'}
                onClick={() =>
                  creation.mutate(content, {
                    // Only success leads on. After a failure the wizard stays as it is, with
                    // everything in place for another try.
                    onSuccess: ({ id }) => onComplete(id),
                  })
                }
              >
                Create campaign
              </Button>
            </footer>
          </>
        )}
      </div>
    </section>
  );
}

/**
 * Mere decoration, hidden from screen readers: the subtitle of the header names the step in words.
 */
function StepDots({ current }: { current: number }) {
  return (
    <span className={styles.dots} aria-hidden>
      {CAMPAIGN_WIZARD_STEPS.map((step, index) => (
        <i key={step} data-current={index === current || undefined} />
      ))}
    </span>
  );
}
