import type { TranscriptSegment } from '../../../bridge/meetings';
import { accepted } from '../../app/answers';
import { briefErrorText } from '../../app/friendly-errors';
import { saveMeetingNotes, structureMeetingNotes } from '../../app/rest';
import type { ProcessingStage } from './use-recording';

/**
 * Has a finished recording written down, saves that with its meeting and has notes made of it. Fails in
 * words for the user; the sound is deleted only once its transcript is safe. Returns the meeting's id.
 */
export async function makeNotes(
  recordingId: string,
  show: (stage: ProcessingStage) => void,
  isCancelled: () => boolean,
): Promise<string | undefined> {
  const { recording, transcribe } = window.api.meetings;
  show('transcribing');
  const paths = await recording.listChunks(recordingId);
  if (isCancelled()) return undefined;
  const { success, segments, transcript, error } = await transcribe(paths);
  if (isCancelled()) return undefined;
  const said = segments?.length
    ? segments
    : [{ speaker: 'Speaker', timestamp: '00:00', text: transcript ?? '' }];
  if (!success || !said[0]?.text) {
    if (error) throw new Error(error);
    throw new NothingSaid('No words could be made out in this recording.');
  }
  const meetingId = await save(recordingId, said).catch((error) => {
    throw new Error(`The transcript could not be saved: ${briefErrorText(error)}`);
  });
  const cleanupFailed = (reason: unknown) =>
    console.warn('[RecordingContext] Cleanup failed (non-fatal):', reason);
  recording.cleanup(paths).catch(cleanupFailed);
  if (isCancelled()) return undefined;

  show('structuring');
  await structureMeetingNotes(meetingId).catch((reason) =>
    console.warn('[RecordingContext] AI structuring failed (non-fatal):', reason),
  );
  return meetingId;
}

async function save(
  recordingId: string,
  transcript_segments: TranscriptSegment[],
): Promise<string> {
  const { ensureMeeting } = window.api.meetings.recording;
  const { meetingId } = await accepted(ensureMeeting(recordingId));
  await saveMeetingNotes(meetingId, { transcript_segments });
  return meetingId;
}

/** However often one listens to it. */
export class NothingSaid extends Error {}
