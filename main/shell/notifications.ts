import { Notification } from 'electron';
import { ALL_NOTIFICATIONS } from '../../bridge/notifications';
import { listen } from './channels';
import { focusMainWindow, showMainWindow } from './window';

const TRIGGERS = {
  complete: 'notifyOnComplete',
  error: 'notifyOnError',
  attention: 'notifyOnNeedsAttention',
} as const;

let settings = ALL_NOTIFICATIONS;

/** The page keeps what each user has chosen, and tells it whenever it changes. */
export function registerNotificationChannels(): void {
  listen('notifications:configure', (chosen) => {
    settings = chosen;
  });
}

interface Notice {
  title: string;
  body: string;
  /** What it is about: the user may not want to hear of each. */
  trigger: keyof typeof TRIGGERS;
  /** Called once the window is in front. */
  onClick: () => void;
}

/** Those still to be seen: one that nobody holds is swept away, and its click with it. */
const shown = new Set<Notification>();

/** Tells the user by the system, unless they don't want that. */
export function showNotification({ title, body, trigger, onClick }: Notice): void {
  if (!settings.desktopNotifications || !settings[TRIGGERS[trigger]]) return;
  if (!Notification.isSupported()) return;
  const notification = new Notification({ title, body, silent: !settings.soundEnabled });
  shown.add(notification);
  notification.on('close', () => shown.delete(notification));
  notification.on('failed', (_event, error) => {
    shown.delete(notification);
    console.warn('[Notifications] The system refused one:', error);
  });
  notification.on('click', () => {
    showMainWindow();
    focusMainWindow();
    onClick();
  });
  notification.show();
}
