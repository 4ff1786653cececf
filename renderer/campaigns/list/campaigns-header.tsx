/*
 * Renders the head of the campaigns panel, with the number of campaigns and buttons that pass
 * straight to the caller's callbacks.
 */
import { BookOpen, Plus, X } from 'lucide-react';
import { Button, IconButton, PanelHeader } from '../../ui';
import { useCampaigns } from '../data/queries';
import { counted } from '../data/words';

interface Props {
  onNewCampaign: () => void;
  onOpenTemplates: () => void;
  onClose: () => void;
}

export function CampaignsHeader({ onNewCampaign, onOpenTemplates, onClose }: Props) {
  // Undefined while loading; both that and 0 leave the subtitle out. It is the full number,
  // whatever the list is filtered by.
  const count = useCampaigns().data?.length;
  return (
    <PanelHeader title="Campaigns" subtitle={count ? counted(count, 'campaign') : undefined}>
      <Button size="sm" onClick={onOpenTemplates}>
        <BookOpen size={14} aria-hidden />
        Templates
      </Button>
      <Button size="sm" variant="primary" onClick={onNewCampaign}>
        <Plus size={14} aria-hidden />
        New
      </Button>
      <IconButton label="Close campaigns" tooltipSide="left" onClick={onClose}>
        <X />
      </IconButton>
    </PanelHeader>
  );
}
