import { createContext, type ReactNode, useContext, useMemo, useState } from 'react';
import type { RunnableSkill } from '../../bridge/shared/running-skill';
import type { AuthUser } from '../../bridge/sign-in';

/** What the main view can show beside its rail: "home", "chat" or a panel's name. */
export type SidebarItemId = string;

/** A line about something that ended while the user was elsewhere. */
export interface Notice {
  text: string;
  /** Why that is so, which may differ from one try to the next. */
  reason?: string;
  action?: { label: string; run: () => void };
  /** Nothing needs to be done about it: it goes by itself. */
  isPassing?: boolean;
  /** What the action would send, if anything: it may be all that is left of somebody's text. */
  request?: unknown;
}

interface State {
  activeSidebarItem: SidebarItemId;
  isSettingsOpen: boolean;
  isActivityOpen: boolean;
  accountsSubTab: 'entities' | 'datasets';
  selectedDatasetId: string | null;
  /** The account that Accounts shows over whatever it lists. */
  openAccountId: string | null;
  /** The tab that Skills is to open on. */
  skillsTab: 'browse' | 'scheduled' | null;
  /** The meeting that Meetings is to open. */
  pendingMeetingId: string | null;
  /** The campaign that Campaigns is to open. */
  pendingCampaignId: string | null;
  /** The oldest first. */
  notices: readonly Notice[];
}

const START: State = {
  activeSidebarItem: 'home',
  isSettingsOpen: false,
  isActivityOpen: false,
  accountsSubTab: 'entities',
  selectedDatasetId: null,
  openAccountId: null,
  skillsTab: null,
  pendingMeetingId: null,
  pendingCampaignId: null,
  notices: [],
};

/** Nothing lies over what the user goes to. */
const UNCOVERED = { isSettingsOpen: false, isActivityOpen: false };

const UIContext = createContext<ReturnType<typeof createActions> | null>(null);
const UIStateContext = createContext<State | null>(null);

interface Props {
  user: AuthUser;
  /** Sends a prompt, or runs a skill, in a fitting conversation; false when it was refused. */
  send: (prompt: string | RunnableSkill, isApart?: boolean) => Promise<boolean>;
  /** Whether there is such a panel. Names come from links, too. */
  isPanel?: (name: string) => boolean;
  children: ReactNode;
}

const anyPanel = () => true;

/** Where the user is in the main view, and what any screen may ask of it. */
export function UIProvider({ user, send, isPanel = anyPanel, children }: Props) {
  const [state, setState] = useState(START);
  const actions = useMemo(
    () =>
      createActions(
        user,
        send,
        isPanel,
        (changes) => setState((before) => ({ ...before, ...changes })),
        (change) => setState((before) => ({ ...before, notices: change(before.notices) })),
      ),
    [user, send, isPanel],
  );
  return (
    <UIContext value={actions}>
      <UIStateContext value={state}>{children}</UIStateContext>
    </UIContext>
  );
}

function createActions(
  user: AuthUser,
  send: Props['send'],
  isPanel: (name: string) => boolean,
  set: (changes: Partial<State>) => void,
  setNotices: (change: (before: State['notices']) => State['notices']) => void,
) {
  return {
    /** Who is signed in. */
    user,
    /**
     * Sends a prompt, or runs a skill, and shows its conversation: the open one, unless the agent is at work
     * there. What is apart from everything before always begins a new one.
     */
    sendMessage(prompt: string | RunnableSkill, isApart = false) {
      set({ activeSidebarItem: 'chat', ...UNCOVERED });
      void send(prompt, isApart);
    },
    /** A name that names nothing changes nothing. */
    setActiveSidebarItem(name: SidebarItemId) {
      // Routines live among the skills.
      if (name === 'routines')
        set({ ...UNCOVERED, activeSidebarItem: 'skills', skillsTab: 'scheduled' });
      else if (name === 'home' || name === 'chat' || isPanel(name))
        set({ ...UNCOVERED, activeSidebarItem: name, skillsTab: null });
    },
    /** Shows an account over whatever Accounts lists. */
    openAccount: (openAccountId: string) =>
      set({ activeSidebarItem: 'accounts', openAccountId, ...UNCOVERED }),
    closeAccount: () => set({ openAccountId: null }),
    openDatasetFromAccounts(datasetId: string) {
      set({
        openAccountId: null,
        activeSidebarItem: 'accounts',
        accountsSubTab: 'datasets',
        selectedDatasetId: datasetId,
        ...UNCOVERED,
      });
    },
    openMeeting: (pendingMeetingId: string) =>
      set({ activeSidebarItem: 'meetings', pendingMeetingId, ...UNCOVERED }),
    /** Meetings has opened it. */
    forgetPendingMeeting: () => set({ pendingMeetingId: null }),
    /** The tab that Skills turns to, open or not. */
    setSkillsTab: (skillsTab: State['skillsTab']) => set({ skillsTab }),
    openCampaign: (pendingCampaignId: string) =>
      set({ activeSidebarItem: 'campaigns', pendingCampaignId, ...UNCOVERED }),
    /** Campaigns has opened it. */
    forgetPendingCampaign: () => set({ pendingCampaignId: null }),
    /** Skills has opened on it. */
    forgetSkillsTab: () => set({ skillsTab: null }),
    setAccountsSubTab: (accountsSubTab: State['accountsSubTab']) => set({ accountsSubTab }),
    setSelectedDatasetId: (selectedDatasetId: string | null) => set({ selectedDatasetId }),
    /** Tells of something wherever the user is, until they have read it. What only passes makes way. */
    tell: (notice: Notice) =>
      setNotices((before) => [
        ...before.filter((one) => !one.isPassing && keyOf(one) !== keyOf(notice)),
        notice,
      ]),
    closeNotice: (notice: Notice) =>
      setNotices((before) => before.filter((one) => keyOf(one) !== keyOf(notice))),
    /** What it says is no longer true. */
    settle: (text: string) => setNotices((before) => before.filter((one) => one.text !== text)),
    openSettings: () => set({ ...UNCOVERED, isSettingsOpen: true }),
    showActivity: (isActivityOpen: boolean) => set({ ...UNCOVERED, isActivityOpen }),
    closeSettings: () => set({ isSettingsOpen: false }),
  };
}

/** The same for whatever says the same and would send the same. */
export const keyOf = ({ text, request }: Notice): string => JSON.stringify([text, request]);

/** What can be done with the view; never causes a redraw. */
export function useUI() {
  const actions = useContext(UIContext);
  if (!actions) throw new Error('useUI must be used within UIProvider');
  return actions;
}

export function useUIState(): State {
  const state = useContext(UIStateContext);
  if (!state) throw new Error('useUIState must be used within UIProvider');
  return state;
}
