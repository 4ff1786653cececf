/*
 * Shows a campaign's counts as a row of labelled numbers with a refresh button. The channel
 * decides where two of them come from. Without stats a sentence takes the numbers' place, and the
 * button remains so that one can ask again. Loading is the owner's: this only reports the click
 * and shows that a refresh is running.
 */
import { RotateCw } from 'lucide-react';
import { IconButton } from '../../ui';
import type { CampaignChannel, CampaignStats } from '../data/records';
import type { Tone } from '../data/vocabulary';
import styles from './stats-strip.module.css';

interface Props {
  channel: CampaignChannel;
  /** Missing when they could not be had. */
  stats: CampaignStats | undefined;
  isRefreshing: boolean;
  onRefresh: () => void;
}

/** How far a campaign is, in four numbers. */
export function StatsStrip({ channel, stats, isRefreshing, onRefresh }: Props) {
  return (
    <div className={styles.strip}>
      {stats ? (
        chipsOf(channel, stats).map(({ label, value, tone }) => (
          <dl key={label} className={styles.chip} data-tone={tone}>
            <dt>{label}</dt>
            <dd>{value.toLocaleString('en-US')}</dd>
          </dl>
        ))
      ) : (
        <p className={styles.missing}>The numbers could not be loaded.</p>
      )}
      <IconButton
        label="Refresh stats"
        aria-label="Refresh campaign stats"
        tooltipSide="left"
        busy={isRefreshing}
        className={styles.refresh}
        data-busy={isRefreshing || undefined}
        onClick={onRefresh}
      >
        <RotateCw />
      </IconButton>
    </div>
  );
}

/**
 * The label is also the React key, so no two chips of one strip may share it.
 */
interface Chip {
  label: string;
  value: number;
  tone: Tone;
}

/** LinkedIn has no count of what was sent: there, the recipients' states tell it. */
function chipsOf(channel: CampaignChannel, stats: CampaignStats): Chip[] {
  const { total_recipients, recipient_status, emails_sent, emails_bounced } = stats;
  // A state that no recipient is in may be absent from the record and counts as 0.
  const count = (status: string) => recipient_status[status] ?? 0;
  const isLinkedIn = channel === 'linkedin';
  // In the order they are shown. For LinkedIn, 4 active, 6 completed and 1 failed give Sent 10 and
  // Failed 1; for e-mail, Sent and Bounced are taken from their own counters and the states matter
  // to Enrolled alone.
  return [
    { label: 'Total', value: total_recipients, tone: 'neutral' },
    { label: 'Enrolled', value: count('enrolled'), tone: 'accent' },
    {
      label: 'Sent',
      value: isLinkedIn ? count('active') + count('completed') : emails_sent,
      tone: 'success',
    },
    isLinkedIn
      ? { label: 'Failed', value: count('failed'), tone: 'error' }
      : { label: 'Bounced', value: emails_bounced, tone: 'error' },
  ];
}
