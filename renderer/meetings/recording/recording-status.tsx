import { useEffect, useRef } from 'react';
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
  const place = useRef<HTMLDivElement>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the pressed button has gone with these
  useEffect(() => {
    if (document.activeElement === document.body) place.current?.focus({ preventScroll: true });
  }, [isRecording, processingStage === null]);
  return (
    <div ref={place} className={styles.place} tabIndex={-1}>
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
    </div>
  );
}
