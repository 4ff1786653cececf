import { type ReactNode, useEffect, useState } from 'react';
import { MeetingRecorder } from './meeting-recorder';
import { RecordingCtx } from './use-recording';

/** Holds the recording above all screens, so that it goes on wherever the user is. */
export function RecordingProvider({ children }: { children: ReactNode }) {
  const [recorder] = useState(() => new MeetingRecorder());
  useEffect(() => recorder.connect(), [recorder]);
  return <RecordingCtx value={recorder.now}>{children}</RecordingCtx>;
}
