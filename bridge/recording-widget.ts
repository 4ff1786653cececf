import { listener, send, sig } from './define';

/** What the small window of a running recording hears and says. */
export const recordingWidget = {
  onAudioLevel: listener('audio-level', sig<(level: number) => void>()),
  onPausedState: listener('paused-state', sig<(paused: boolean) => void>()),
  onElapsed: listener('elapsed', sig<(seconds: number) => void>()),
  click: send('recording-widget:click'),
  pause: send('recording-widget:pause'),
  resume: send('recording-widget:resume'),
  stop: send('recording-widget:stop'),
};
