import { FileText, Globe, Mic, Rocket, Users, Zap } from 'lucide-react';
import type { ComponentType, ReactNode } from 'react';
import type { SidebarItemId } from '../../../app/ui-state';
import { ComingPanel } from './coming-panel';

/** What a panel can ask of the view around it. */
export interface PanelHost {
  /** Back to the home view. */
  close: () => void;
  openSettings: () => void;
  /** Sends a prompt in the open conversation and shows that. */
  sendMessage: (prompt: string) => void;
  skillsTab: 'scheduled' | null;
  pendingMeetingId: string | null;
  onPendingMeetingConsumed: () => void;
}

export interface Panel {
  /** `kept` panels stay mounted once visited, with all they hold; others begin anew each time. */
  lifetime: 'kept' | 'while-open';
  render: (host: PanelHost) => ReactNode;
}

export type PanelId = Exclude<SidebarItemId, 'home' | 'chat'>;

/** Every panel beside the chat: id → how long it lives, its component and the component's props. */
export const panels: Record<PanelId, Panel> = {
  accounts: panel('kept', ComingPanel, () => ({
    icon: Users,
    title: 'Accounts',
    text: 'The people and companies you work with will gather here.',
  })),
  meetings: panel('kept', ComingPanel, () => ({
    icon: FileText,
    title: 'Meetings',
    text: 'Your calendar, recordings and notes will have their place here.',
  })),
  skills: panel('kept', ComingPanel, () => ({
    icon: Zap,
    title: 'Skills',
    text: 'What Tindral can do for you, on demand or on a schedule, will be listed here.',
  })),
  campaigns: panel('while-open', ComingPanel, () => ({
    icon: Rocket,
    title: 'Campaigns',
    text: 'Your e-mail outreach will be planned and followed here.',
  })),
  geo: panel('while-open', ComingPanel, () => ({ icon: Globe, title: 'GEO' })),
  voice: panel('while-open', ComingPanel, () => ({ icon: Mic, title: 'Voice' })),
};

/** Holds a component to the props that it asks for. */
function panel<Props extends object>(
  lifetime: Panel['lifetime'],
  Component: ComponentType<Props>,
  props: (host: PanelHost) => Props,
): Panel {
  return { lifetime, render: (host) => <Component {...props(host)} /> };
}
