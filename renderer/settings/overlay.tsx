import { X } from 'lucide-react';
import { type ReactNode, useRef, useState } from 'react';
import { useUI } from '../app/ui-state';
import { IconButton, PanelHeader, Tabs, useLayer } from '../ui';
import styles from './overlay.module.css';
import type { AgentPreferences } from './preferences/agent-preferences';
import { AccountTab } from './tabs/account-tab';
import { BrowsersTab } from './tabs/browsers-tab';
import { ConnectionsTab } from './tabs/connections-tab';
import { GeneralTab } from './tabs/general-tab';
import { LimitsTab } from './tabs/limits-tab';
import { NotificationsTab } from './tabs/notifications-tab';
import { VERSION } from './version';

const SECTIONS = [
  { id: 'connections', label: 'Connections' },
  { id: 'browsers', label: 'Browsers' },
  { id: 'notifications', label: 'Notifications' },
  { id: 'limits', label: 'Limits' },
  { id: 'general', label: 'General' },
  { id: 'account', label: 'Account' },
] as const;

interface Props {
  tab: string;
  onTab: (tab: string) => void;
  signOut: () => Promise<void>;
}

/** Over the main view, beside the rail, which stays the way to everything else. */
export function SettingsOverlay({ tab, onTab, signOut }: Props) {
  const { closeSettings } = useUI();
  const overlay = useRef<HTMLElement>(null);
  useLayer(overlay, closeSettings);

  const [typed, setTyped] = useState<Partial<AgentPreferences>>({});
  const bodies: Record<string, () => ReactNode> = {
    connections: () => <ConnectionsTab />,
    browsers: () => <BrowsersTab />,
    notifications: () => <NotificationsTab />,
    limits: () => <LimitsTab />,
    general: () => <GeneralTab />,
    account: () => <AccountTab signOut={signOut} preferences={{ typed, setTyped }} />,
  };
  return (
    <section ref={overlay} className={styles.overlay} aria-label="Settings" tabIndex={-1}>
      <PanelHeader title="Settings">
        <IconButton label="Close settings" onClick={closeSettings}>
          <X />
        </IconButton>
      </PanelHeader>
      <Tabs ofPanel label="Settings" tabs={SECTIONS} value={tab} onChange={onTab} />
      {/* A new one for each tab, so that each begins at its top. */}
      <div key={tab} className={styles.body}>
        <div className={styles.column}>{bodies[tab]?.()}</div>
      </div>
      <footer className={styles.footer}>Tindral Desktop v{VERSION}</footer>
    </section>
  );
}
