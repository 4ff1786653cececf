import { useEffect } from 'react';
import { errorText } from '../app/friendly-errors';
import { useUI } from '../app/ui-state';
import { useRecording } from './recording/use-recording';
import { recordDetected } from './start-meeting';

/** Records a meeting when the user says so on the card that tells of it. */
export function useMeetingDetection(): void {
  const ui = useUI();
  const startRecording = useRecording((recording) => recording.startRecording);

  useEffect(() => {
    const { detection } = window.api.meetings;
    return detection.onOverlayRecord(async function record(meeting) {
      const start = async (meetingId: string) => {
        // What comes first is answered first: the main process must know what is being recorded.
        void detection.activateSession(meeting.appId, meeting.eventId ?? `mic-${meetingId}`);
        await startRecording(meetingId);
        void detection.clearPending();
      };
      ui.setActiveSidebarItem('meetings');
      try {
        await recordDetected(start, meeting);
      } catch (error) {
        console.error('[useMeetingDetection] Record failed:', error);
        ui.tell({
          text: `“${meeting.title}” isn’t being recorded. ${errorText(error)}`,
          action: { label: 'Try again', run: () => void record(meeting) },
        });
      }
    });
  }, [ui, startRecording]);
}
