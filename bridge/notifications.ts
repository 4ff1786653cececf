import { send, sig } from './define';

/** Whoever has chosen nothing yet hears of everything. */
export const ALL_NOTIFICATIONS = {
  desktopNotifications: true,
  soundEnabled: true,
  notifyOnComplete: true,
  notifyOnError: true,
  notifyOnNeedsAttention: true,
};

/** Which system notifications the user wants. */
export type NotificationSettings = typeof ALL_NOTIFICATIONS;

export const notifications = {
  configure: send('notifications:configure', sig<(settings: NotificationSettings) => void>()),
};
