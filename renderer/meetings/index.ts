import { onDemand } from '../app/on-demand';

export { RecordingProvider } from './recording/recording-provider';
export { useRecording } from './recording/use-recording';
export { useMeetingDetection } from './use-meeting-detection';

/** Recordings go on everywhere, and need only the rest. */
export const MeetingsPanel = onDemand(async () => (await import('./meetings-panel')).MeetingsPanel);
