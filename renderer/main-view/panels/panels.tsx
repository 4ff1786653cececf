import { FileText, type LucideIcon, Rocket, Users, Zap } from 'lucide-react';
import type { ComponentType } from 'react';
import { onDemand } from '../../app/on-demand';
import { MeetingsPanel } from '../../meetings';
import { GeoPanel } from '../../onboarding';
import { RoutinesTab } from '../../routines';
import { SkillsStudio } from '../../skills';
import { RingSpinner } from '../../ui';

/**
 * A screen beside the chat. It takes no properties: what it needs of the view around it, it has from
 * `useUI()` and `useUIState()`.
 */
interface Panel {
  label: string;
  /** Where the rail has its button. Without a place only links lead to the panel. */
  rail?: { group: 'PIPELINE' | 'INTELLIGENCE'; icon: LucideIcon };
  /** `kept` panels stay mounted once visited, with all they hold; others begin anew each time. */
  lifetime: 'kept' | 'while-open';
  Component: ComponentType;
}

/**
 * Every panel beside the chat, by the name that links use, in the order of the rail. What is large is
 * loaded when it is first opened.
 */
export const panels: Record<string, Panel> = {
  meetings: {
    label: 'Meetings',
    rail: { group: 'PIPELINE', icon: FileText },
    lifetime: 'kept',
    Component: MeetingsPanel,
  },
  accounts: {
    label: 'Accounts',
    rail: { group: 'PIPELINE', icon: Users },
    lifetime: 'kept',
    Component: onDemand(
      async () => (await import('../../accounts')).AccountsPanel,
      <RingSpinner />,
    ),
  },
  campaigns: {
    label: 'Campaigns',
    rail: { group: 'PIPELINE', icon: Rocket },
    lifetime: 'kept',
    Component: onDemand(
      async () => (await import('../../campaigns')).CampaignsPanel,
      <RingSpinner />,
    ),
  },
  skills: {
    label: 'Skills',
    rail: { group: 'INTELLIGENCE', icon: Zap },
    lifetime: 'kept',
    Component: () => <SkillsStudio scheduled={<RoutinesTab />} />,
  },
  geo: { label: 'GEO', lifetime: 'while-open', Component: GeoPanel },
};

export const isPanel = (name: string) => Object.hasOwn(panels, name);
