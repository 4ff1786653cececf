import { Banner } from '../../ui';
import { ProcessingOverlay } from './processing-overlay';
import { RecordingBar } from './recording-bar';
import styles from './recording-bar.module.css';
import { useRecording } from './use-recording';

/**
 * The running recording with its controls, and how far the notes of the last one are. Takes no room
 * while there is neither.
 */
export function RecordingStatus() {
  const recording = useRecording();
  const { isRecording, audioWarning, processingStage } = recording;
  return (
    <>
      {isRecording && (
        <RecordingBar
          elapsed={recording.elapsed}
          audioLevel={recording.audioLevel}
          isPaused={recording.isPaused}
          onPause={recording.pauseRecording}
          onResume={recording.resumeRecording}
          onStop={recording.stopAndTranscribe}
        />
      )}
      {isRecording && audioWarning && (
        <Banner tone="warning" className={styles.warning}>
          {audioWarning}
        </Banner>
      )}
      {processingStage && (
        <ProcessingOverlay stage={processingStage} onCancel={recording.cancelProcessing} />
      )}
    </>
  );
}
