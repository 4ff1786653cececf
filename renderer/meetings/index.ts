import { onDemand } from '../app/on-demand';

export { RecordingProvider } from './recording/recording-provider';
export { useMeetingDetection } from './use-meeting-detection';

/** Recordings go on everywhere, and need only the rest. */
export const MeetingsPanel = onDemand(async () => (await import('./meetings-panel')).MeetingsPanel);
