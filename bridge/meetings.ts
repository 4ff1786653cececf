import { listener, request, send, sig, signal } from './define';

export const meetings = {
  recording: {
    checkPermissions: request('meetings:recording:checkPermissions', sig<() => unknown>()),
    start: request('meetings:recording:start', sig<(meetingId: string) => unknown>()),
    writeChunk: request(
      'meetings:recording:chunk',
      sig<(data: Uint8Array, track?: string) => unknown>(),
    ),
    writeTrackChunk: request(
      'meetings:recording:transcribe-track-chunk',
      sig<(data: Uint8Array, track: string) => unknown>(),
    ),
    stop: request('meetings:recording:stop', sig<() => unknown>()),
    state: request('meetings:recording:state', sig<() => unknown>()),
    listChunks: request('meetings:recording:listChunks', sig<(meetingId: string) => unknown>()),
    showWidget: request('meetings:recording:showWidget', sig<() => unknown>()),
    hideWidget: request('meetings:recording:hideWidget', sig<() => unknown>()),
    sendAudioLevel: send('meetings:widget:audioLevel', sig<(level: number) => void>()),
    sendElapsed: send('meetings:widget:elapsed', sig<(seconds: number) => void>()),
    sendPausedState: send('meetings:widget:paused', sig<(paused: boolean) => void>()),
    onPauseFromWidget: signal('recording:pause-from-widget'),
    onResumeFromWidget: signal('recording:resume-from-widget'),
    onStopFromWidget: signal('recording:stop-from-widget'),
    cleanup: request('meetings:recording:cleanup', sig<(chunkPaths: string[]) => unknown>()),
  },
  transcribe: request('meetings:transcribe', sig<(chunkPaths: string[]) => unknown>()),
  detection: {
    dismiss: request(
      'meetings:detection:dismiss',
      sig<(appId: string, eventId?: string) => unknown>(),
    ),
    getPending: request('meetings:detection:get-pending', sig<() => unknown>()),
    clearPending: request('meetings:detection:clear-pending', sig<() => unknown>()),
    retryPermission: request('meetings:detection:permission-retry', sig<() => unknown>()),
    activateSession: request(
      'meetings:detection:activate-session',
      sig<(appId: string, meetingKey: string) => unknown>(),
    ),
    getConfig: request('meetings:detection:config:get', sig<() => unknown>()),
    setConfig: request('meetings:detection:config:set', sig<(patch: unknown) => unknown>()),
    onDetected: listener('meetings:detection:detected', sig<(detection: unknown) => void>()),
    onPermissionNeeded: listener(
      'meetings:detection:permission-needed',
      sig<(need: { browser: string }) => void>(),
    ),
    onRecordingAutoStop: signal('recording:stop-from-widget'),
    onOverlayRecord: listener(
      'meetings:detection:overlay-record',
      sig<(meeting: unknown) => void>(),
    ),
    onOverlayDismissed: listener(
      'meetings:detection:overlay-dismissed',
      sig<(appId: string) => void>(),
    ),
  },
};
