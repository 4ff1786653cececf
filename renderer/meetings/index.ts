export { RecordingStatus } from './recording/recording-status';
export { useRecording } from './recording/use-recording';
