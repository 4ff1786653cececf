import { execFile } from 'node:child_process';
import { promisify } from 'node:util';
import { desktopCapturer, Notification, shell, systemPreferences } from 'electron';

const execute = promisify(execFile);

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
  /** Runs a program, not a shell, and answers what it wrote. */
  run: (program: string, args: string[], timeout?: number) => Promise<string>;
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
  run: async (program, args, timeout = 0) => (await execute(program, args, { timeout })).stdout,
};
