import { FilterPills } from '../ui';
import { ChannelIcon } from './channel-icon';
import styles from './channel-icon.module.css';
import type { CampaignChannel } from './data/records';

const OPTIONS = [
  { id: 'email', label: 'Email', icon: <ChannelIcon channel="email" /> },
  { id: 'linkedin', label: 'LinkedIn', icon: <ChannelIcon channel="linkedin" /> },
] as const;

interface Props {
  value: CampaignChannel;
  onChange: (channel: CampaignChannel) => void;
}

export function ChannelChoice({ value, onChange }: Props) {
  return (
    <div>
      <p className={styles.label}>Channel</p>
      <FilterPills label="Channel" options={OPTIONS} value={value} onChange={onChange} />
    </div>
  );
}
