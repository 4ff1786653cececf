import { useEffect } from 'react';
import { useUI } from '../app/ui-state';
import { useRecorder } from './recording/use-recording';
import { recordDetected } from './start-meeting';

/** Records a meeting when the user says so on the card that tells of it. */
export function useMeetingDetection(): void {
  const ui = useUI();
  const recorder = useRecorder();

  useEffect(
    () =>
      window.api.meetings.detection.onOverlayRecord((meeting) => {
        ui.setActiveSidebarItem('meetings');
        void recordDetected(recorder, meeting);
      }),
    [ui, recorder],
  );
}
