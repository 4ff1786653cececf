/*
 * Puts together the general settings: startup, window, updates, the product tour and the user's
 * own key. The switches read and write the app settings by name through SettingSwitch, and the
 * update row and the key section look after themselves. The tour is started by an event on the
 * window, so this tab needs no reference to it.
 */
import { useUI } from '../../app/ui-state';
import { Button } from '../../ui';
import { Group, Row } from '../group';
import { OwnKeySection } from '../own-key/own-key-section';
import { SettingSwitch } from '../setting-switch';
import { UpdateRow } from '../update-row';

export function GeneralTab() {
  const { closeSettings } = useUI();
  return (
    <>
      <Group title="Startup">
        <SettingSwitch
          name="autoConnect"
          label="Auto-connect on launch"
          hint="Start working as soon as the app opens"
        />
        <SettingSwitch
          name="showBrowserOnStart"
          label="Show browser window"
          hint="Open the browser automatically on startup"
        />
      </Group>
      <Group title="Window">
        <SettingSwitch
          name="minimizeToTray"
          label="Minimize to system tray"
          hint="Keep running in the background when closed"
        />
      </Group>
      <Group title="Updates">
        <UpdateRow />
      </Group>
      <Group title="Product Tour">
        <Row title="Replay tour" text="Walk through Tindral's key features again">
          <Button
            size="sm"
            onClick={() => {
              // The tour hears it, and runs over the main view.
              window.dispatchEvent(new Event('demo-tour-replay'));
              // dispatchEvent runs its listeners before it returns, so the tour has heard the
              // event by the time settings close.
              closeSettings();
            }}
          >
            Start tour
          </Button>
        </Row>
      </Group>
      <OwnKeySection />
    </>
  );
}
