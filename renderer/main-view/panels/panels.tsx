import { Globe, Mic } from 'lucide-react';
import type { ComponentType } from 'react';
import { onDemand } from '../../app/on-demand';
import type { SidebarItemId } from '../../app/ui-state';
import { MeetingsPanel } from '../../meetings';
import { SkillsStudio } from '../../skills';
import { RingSpinner } from '../../ui';
import { ComingPanel, type ComingProps } from './coming-panel';

/**
 * A screen beside the chat. It takes no properties: what it needs of the view around it, it has from
 * `useUI()` and `useUIState()`.
 */
export interface Panel {
  /** `kept` panels stay mounted once visited, with all they hold; others begin anew each time. */
  lifetime: 'kept' | 'while-open';
  Component: ComponentType;
}

export type PanelId = Exclude<SidebarItemId, 'home' | 'chat'>;

/**
 * Every panel beside the chat. What is large is loaded when it is first opened.
 */
export const panels: Record<PanelId, Panel> = {
  accounts: {
    lifetime: 'kept',
    Component: onDemand(
      async () => (await import('../../accounts')).AccountsPanel,
      <RingSpinner />,
    ),
  },
  meetings: { lifetime: 'kept', Component: MeetingsPanel },
  skills: { lifetime: 'kept', Component: SkillsStudio },
  campaigns: {
    lifetime: 'kept',
    Component: onDemand(
      async () => (await import('../../campaigns')).CampaignsPanel,
      <RingSpinner />,
    ),
  },
  geo: coming('while-open', { icon: Globe, title: 'GEO' }),
  voice: coming('while-open', { icon: Mic, title: 'Voice' }),
};

function coming(lifetime: Panel['lifetime'], props: ComingProps): Panel {
  return { lifetime, Component: ComingPanel.bind(null, props) };
}
