import { Notification } from 'electron';
import { expect, test, vi } from 'vitest';
import { ALL_NOTIFICATIONS, type NotificationSettings } from '../../bridge/notifications';
import { listen } from './channels';
import { registerNotificationChannels, showNotification } from './notifications';

vi.mock('./channels');

test('the system tells only what the user wants to hear of', () => {
  vi.spyOn(Notification, 'isSupported').mockReturnValue(true);
  const show = vi.spyOn(Notification.prototype, 'show').mockReturnValue();
  registerNotificationChannels();
  const configure = vi.mocked(listen<'notifications:configure'>).mock.lastCall![1];
  const shown = (changes: Partial<NotificationSettings>) => {
    show.mockClear();
    configure({ ...ALL_NOTIFICATIONS, ...changes });
    for (const trigger of ['complete', 'error'] as const)
      showNotification({ title: trigger, body: '', trigger, onClick: () => {} });
    return show.mock.calls.length;
  };
  expect(shown({})).toBe(2);
  expect(shown({ notifyOnError: false })).toBe(1);
  expect(shown({ desktopNotifications: false })).toBe(0);
});
