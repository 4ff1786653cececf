/*
 * Builds the two meeting detectors with what they share, and connects them to the page, the
 * overlay and the system's wake-up signal. Both detectors report through the same send and the
 * same overlay; the user's reaction comes back through the overlay's callbacks or the page's
 * channels. Building starts no detector: that is left to startMeetingDetectors.
 */
import { join } from 'node:path';
import { app, powerMonitor, shell } from 'electron';
import { systemClock as clock } from '../../../bridge/shared/clock';
import { proxyApiRequest } from '../../backend/proxy-channel';
import { handle, safeSend as send } from '../../shell/channels';
import { resourceFile } from '../../shell/paths';
import { commandsWithin } from '../../shell/run-command';
import { focusMainWindow } from '../../shell/window';
import { getAuthService } from '../../sign-in/auth-service';
import { getRecordingState } from '../recording/audio-files';
import { CalendarDetector } from './calendar-detector';
import { CalendarSource } from './calendar-source';
import { MeetingFinder } from './meeting-finder';
import { MicDetector } from './mic-detector';
import { DetectionOverlay } from './overlay';
import { openOverlayWindow, registerOverlayChannels } from './overlay-window';
import { DetectionSettings } from './settings';

/**
 * Meant for a single command. One look of the finder may await eight in turn: four pgrep calls,
 * three tab scripts and one for window titles.
 */
const COMMAND_LIMIT_MS = 5_000;
const MAX_ID_LENGTH = 256;
/**
 * Longer than for ids, since the key of a meeting in a browser is the whole address of its tab.
 */
const MAX_KEY_LENGTH = 512;

const userId = () => getAuthService()?.getUserId() ?? null;

const settings = new DetectionSettings(() =>
  join(app.getPath('userData'), 'meeting-detection-config.json'),
);
/**
 * One source for both detectors, so that they share its caches.
 */
const calendar = new CalendarSource({ clock, userId, request: proxyApiRequest });
const finder = new MeetingFinder({
  clock,
  run: commandsWithin(COMMAND_LIMIT_MS),
  onRefused: (browser) => send('meetings:detection:permission-needed', { browser }),
});
/**
 * The callbacks name micDetector, which is created further down and itself needs this overlay.
 * That works because they run only after the module has loaded.
 */
const overlay = new DetectionOverlay({
  clock,
  userId,
  open: openOverlayWindow,
  openLink: (link) =>
    void shell.openExternal(link).catch((error) => console.error('No browser opened:', error)),
  onRecord: ({ appId, title, eventId }) => {
    focusMainWindow();
    send('meetings:detection:overlay-record', { appId, title, eventId });
  },
  onDismiss: ({ appId }) => {
    micDetector.dismissMicSession(appId);
    send('meetings:detection:overlay-dismissed', appId);
  },
  // An offer that ran out is dismissed for the microphone detector too, but the page gets no
  // message.
  onTimeout: ({ appId }) => micDetector.dismissMicSession(appId),
});
/**
 * show is passed on without its object and later called bare, so it must not depend on the
 * caller's this.
 */
const told = { clock, settings, calendar, send, showOverlay: overlay.show };
const calendarDetector = new CalendarDetector(told);
const micDetector = new MicDetector({
  ...told,
  userId,
  finder,
  helper: () => resourceFile(join('helpers', 'audio-monitor')),
  recording: getRecordingState,
});

/**
 * Kept as a constant because off removes a listener only when given the same function.
 */
const lookAgain = () => calendarDetector.start();

export function startMeetingDetectors(): void {
  calendarDetector.start();
  powerMonitor.on('resume', lookAgain);
  // Nothing else tells programs who uses the microphone, or which pages a browser shows.
  if (process.platform === 'darwin') micDetector.start();
  console.log('[Main] Meeting detectors started');
}

export function stopMeetingDetectors(): void {
  powerMonitor.off('resume', lookAgain);
  calendarDetector.stop();
  // Also runs where start was skipped, so stop has to bear a detector that never started.
  micDetector.stop();
}

/** Takes the offer to record off the screen. */
export const hideDetectionOverlay = () => overlay.hide();

export function registerDetectionChannels(): void {
  const done = { success: true } as const;
  // Either id may be absent or malformed and is then passed over; the pending detection is cleared
  // regardless.
  handle('meetings:detection:dismiss', (appId, eventId) => {
    if (isId(appId)) micDetector.dismissMicSession(appId);
    if (isId(eventId)) calendarDetector.dismissEvent(eventId);
    micDetector.clearPendingDetection();
    return done;
  });
  handle('meetings:detection:get-pending', () => micDetector.getPendingDetection());
  handle('meetings:detection:clear-pending', () => {
    micDetector.clearPendingDetection();
    return done;
  });
  handle('meetings:detection:permission-retry', () => {
    micDetector.retryAfterPermissionGrant();
    return done;
  });
  handle('meetings:detection:activate-session', (appId, meetingKey) => {
    if (isId(appId) && isId(meetingKey, MAX_KEY_LENGTH)) {
      micDetector.activateSessionForRecording(appId, meetingKey);
    }
    return done;
  });
  handle('meetings:detection:config:get', () => settings.loadConfig());
  handle('meetings:detection:config:set', (patch) => settings.saveConfig(patch));
  registerOverlayChannels(overlay);
}

/**
 * Narrows what the page sends to a short text of letters, digits and _ - . : @ /. An empty text
 * fails, as does one with a space.
 */
const isId = (value: unknown, maxLength = MAX_ID_LENGTH): value is string =>
  typeof value === 'string' && value.length <= maxLength && /^[\w\-.:@/]+$/.test(value);
