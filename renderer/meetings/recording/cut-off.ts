import { accepted } from '../../app/answers';
import { getMeeting } from '../../app/rest';
import { readMeeting } from '../data/records';

const AGAIN_MS = 5 * 60_000;

/**
 * Has the notes made of recordings that were cut off: by a crash, by the application's end, or by a
 * backend that took nothing. Waits for the backend; the returned function ends that.
 */
export function finishCutOff(makeNotes: (recordingId: string) => Promise<void>): () => void {
  const { recording } = window.api.meetings;
  let isOver = false;
  let timer: ReturnType<typeof setTimeout>;

  const finish = async (recordingIds: string[]) => {
    const left: string[] = [];
    for (const id of recordingIds) {
      if (isOver) return;
      try {
        const { meetingId } = await accepted(recording.ensureMeeting(id));
        const { notes } = readMeeting(await getMeeting(meetingId));
        // Only the sound was not deleted any more.
        const isSaved = notes.some(({ transcript_segments }) => transcript_segments.length > 0);
        if (isSaved) await recording.cleanup(await recording.listChunks(id));
        else await makeNotes(id);
      } catch (error) {
        console.warn('[RecordingContext] A recording waits for its notes:', error);
        left.push(id);
      }
    }
    if (left.length > 0 && !isOver) timer = setTimeout(() => void finish(left), AGAIN_MS);
  };
  recording
    .listUnfinished()
    .then((all) => all.filter(({ isRecording, isGivenUp }) => !isRecording && !isGivenUp))
    .then((left) => finish(left.map(({ recordingId }) => recordingId)))
    .catch((error) => console.error('[RecordingContext] Old recordings not found:', error));
  return () => {
    isOver = true;
    clearTimeout(timer);
  };
}
