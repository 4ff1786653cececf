/*
 * Lists the switches for notifications: first how they are delivered, then which events set them
 * off. Each switch saves its own app setting at once, so there is no draft and no button to save.
 * The names have to be keys of AppSetting, which the compiler checks.
 */
import { Group } from '../group';
import { SettingSwitch } from '../setting-switch';

export function NotificationsTab() {
  return (
    <>
      <Group title="Delivery">
        <SettingSwitch
          name="desktopNotifications"
          label="Desktop notifications"
          hint="Show system alerts for important events"
        />
        <SettingSwitch
          name="soundEnabled"
          label="Sound effects"
          hint="Play sounds when things happen"
        />
      </Group>
      <Group title="Triggers">
        <SettingSwitch
          name="notifyOnComplete"
          label="Task completed"
          hint="When a task you requested finishes"
        />
        <SettingSwitch
          name="notifyOnError"
          label="Errors & issues"
          hint="When something goes wrong"
        />
        <SettingSwitch
          name="notifyOnNeedsAttention"
          label="Missed routines"
          hint="When a routine could not run at its time"
        />
      </Group>
    </>
  );
}
