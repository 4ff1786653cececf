import { useEffect, useState } from 'react';
import { ALL_NOTIFICATIONS } from '../../bridge/notifications';
import { fieldsOf, parseJson } from '../../bridge/shared/json';
import { recall, remember } from './local-notes';
import { useUI } from './ui-state';

const DEFAULTS = {
  autoConnect: true,
  showBrowserOnStart: false,
  minimizeToTray: true,
  ...ALL_NOTIFICATIONS,
  pauseOnRateLimit: true,
};

/** What a user has switched on and off on this machine. */
export type AppSettings = typeof DEFAULTS;
export type AppSetting = keyof AppSettings;

const keyOf = (userId: string) => `tindral_settings_${userId}`;

export function readAppSettings(userId: string): AppSettings {
  return { ...DEFAULTS, ...fieldsOf(parseJson(recall(keyOf(userId)))) };
}

/** Lets the system's notifications follow the settings of whoever is signed in. */
export function useNotificationSettings(): void {
  const { user } = useUI();
  useEffect(() => window.api.notifications.configure(readAppSettings(user.id)), [user.id]);
}

export function useAppSettings() {
  const { user } = useUI();
  const [settings, setSettings] = useState(() => readAppSettings(user.id));
  const change = (name: AppSetting, value: boolean) => {
    // Read anew: each switch holds what it found when it was shown.
    const next = { ...readAppSettings(user.id), [name]: value };
    setSettings(next);
    window.api.notifications.configure(next);
    remember(keyOf(user.id), JSON.stringify(next));
  };
  return [settings, change] as const;
}
