/*
 * Shows the settings overlay, loaded on demand, while the shared UI state says that settings are
 * open.
 */
import { useState } from 'react';
import { useNotificationSettings } from '../app/app-settings';
import { onDemand } from '../app/on-demand';
import { useUIState } from '../app/ui-state';

const SettingsOverlay = onDemand(async () => (await import('./overlay')).SettingsOverlay);

/** Settings, whenever they are open. They open again where they were closed. */
export function SettingsPanel({ signOut }: { signOut: () => Promise<void> }) {
  const { isSettingsOpen } = useUIState();
  useNotificationSettings();
  // Held here and not in the overlay, so the chosen tab outlives the overlay's unmounting.
  const [tab, setTab] = useState('connections');
  if (!isSettingsOpen) return null;
  return <SettingsOverlay tab={tab} onTab={setTab} signOut={signOut} />;
}
