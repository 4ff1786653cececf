/*
 * Renders a campaign as one large button that hands its id to the caller. The aria-label replaces
 * the visible content as the button's name, so status and number of recipients are repeated in the
 * description for screen readers.
 */
import { ChevronRight } from 'lucide-react';
import { CampaignStatusBadge } from '../campaign-status-badge';
import card from '../card.module.css';
import { ChannelTile } from '../channel-icon';
import type { Campaign } from '../data/records';
import { getStatusLabel } from '../data/vocabulary';
import { counted, lastChanged } from '../data/words';
import styles from './campaign-list-view.module.css';

interface Props {
  campaign: Campaign;
  /** Shown beside the list. */
  isOpen: boolean;
  onOpen: (campaignId: string) => void;
}

/**
 * When the card is not open, aria-current is undefined, which leaves the attribute out. The
 * visible line drops a recipient count of 0, while the description still tells it. Without a time
 * of change, the time of creation is shown.
 */
export function CampaignCard({ campaign, isOpen, onOpen }: Props) {
  const { id, name, status, channel, recipients_count, created_at, updated_at } = campaign;
  return (
    <button
      type="button"
      className={`${card.card} ${styles.card}`}
      aria-label={`Open campaign: ${name}`}
      aria-description={`${getStatusLabel(status)}, ${counted(recipients_count, 'recipient')}`}
      aria-current={isOpen || undefined}
      onClick={() => onOpen(id)}
    >
      <ChannelTile channel={channel} />
      <span className={styles.words}>
        <strong>{name}</strong>
        <CampaignStatusBadge status={status} />
        <small>
          {recipients_count > 0 && `${counted(recipients_count, 'recipient')} · `}
          {lastChanged(updated_at || created_at)}
        </small>
      </span>
      <ChevronRight size={16} aria-hidden />
    </button>
  );
}
