/*
 * Offers a button that opens a popover with two choices and reports the chosen one through
 * onRecord; the recording itself is up to the caller. Only whether the popover is open is kept
 * here, while isStarting comes from outside and makes the button busy.
 */
import { Circle, Mic, Video } from 'lucide-react';
import { useState } from 'react';
import { Button, Popover } from '../ui';
import styles from './record-button.module.css';

interface Props {
  isStarting: boolean;
  /**
   * True for microphone and system audio, false for the microphone alone.
   */
  onRecord: (captureSystemAudio: boolean) => void;
}

/** Begins a recording, once one has said of what. */
export function RecordButton({ isStarting, onRecord }: Props) {
  const [isOpen, setIsOpen] = useState(false);
  // The popover is controlled by isOpen, so a choice has to close it.
  const choose = (captureSystemAudio: boolean) => {
    setIsOpen(false);
    onRecord(captureSystemAudio);
  };
  return (
    <Popover
      label="What to record"
      open={isOpen}
      onOpenChange={setIsOpen}
      trigger={
        <Button
          size="sm"
          variant="primary"
          busy={isStarting && 'Starting…'}
          data-demo-tour="meetings-record"
        >
          <Circle size={10} fill="currentColor" aria-hidden />
          Record
        </Button>
      }
    >
      <div className={styles.choices}>
        <button type="button" onClick={() => choose(true)}>
          <Video aria-hidden />
          <strong>Meeting call</strong>
          <small>Mic + system audio (Google Meet, Zoom)</small>
        </button>
        <button type="button" onClick={() => choose(false)}>
          <Mic aria-hidden />
          <strong>Microphone only</strong>
          <small>In-person meeting or voice memo</small>
        </button>
      </div>
    </Popover>
  );
}
