import { errorText } from '../../app/friendly-errors';
import { makeNotes, NothingSaid } from './make-notes';
import type { ProcessingStage, RecordingContextValue } from './use-recording';

const DONE_MS = 1_500;

/** Notes that are being made of a recording. */
interface Job {
  recordingId: string;
  /** One that was replaced by the next recording can't be given up, only hidden until its next stage. */
  isBackground: boolean;
  isCancelled: boolean;
}

/** Makes the notes of recordings. Several may be under way; the last news is shown. */
export class NoteJobs {
  /** The one whose stage is shown. */
  private shown: Job | undefined;
  private readonly running = new Map<string, Job>();

  constructor(
    private readonly tell: (
      news: Partial<Pick<RecordingContextValue, 'processingStage' | 'notedMeetingId' | 'error'>>,
    ) => void,
    /** After a sign-out nothing is sent: it would come from the next user. */
    private readonly isClosed: () => boolean,
  ) {}

  async make(recordingId: string, isBackground: boolean): Promise<void> {
    // A double click: the meeting would get its transcript twice.
    if (this.running.get(recordingId)?.isCancelled === false) return;
    const job: Job = { recordingId, isBackground, isCancelled: false };
    this.running.set(recordingId, job);
    const isCancelled = () => this.isClosed() || job.isCancelled;
    try {
      const show = (stage: ProcessingStage) => this.show(job, stage);
      const notedMeetingId = await makeNotes(recordingId, show, isCancelled);
      if (isCancelled()) return;
      this.tell({ notedMeetingId });
      this.show(job, 'done');
      setTimeout(() => this.show(job, null), DONE_MS);
    } catch (error) {
      console.error('[RecordingContext] Transcription pipeline failed:', error);
      this.show(job, null);
      if (isCancelled()) return;
      const isHopeless = error instanceof NothingSaid;
      const kept = 'The audio was kept on this computer';
      const next = isHopeless ? '.' : ', and is tried again when Tindral next starts.';
      const reason = errorText(error).replace(/[^.!?]$/, '$&.');
      this.tell({ error: `${reason} ${kept}${next}` });
      if (isHopeless) await giveUp(recordingId);
    } finally {
      if (this.running.get(recordingId) === job) this.running.delete(recordingId);
    }
  }

  cancelShown(): void {
    if (this.shown && !this.shown.isBackground) {
      this.shown.isCancelled = true;
      void giveUp(this.shown.recordingId);
    }
    this.tell({ processingStage: null });
  }

  /** A stage that is over ends only what its own job has shown. */
  private show(job: Job, processingStage: ProcessingStage | null): void {
    if (job.isCancelled || (!processingStage && job !== this.shown)) return;
    this.shown = job;
    this.tell({ processingStage });
  }
}

/** No notes are to be made of a recording at the next start either. */
export async function giveUp(recordingId: string): Promise<void> {
  await window.api.meetings.recording
    .giveUp(recordingId)
    .catch((error) => console.warn('[RecordingContext] Not given up:', error));
}
