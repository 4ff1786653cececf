import { clearSkillDraft, loadSkillDraft, saveSkillDraft } from '../store/skill-memory';
import { isSame, readFields, type SkillFields } from './fields';

const AUTOSAVE_DELAY = 1500;

/** What a form holds at a moment. */
export interface Writing {
  fields: SkillFields;
  isDirty: boolean;
  templateId?: string;
}

/**
 * Keeps what is being written in a form through a quit or a crash. A draft of an earlier time is
 * offered first: until the user has decided, only something newer of theirs may take its place.
 */
export class DraftKeeper {
  /** What an earlier form left behind. */
  offer: SkillFields | undefined;
  private timer: ReturnType<typeof setTimeout> | undefined;
  private latest: Writing | undefined;
  private isOver = false;

  constructor(
    private readonly key: string,
    private readonly opened: SkillFields,
  ) {
    const stored = loadSkillDraft(key);
    const fields = stored && readFields(stored);
    if (fields && !isSame(fields, opened)) this.offer = fields;
  }

  /** Hears of every change. */
  follow(writing: Writing): void {
    clearTimeout(this.timer);
    this.latest = writing;
    if (this.isOver || this.offer) return;
    if (writing.isDirty) this.timer = setTimeout(() => this.write(), AUTOSAVE_DELAY);
    else clearSkillDraft(this.key);
  }

  /** The form shows the offer now, and the next change replaces what is stored. */
  accept(): void {
    this.offer = undefined;
  }

  discard(): void {
    this.offer = undefined;
    clearSkillDraft(this.key);
    if (this.latest) this.follow(this.latest);
  }

  /** The form may be gone in a moment. */
  readonly flush = (): void => {
    clearTimeout(this.timer);
    if (this.isOver || !this.latest?.isDirty) return;
    if (!this.offer || !isSame(this.latest.fields, this.opened)) this.write();
  };

  /** Saved or thrown away: nothing is to be kept. An offer that was not looked at stays. */
  end(): void {
    clearTimeout(this.timer);
    this.isOver = true;
    if (!this.offer) clearSkillDraft(this.key);
  }

  private write(): void {
    if (!this.latest) return;
    const { fields, templateId } = this.latest;
    const savedAt = new Date().toISOString();
    saveSkillDraft(this.key, { ...fields, ...(templateId && { templateId }), savedAt });
  }
}
