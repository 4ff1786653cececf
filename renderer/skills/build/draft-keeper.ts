import {
  clearSkillDraft,
  loadSkillDraft,
  type SkillDraft,
  saveSkillDraft,
} from '../store/skill-memory';
import { isSame, readFields, type SkillFields } from './fields';

/** What a form holds at a moment. */
export interface Writing {
  fields: SkillFields;
  isDirty: boolean;
  templateId?: string;
}

/**
 * Keeps what is being written in a form through a quit or a crash, each change at once. A draft of an
 * earlier time is offered first: until the user has decided, only writing of theirs may take its place.
 */
export class DraftKeeper {
  private readonly stored: SkillDraft | undefined;
  /** What an earlier form left behind. */
  offer: SkillFields | undefined;
  private latest: Writing | undefined;

  constructor(
    private readonly key: string,
    private readonly opened: SkillFields,
  ) {
    this.stored = loadSkillDraft(key);
    const fields = this.stored && readFields(this.stored);
    if (fields && !isSame(fields, opened)) this.offer = fields;
  }

  /** Hears of every change. */
  follow(writing: Writing): void {
    this.latest = writing;
    const { fields, isDirty, templateId } = writing;
    if (!isDirty || (this.offer && isSame(fields, this.opened))) {
      this.forget();
      return;
    }
    const savedAt = new Date().toISOString();
    saveSkillDraft(this.key, { ...fields, ...(templateId && { templateId }), savedAt });
  }

  /** The form shows the offer now, and keeps that. */
  accept(): void {
    this.offer = undefined;
  }

  discard(): void {
    this.offer = undefined;
    if (this.latest) this.follow(this.latest);
  }

  /** What the form holds was saved or thrown away. An offer that was not looked at stays. */
  forget(): void {
    if (this.offer && this.stored) saveSkillDraft(this.key, this.stored);
    else clearSkillDraft(this.key);
  }
}
