/*
 * Draws the mark of a channel, bare or on a tile that reuses the bare one at 16 pixels. Whatever
 * is not 'linkedin' is drawn as mail.
 */
import { Mail } from 'lucide-react';
import { BrandMark } from '../ui';
import styles from './channel-icon.module.css';
import type { CampaignChannel } from './data/records';

interface Props {
  channel: CampaignChannel;
  /** In pixels. */
  size?: number;
}

export function ChannelIcon({ channel, size = 14 }: Props) {
  return channel === 'linkedin' ? (
    <BrandMark brand="linkedin" size={size} />
  ) : (
    <Mail size={size} className={styles.mail} aria-hidden />
  );
}

/** The same on a tile, at the head of a row. */
export function ChannelTile({ channel }: { channel: CampaignChannel }) {
  // Serves twice: as the name of the tile for screen readers, and as its tooltip.
  const name = channel === 'linkedin' ? 'LinkedIn' : 'Email';
  return (
    <span className={styles.tile} data-channel={channel} role="img" aria-label={name} title={name}>
      <ChannelIcon channel={channel} size={16} />
    </span>
  );
}
