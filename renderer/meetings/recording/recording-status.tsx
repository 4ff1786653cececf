import { useRecording } from './use-recording';

/**
 * The running recording with its controls, and how far the notes of the last one are. Takes no room
 * while there is neither.
 */
export function RecordingStatus() {
  const isRecording = useRecording((now) => now.isRecording);
  return isRecording && <p>Recording</p>;
}
