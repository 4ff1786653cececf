import { desktopCapturer, Notification, shell, systemPreferences } from 'electron';
import { commandsWithin, type RunCommand } from '../shell/run-command';

/** What is asked of macOS, so that tests can answer in its place. */
export interface MacSystem {
  mediaStatus: (kind: 'microphone' | 'screen') => string;
  askForMicrophone: () => Promise<boolean>;
  /** Whether the application may look at other windows; `prompt` lets the system ask the user. */
  isTrusted: (prompt: boolean) => boolean;
  /** A small picture of each screen, four bytes a pixel. */
  screenPictures: (size: number) => Promise<Uint8Array[]>;
  hasNotifications: () => boolean;
  openLink: (link: string) => Promise<void>;
  run: RunCommand;
}

export const macSystem: MacSystem = {
  mediaStatus: (kind) => systemPreferences.getMediaAccessStatus(kind),
  askForMicrophone: () => systemPreferences.askForMediaAccess('microphone'),
  isTrusted: (prompt) => systemPreferences.isTrustedAccessibilityClient(prompt),
  async screenPictures(size) {
    const thumbnailSize = { width: size, height: size };
    const sources = await desktopCapturer.getSources({ types: ['screen'], thumbnailSize });
    return sources.map(({ thumbnail }) => thumbnail.toBitmap());
  },
  hasNotifications: () => Notification.isSupported(),
  openLink: (link) => shell.openExternal(link),
  run: commandsWithin(0),
};
