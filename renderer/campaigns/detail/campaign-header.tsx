import { Mail, Pause, Play, RefreshCw, Trash2, X } from 'lucide-react';
import { useState } from 'react';
import { errorText } from '../../app/friendly-errors';
import { Banner, Button, IconButton, PanelHeader } from '../../ui';
import { CampaignStatusBadge } from '../campaign-status-badge';
import { ChannelTile } from '../channel-icon';
import { useToggleStatus } from '../data/queries';
import type { Campaign } from '../data/records';
import { describeSchedule, scheduleOf } from '../data/schedule';
import styles from './campaign-header.module.css';
import { ScheduleForm } from './schedule-form';

interface Props {
  campaign: Campaign;
  /** How many people have a message to come. */
  waiting: number;
  /** How many of those on show lack something that it needs. */
  incomplete: number;
  recipientTotal: number;
  onBack: (() => void) | undefined;
  onClose: (() => void) | undefined;
  onDeleteClick: () => void;
  onTestSendClick: () => void;
}

/** What a campaign is, when it sends, and the switch that lets it. */
export function CampaignHeader({
  campaign,
  waiting,
  incomplete,
  recipientTotal,
  onBack,
  onClose,
  onDeleteClick,
  onTestSendClick,
}: Props) {
  const { name, status, channel } = campaign;
  const [isEditing, setIsEditing] = useState(false);
  const toggle = useToggleStatus();
  const isOver = status === 'completed';
  const isActive = status === 'active';
  const cannotStart = !isActive && status !== 'paused' && recipientTotal === 0;

  return (
    <>
      <PanelHeader title={name} subtitle={<CampaignStatusBadge status={status} />} onBack={onBack}>
        {channel === 'email' && !isOver && (
          <Button size="sm" aria-label="Send test email" onClick={onTestSendClick}>
            <Mail size={14} aria-hidden />
            Test Send
          </Button>
        )}
        <IconButton
          label="Delete campaign"
          tooltipSide="left"
          className={styles.delete}
          onClick={onDeleteClick}
        >
          <Trash2 />
        </IconButton>
        {onClose && (
          <IconButton label="Close campaigns" tooltipSide="left" onClick={onClose}>
            <X />
          </IconButton>
        )}
      </PanelHeader>
      <div className={styles.body}>
        {!isOver && (
          <div className={styles.start}>
            <p role="status">
              {isActive && <RefreshCw size={13} aria-hidden />}
              {isActive ? SENDING[channel] : explainStart(campaign, waiting, incomplete)}
            </p>
            <Button
              variant={isActive ? 'secondary' : 'primary'}
              disabled={cannotStart}
              busy={toggle.isPending && (isActive ? 'Pausing…' : 'Activating…')}
              onClick={() => toggle.mutate(campaign)}
            >
              {isActive ? (
                <Pause size={14} fill="currentColor" aria-hidden />
              ) : (
                <Play size={14} fill="currentColor" aria-hidden />
              )}
              {isActive ? 'Pause' : 'Activate'}
            </Button>
          </div>
        )}
        {toggle.isError && <Banner tone="error">{errorText(toggle.error, 'Action failed')}</Banner>}
        {!isOver && isEditing && (
          <ScheduleForm campaign={campaign} onClose={() => setIsEditing(false)} />
        )}
        {!isOver && !isEditing && (
          <div className={styles.schedule}>
            <ChannelTile channel={channel} />
            <p>{describeSchedule(scheduleOf(campaign))}</p>
            <Button
              size="sm"
              variant="link"
              aria-label="Edit schedule"
              onClick={() => setIsEditing(true)}
            >
              Edit
            </Button>
          </div>
        )}
      </div>
    </>
  );
}

const SENDING = {
  email: 'Sending automatically within your configured window until all recipients are contacted',
  linkedin:
    'Sending automatically within your configured window · Connection follow-ups checked every 4 h',
};

/** What goes out can't be taken back, so one should know to how many. */
function explainStart(campaign: Campaign, waiting: number, incomplete: number): string {
  const { daily_limit } = scheduleOf(campaign);
  if (waiting === 0) {
    return campaign.status === 'paused'
      ? 'Paused. Nobody is waiting for a message.'
      : 'Enroll recipients first, then activate the campaign.';
  }
  const what = campaign.channel === 'linkedin' ? 'LinkedIn messages' : 'real emails';
  const pace = waiting > daily_limit ? `, ${daily_limit} a day` : '';
  const whom = waiting === 1 ? '1 person' : `${waiting.toLocaleString('en-US')} people`;
  const lack =
    incomplete > 0 ? ` Something is missing for ${incomplete} of them, marked below.` : '';
  return `“Activate” sends ${what} to ${whom}${pace}.${lack}`;
}
