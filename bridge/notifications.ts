import { send, sig } from './define';

/** Which system notifications the user wants. */
export interface NotificationSettings {
  desktopNotifications: boolean;
  soundEnabled: boolean;
  notifyOnComplete: boolean;
  notifyOnError: boolean;
  notifyOnNeedsAttention: boolean;
}

export const notifications = {
  configure: send('notifications:configure', sig<(settings: NotificationSettings) => void>()),
};
