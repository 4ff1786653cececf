/*
 * Shows the head of a campaign's panel: its name with the actions on it, then the switch between
 * active and paused, then the schedule. The status decides what appears: a completed campaign
 * loses the test send, the switch and the schedule. For one that isn't active, the waiting
 * recipients are turned into a reach, and that into the sentence beside the switch. Deleting, test
 * sending and navigation are handed to the owner through callbacks, while the toggle's request and
 * the choice between schedule and form live here.
 */
import { Mail, Pause, Play, RefreshCw, Trash2, X } from 'lucide-react';
import { useEffect, useEffectEvent, useState } from 'react';
import { errorText } from '../../app/friendly-errors';
import { Banner, Button, IconButton, PanelHeader, RetryBanner } from '../../ui';
import { CampaignStatusBadge } from '../campaign-status-badge';
import { ChannelTile } from '../channel-icon';
import type { useWaiting } from '../data/detail';
import { useConnections, useToggleStatus } from '../data/queries';
import { explainStart, reachOf } from '../data/reach';
import type { Campaign } from '../data/records';
import { describeSchedule, scheduleOf } from '../data/schedule';
import styles from './campaign-header.module.css';
import { ScheduleForm } from './schedule-form';

interface Props {
  campaign: Campaign;
  /**
   * Only tells whether a campaign may be started: at 0 a first activation is barred.
   */
  recipientTotal: number;
  /** Who has a message to come. */
  waiting: ReturnType<typeof useWaiting>;
  /** The merge fields of its message. */
  variables: string[];
  /** What looks like a merge field of its message and is none. */
  unrecognised: string[];
  onBack: (() => void) | undefined;
  /**
   * Without it there is no close button.
   */
  onClose: (() => void) | undefined;
  /**
   * Called straight from the click, so whatever question comes before a deletion is the owner's to
   * ask.
   */
  onDeleteClick: () => void;
  onTestSendClick: () => void;
}

/** What a campaign is, when it sends, and the switch that lets it. */
export function CampaignHeader({
  campaign,
  recipientTotal,
  waiting,
  variables,
  unrecognised,
  onBack,
  onClose,
  onDeleteClick,
  onTestSendClick,
}: Props) {
  const { name, status, channel } = campaign;
  // Opens the form in place of the schedule line. A campaign that completes meanwhile hides both,
  // whatever this says.
  const [isEditing, setIsEditing] = useState(false);
  // Its mutate gets the status the campaign has now, not the one that is wanted.
  const toggle = useToggleStatus();
  const canSend = useConnections()[channel === 'email' ? 'gmail' : 'linkedin'];
  // As an effect event it reads the latest toggle without being a dependency of the effect below.
  // It resets a failed toggle only, so a request under way is left alone.
  const forgetFailure = useEffectEvent(() => toggle.isError && toggle.reset());
  // What was missing may be this.
  useEffect(() => {
    // Runs when the channel's connection appears, not when it is lost: the error of an earlier
    // attempt then goes away by itself.
    if (canSend) forgetFailure();
  }, [canSend]);
  const isOver = status === 'completed';
  const isActive = status === 'active';
  // Undefined until the waiting recipients have loaded. Until then a campaign that isn't active
  // has an empty line beside the switch, and the retry banner once a load has failed.
  const reach = waiting.data && reachOf(campaign, variables, waiting.data);
  // An active campaign can be paused and a paused one resumed even with 0 recipients; any other
  // status needs at least 1. An unknown reach doesn't disable the button.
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
              {isActive ? SENDING[channel] : reach && explainStart(campaign, reach, unrecognised)}
            </p>
            <Button
              variant={isActive ? 'secondary' : 'primary'}
              disabled={cannotStart}
              busy={toggle.isPending && (isActive ? 'Pausing…' : 'Activating…')}
              onClick={() => toggle.mutate({ id: campaign.id, name, status })}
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
        {!isOver && !isActive && !reach && waiting.errorUpdateCount > 0 && (
          <RetryBanner tone="error" query={waiting}>
            We couldn’t find out whom this campaign would reach.
          </RetryBanner>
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

/**
 * Looked up by the campaign's channel while it is active, so each channel needs its own text here.
 */
const SENDING = {
  email: 'Sending automatically within your configured window until all recipients are contacted',
  linkedin:
    'Sending automatically within your configured window · Connection follow-ups checked every 4 h',
};
