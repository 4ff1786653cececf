import { fieldsOf, parseJson } from '../../../bridge/shared/json';
import { recall, remember } from '../../app/local-notes';
import { Observable } from '../../app/observable';
import { updateMeeting } from '../../app/rest';
import type { MeetingRecord } from './records';

const RETRY_MS = 30_000;

export type Changes = Partial<Pick<MeetingRecord, 'title' | 'ai_notes'>>;

/**
 * What the user has changed of their meetings. A change shows at once and is sent right after; one that
 * could not be saved stays here and on this machine, with all that came after it, until it is.
 */
export class MeetingEdits {
  /** What is being asked about meetings, which may be closed meanwhile. */
  readonly questions = new Map<string, string>();
  private readonly edits: Map<string, Changes>;
  private readonly key: string;
  private readonly saving = new Set<string>();
  /** What could not be saved, each with its next attempt. */
  private readonly failed = new Map<string, ReturnType<typeof setTimeout>>();
  /** Another number after each change. */
  readonly version = new Observable(0);

  /** `onSaved` puts what is saved into what the page has from the backend. */
  constructor(
    userId: string,
    private readonly onSaved: (id: string, changes: Changes) => void,
  ) {
    this.key = `tindral_meeting_edits_${userId}`;
    const kept = fieldsOf(parseJson(recall(this.key))) as Record<string, Changes>;
    this.edits = new Map(Object.entries(kept));
  }

  /** Sends what the last start of the application has left unsaved. */
  saveAll(): void {
    for (const id of this.edits.keys()) void this.save(id);
  }

  change(id: string, changes: Changes): void {
    this.edits.set(id, { ...this.edits.get(id), ...changes });
    this.keep();
    this.changed();
    void this.save(id);
  }

  /** Sends what is not saved yet, one request at a time: a late one must not undo a newer one. */
  async save(id: string): Promise<void> {
    if (this.saving.has(id)) return;
    this.saving.add(id);
    clearTimeout(this.failed.get(id));
    this.changed();
    try {
      for (let sent = this.edits.get(id); sent; sent = this.edits.get(id)) {
        await updateMeeting(id, sent);
        this.onSaved(id, sent);
        if (this.edits.get(id) === sent) this.edits.delete(id);
        this.keep();
      }
      this.failed.delete(id);
    } catch (error) {
      this.failed.set(
        id,
        setTimeout(() => void this.save(id), RETRY_MS),
      );
      console.error('[Meetings] Failed to save changes:', error);
    }
    this.saving.delete(id);
    this.changed();
  }

  /** A meeting as the user has left it. */
  apply(meeting: MeetingRecord): MeetingRecord {
    return { ...meeting, ...this.edits.get(meeting.id) };
  }

  /** Whether changes could not be saved, until they are. */
  hasFailed(id: string): boolean {
    return this.failed.has(id);
  }

  isSaving(id: string): boolean {
    return this.saving.has(id);
  }

  private keep() {
    const edits = JSON.stringify(Object.fromEntries(this.edits));
    remember(this.key, this.edits.size > 0 ? edits : undefined);
  }

  private changed() {
    this.version.set(this.version.value + 1);
  }
}
