import type { ComponentType } from 'react';
import { onDemand } from '../../app/on-demand';
import type { SidebarItemId } from '../../app/ui-state';
import { MeetingsPanel } from '../../meetings';
import { GeoPanel } from '../../onboarding';
import { SkillsStudio } from '../../skills';
import { RingSpinner } from '../../ui';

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

const RoutinesTab = onDemand(
  async () => (await import('../../routines')).RoutinesTab,
  <RingSpinner />,
);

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
  skills: { lifetime: 'kept', Component: () => <SkillsStudio scheduled={<RoutinesTab />} /> },
  campaigns: {
    lifetime: 'kept',
    Component: onDemand(
      async () => (await import('../../campaigns')).CampaignsPanel,
      <RingSpinner />,
    ),
  },
  geo: { lifetime: 'while-open', Component: GeoPanel },
};
