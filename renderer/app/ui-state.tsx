import { createContext, type ReactNode, useContext, useMemo, useState } from 'react';

const ITEMS = [
  'home',
  'chat',
  'accounts',
  'meetings',
  'campaigns',
  'skills',
  'geo',
  'voice',
] as const;

/** What the main view can show beside its rail. */
export type SidebarItemId = (typeof ITEMS)[number];

interface State {
  activeSidebarItem: SidebarItemId;
  isSettingsOpen: boolean;
  accountsSubTab: 'entities' | 'datasets';
  selectedDatasetId: string | null;
  /** The tab that Skills is to open on. */
  skillsTab: 'scheduled' | null;
  /** The meeting that Meetings is to open. */
  pendingMeetingId: string | null;
}

const START: State = {
  activeSidebarItem: 'home',
  isSettingsOpen: false,
  accountsSubTab: 'entities',
  selectedDatasetId: null,
  skillsTab: null,
  pendingMeetingId: null,
};

const UIContext = createContext<ReturnType<typeof createActions> | null>(null);
const UIStateContext = createContext<State | null>(null);

/** Where the user is in the main view, shared by all of its panels. */
export function UIProvider({ children }: { children: ReactNode }) {
  const [state, setState] = useState(START);
  const actions = useMemo(
    () => createActions((changes) => setState((before) => ({ ...before, ...changes }))),
    [],
  );
  return (
    <UIContext value={actions}>
      <UIStateContext value={state}>{children}</UIStateContext>
    </UIContext>
  );
}

function createActions(set: (changes: Partial<State>) => void) {
  return {
    /** Names come from links too: one that names nothing changes nothing. */
    setActiveSidebarItem(name: string) {
      const changes = destination(name);
      if (changes) set({ isSettingsOpen: false, ...changes });
    },
    openDatasetFromAccounts(datasetId: string) {
      set({
        activeSidebarItem: 'accounts',
        accountsSubTab: 'datasets',
        selectedDatasetId: datasetId,
        isSettingsOpen: false,
      });
    },
    openMeeting: (pendingMeetingId: string) =>
      set({ activeSidebarItem: 'meetings', pendingMeetingId, isSettingsOpen: false }),
    /** Meetings has opened it. */
    forgetPendingMeeting: () => set({ pendingMeetingId: null }),
    setAccountsSubTab: (accountsSubTab: State['accountsSubTab']) => set({ accountsSubTab }),
    setSelectedDatasetId: (selectedDatasetId: string | null) => set({ selectedDatasetId }),
    openSettings: () => set({ isSettingsOpen: true }),
    closeSettings: () => set({ isSettingsOpen: false }),
  };
}

export function destination(name: string): Partial<State> | undefined {
  // Routines live among the skills.
  if (name === 'routines') return { activeSidebarItem: 'skills', skillsTab: 'scheduled' };
  const item = ITEMS.find((id) => id === name);
  return item && { activeSidebarItem: item, skillsTab: null };
}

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
