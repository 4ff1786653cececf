import type {
  PermissionKind,
  PermissionRequestResult,
  PermissionStatus,
  SettingsWindowBounds,
} from '../../bridge/permissions';
import type { MacSystem } from './mac-system';
import boundsScript from './settings-bounds.py?raw';

const PANE = 'x-apple.systempreferences:com.apple.preference.security?';

/** The pane of System Settings in which each permission is given. */
const SETTINGS_URLS = new Map<string, string>([
  ['microphone', `${PANE}Privacy_Microphone`],
  ['screenRecording', `${PANE}Privacy_ScreenCapture`],
  ['accessibility', `${PANE}Privacy_Accessibility`],
]);

/** System Settings needs a moment before it can come to the front. */
const OPENING_MS = 800;

/** What macOS allows the application, and the way to its settings. */
export class MacPermissions {
  private isBoundsFailureTold = false;
  private canReadBounds = true;

  constructor(private readonly system: MacSystem) {}

  async getPermissionStatus(): Promise<PermissionStatus> {
    const { system } = this;
    const screen = system.mediaStatus('screen');
    return {
      microphone: system.mediaStatus('microphone'),
      screenRecording: screen !== 'granted' && (await this.canSeeScreen()) ? 'granted' : screen,
      accessibility: system.isTrusted(false) ? 'granted' : 'denied',
      notifications: system.hasNotifications() ? 'not-determined' : 'denied',
    };
  }

  async request(kind: PermissionKind): Promise<PermissionRequestResult> {
    switch (kind) {
      case 'microphone':
        return { success: await this.system.askForMicrophone() };
      case 'screenRecording':
        await this.mentionScreen();
        this.openPane(kind);
        return { success: false, openedSettings: true };
      case 'accessibility': {
        const isTrusted = this.system.isTrusted(true);
        if (!isTrusted) this.openPane(kind);
        return { success: isTrusted };
      }
      case 'notifications':
        return { success: this.system.hasNotifications() };
      default:
        return { success: false, error: 'Unknown permission type' };
    }
  }

  async openSettings(kind: PermissionKind): Promise<{ success: boolean; error?: string }> {
    // The system lists a program in a pane only once it has asked.
    if (kind === 'microphone') await this.system.askForMicrophone().catch(() => {});
    if (kind === 'screenRecording') await this.mentionScreen();
    if (!SETTINGS_URLS.has(kind)) return { success: false, error: `Unknown permission: ${kind}` };
    this.openPane(kind);
    return { success: true };
  }

  /** Null while System Settings is closed, and where it can't be found out. */
  async getSystemSettingsBounds(): Promise<SettingsWindowBounds | null> {
    if (!this.canReadBounds) return null;
    try {
      const found = (await this.system.run('python3', ['-c', boundsScript], 2_000)).trim();
      return found ? JSON.parse(found) : null;
    } catch (error) {
      // Each further try could bring up the system's offer to install Python.
      if (!isTimeout(error) && !(error instanceof SyntaxError)) this.canReadBounds = false;
      if (!this.isBoundsFailureTold) {
        console.warn('[permissions] CGWindowList bounds query failed — cutout disabled:', error);
        this.isBoundsFailureTold = true;
      }
      return null;
    }
  }

  async positionSystemSettingsWindow(
    x: number,
    y: number,
    width: number,
    height: number,
  ): Promise<boolean> {
    const isNumber = (value: unknown) => Number.isInteger(value) && Math.abs(Number(value)) < 1e5;
    if (![x, y, width, height].every(isNumber)) return false;
    const bounds = [x, y, x + width, y + height].join(', ');
    const script = `tell application "System Settings" to set bounds of window 1 to {${bounds}}`;
    return this.system.run('osascript', ['-e', script], 3_000).then(
      () => true,
      () => false,
    );
  }

  async bringSystemSettingsToFront(): Promise<void> {
    const failures: unknown[] = [];
    // Its name before macOS 13 was another.
    for (const name of ['System Settings', 'System Preferences']) {
      try {
        await this.system.run('osascript', ['-e', `tell application "${name}" to activate`]);
        return;
      } catch (error) {
        failures.push(error);
      }
    }
    console.warn('[permissions] failed to activate System Settings/Preferences:', ...failures);
  }

  private openPane(kind: PermissionKind): void {
    this.system.openLink(SETTINGS_URLS.get(kind)!).catch(() => {});
    setTimeout(() => void this.bringSystemSettingsToFront(), OPENING_MS);
  }

  /** The system may go on saying no after the user said yes: a picture with anything in it tells. */
  private async canSeeScreen(): Promise<boolean> {
    const [picture] = await this.system.screenPictures(2).catch(() => []);
    return picture?.some((byte, index) => index % 4 === 3 && byte > 0) ?? false;
  }

  private async mentionScreen(): Promise<void> {
    await this.system.screenPictures(1).catch(() => {});
  }
}

const isTimeout = (error: unknown): boolean => (error as { killed?: boolean }).killed === true;
