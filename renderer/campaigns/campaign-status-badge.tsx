/*
 * Shows a campaign's status as a badge: tone and label come from the vocabulary, the icon is
 * chosen here.
 */
import { Check, Pause, Pencil } from 'lucide-react';
import { Badge } from '../ui';
import styles from './campaign-status-badge.module.css';
import { getStatusLabel, getStatusTone } from './data/vocabulary';

export function CampaignStatusBadge({ status }: { status: string }) {
  return (
    <Badge tone={getStatusTone(status)}>
      <StatusIcon status={status} />
      {getStatusLabel(status)}
    </Badge>
  );
}

function StatusIcon({ status }: { status: string }) {
  if (status === 'active') return <span className={styles.live} aria-hidden />;
  if (status === 'paused') return <Pause fill="currentColor" aria-hidden />;
  // Any status but the three named here, an unknown one too, falls through to the pencil.
  return status === 'completed' ? <Check aria-hidden /> : <Pencil aria-hidden />;
}
