import { useEffect } from 'react';
import { errorText } from '../app/friendly-errors';
import { useUI } from '../app/ui-state';
import { useRecorder } from './recording/use-recording';
import { recordDetected } from './start-meeting';

/** Records a meeting when the user says so on the card that tells of it. */
export function useMeetingDetection(): void {
  const ui = useUI();
  const recorder = useRecorder();

  useEffect(
    () =>
      window.api.meetings.detection.onOverlayRecord(async function record(meeting) {
        ui.setActiveSidebarItem('meetings');
        try {
          await recordDetected(recorder, meeting);
        } catch (error) {
          console.error('[useMeetingDetection] Record failed:', error);
          ui.tell({
            text: `“${meeting.title}” isn’t being recorded. ${errorText(error)}`,
            action: { label: 'Try again', run: () => void record(meeting) },
          });
        }
      }),
    [ui, recorder],
  );
}
