import type { BridgeApi } from '../../../bridge';
import { NO_FILE_SELECTED } from '../../../bridge/dialog';
import type { Done, Outcome } from '../../../bridge/results';
import { messageOf } from '../../../bridge/shared/message-of';
import { getSkillShortcut } from '../../../bridge/shared/running-skill';
import type { NewSkill, Skill, SkillChanges, SkillImportResult } from '../../../bridge/skills';
import { formatFriendlyError } from '../../app/friendly-errors';
import { Observable } from '../../app/observable';
import {
  getSavedSkillIds,
  getSkillRuns,
  giveSkillMemoryTo,
  pruneSavedSkillIds,
  recordSkillRun,
  saveSkillId,
  unsaveSkillId,
} from './skill-memory';

/** A skill with what this computer knows of its runs. */
export interface KnownSkill extends Skill {
  runCount: number;
  lastRunAt?: string;
}

export interface SkillsState {
  /** Unknown until they were read for the first time; a failure later leaves them as they were. */
  skills: readonly KnownSkill[] | undefined;
  error: unknown;
  isLoading: boolean;
  /** The built-in skills in My Skills. */
  savedIds: ReadonlySet<string>;
}

const UNREAD: SkillsState = {
  skills: undefined,
  error: undefined,
  isLoading: false,
  savedIds: new Set(),
};

/** The page's one list of skills, and everything that can be done with them. */
export class SkillsStore {
  readonly state = new Observable(UNREAD);
  private loads = 0;
  private latest: Promise<void> | undefined;

  constructor(private readonly api: () => Pick<BridgeApi, 'skills' | 'dialog' | 'cron'>) {}

  /** To be called when a user has signed in: the next one must not meet the last one's skills. */
  openFor(userId: string): void {
    giveSkillMemoryTo(userId);
    // An answer that is still under way may be the last user's.
    this.loads += 1;
    this.set(UNREAD);
  }

  /** Reads the list anew. Of several at once the last one counts. */
  readonly load = (): Promise<void> => {
    this.latest = this.read();
    return this.latest;
  };

  /** Resolves once the list was read, which may have failed. */
  async ready(): Promise<void> {
    if (!this.state.value.skills) await (this.state.value.isLoading ? this.latest : this.load());
  }

  /** The skill that a text such as "/weekly-digest" calls; the first of those with the same name. */
  async called(text: string): Promise<KnownSkill | undefined> {
    const shortcut = text.trim();
    if (!/^\/\S*$/.test(shortcut)) return undefined;
    await this.ready();
    return this.state.value.skills?.find(({ name }) => getSkillShortcut(name) === shortcut);
  }

  /** A skill went off to the agent. */
  countRun(id: string): void {
    recordSkillRun(id);
    this.set({ skills: this.state.value.skills && withRuns(this.state.value.skills) });
  }

  create(skill: NewSkill): Promise<Outcome<{ data: Skill }>> {
    return this.change(({ skills }) => skills.create(skill));
  }

  update(changes: SkillChanges): Promise<Done> {
    return this.change(({ skills }) => skills.update(changes));
  }

  delete(id: string): Promise<Done> {
    return this.change(({ skills }) => skills.delete(id));
  }

  /** Makes a skill of the user's own out of another. */
  copy({ name, category, description, prompt }: Skill): Promise<Outcome<{ data: Skill }>> {
    return this.create({ name: `${name} (Custom)`, category, description, instructions: prompt });
  }

  restoreVersion(id: string, version: number): Promise<Done> {
    return this.change(({ skills }) => skills.restore(id, version));
  }

  /** Saves skills to a file of the user's choice: those named, or all of the user's own. */
  export(ids: string[]): Promise<Done> {
    return attempt(async () => {
      const { skills, dialog } = this.api();
      const made = await skills.export(ids);
      if (!made.success) return made;
      const types = [{ name: 'Tindral Skill', extensions: ['tindral'] }];
      return dialog.saveFile(made.data, `${made.filename}.tindral`, types);
    });
  }

  /** Takes skills from a file of the user's choice. What it refuses is named in the answer. */
  import(): Promise<Outcome<SkillImportResult>> {
    return attempt(async () => {
      const { skills, dialog } = this.api();
      const chosen = await dialog.openFile();
      if (!chosen.success) return chosen;
      const [file] = chosen.paths;
      if (!file) return { success: false, error: NO_FILE_SELECTED };
      if (!file.name.endsWith('.tindral'))
        return { success: false, error: 'Please select a .tindral file' };
      const text = await dialog.readFile(file.path);
      if ('error' in text) return { success: false, error: text.error };
      if (text.truncated) return { success: false, error: 'File too large (max 1 MB)' };
      const result = await skills.importSkills(text.content);
      if (!result.success)
        return { success: false, error: result.errors[0]?.error ?? 'The file holds no skills' };
      await this.load();
      return { ...result, success: true };
    });
  }

  /** Adds a built-in skill to My Skills; one with a schedule then runs on it. */
  async save(id: string): Promise<Done> {
    this.setSaved(id, true);
    const done = await attempt<object>(() => this.api().cron.syncSkillSave(id));
    if (!done.success) this.setSaved(id, false);
    return done;
  }

  /** Takes a skill out of My Skills, and with it off its schedule. */
  async unsave(id: string): Promise<Done> {
    this.setSaved(id, false);
    const done = await attempt(() => this.api().cron.syncSkillUnsave(id));
    if (!done.success) this.setSaved(id, true);
    return done;
  }

  /** Whether the skill runs by itself. Such a schedule goes with the skill. */
  async isScheduled(id: string): Promise<boolean> {
    const routines = await this.api()
      .cron.list()
      .catch(() => []);
    return routines.some(({ skillId }) => skillId === id);
  }

  private setSaved(id: string, isSaved: boolean): void {
    if (isSaved) saveSkillId(id);
    else unsaveSkillId(id);
    const others = [...this.state.value.savedIds].filter((saved) => saved !== id);
    this.set({ savedIds: new Set(isSaved ? [...others, id] : others) });
  }

  private async read(): Promise<void> {
    this.loads += 1;
    const load = this.loads;
    this.set({ isLoading: true });
    try {
      const skills = await this.api().skills.list();
      if (load !== this.loads) return this.state.value.isLoading ? this.latest : undefined;
      pruneSavedSkillIds(skills.map(({ id }) => id));
      this.set({
        skills: withRuns(skills),
        savedIds: getSavedSkillIds(),
        error: undefined,
        isLoading: false,
      });
    } catch (error) {
      console.error('[SkillsStudio] Failed to load skills:', error);
      if (load === this.loads) this.set({ error, isLoading: false });
    }
  }

  private change<T extends object>(
    action: (api: Pick<BridgeApi, 'skills'>) => Promise<Outcome<T>>,
  ): Promise<Outcome<T>> {
    return attempt(async () => {
      const result = await action(this.api());
      if (result.success) await this.load();
      return result;
    });
  }

  private set(changes: Partial<SkillsState>): void {
    this.state.set({ ...this.state.value, ...changes });
  }
}

function withRuns(skills: readonly Skill[]): KnownSkill[] {
  const runs = getSkillRuns();
  return skills.map((skill) => ({
    runCount: 0,
    ...skill,
    prompt: skill.prompt || `Run the ${skill.name} skill`,
    ...runs[skill.id],
  }));
}

/** Never throws: whoever asked shows the error. */
async function attempt<T>(action: () => Promise<Outcome<T>>): Promise<Outcome<T>> {
  try {
    const result = await action();
    return result.success ? result : { success: false, error: readable(result.error) };
  } catch (error) {
    return { success: false, error: readable(messageOf(error)) };
  }
}

/** The store's own errors are sentences; those of the file system are not. */
function readable(error: string): string {
  return /^E[A-Z]+: /.test(error) ? formatFriendlyError(error) : error;
}

/** Every screen of the page and the chat share this one. */
export const skillsStore = new SkillsStore(() => window.api);
