/*
 * Lets the user pick a channel from pills. It holds no state: the caller takes the choice from
 * `onChange` and hands it back as `value`.
 */
import { FieldLabel, FilterPills } from '../ui';
import { ChannelIcon } from './channel-icon';
import type { CampaignChannel } from './data/records';

/**
 * `as const` keeps the ids literal; as plain strings they would not fit `CampaignChannel`.
 */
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
      <FieldLabel>Channel</FieldLabel>
      <FilterPills label="Channel" options={OPTIONS} value={value} onChange={onChange} />
    </div>
  );
}
