import { isObject, parseJson } from '../../../bridge/shared/json';
import type { SkillDraftFields } from '../../../bridge/skills';

const SAVED_SKILLS_KEY = 'tindral-saved-skills';
const OLD_SAVED_SKILLS_KEY = 'tindral-saved-skill-ids';
const SAVED_SKILLS_MIGRATED_KEY = 'tindral-saved-skills-migrated';
const SKILL_RUNS_KEY = 'tindral-skill-runs';
const SKILL_DRAFT_PREFIX = 'tindral_skill_draft_';
/** All of the above. */
const NOTE_RE = /^tindral[-_](?:saved[-_])?skill/;
const OWNER_KEY = 'tindral_notes_on_skills_of';

export interface SkillRunRecord {
  runCount: number;
  lastRunAt: string;
}

/** What the user was writing when the form closed. */
export interface SkillDraft extends Omit<SkillDraftFields, 'category'> {
  category: string;
  /** The template it began from. */
  templateId?: string;
  savedAt: string;
}

/** Whose notes these are from now on: the last user's are put aside until they return. */
export function giveSkillMemoryTo(userId: string): void {
  attempt('hand over the notes on skills', () => {
    const owner = localStorage.getItem(OWNER_KEY);
    if (owner === userId) return;
    const shelfOf = (user: string) => `${OWNER_KEY}_${user}:`;
    const keys = Object.keys(localStorage);
    if (owner) for (const key of keys) if (NOTE_RE.test(key)) rename(key, shelfOf(owner) + key);
    const shelf = shelfOf(userId);
    for (const key of keys) if (key.startsWith(shelf)) rename(key, key.slice(shelf.length));
    localStorage.setItem(OWNER_KEY, userId);
  });
}

/** The ids of the built-in skills that the user added to My Skills. */
export function getSavedSkillIds(): Set<string> {
  const ids = attempt('load saved skill IDs', () => {
    if (localStorage.getItem(SAVED_SKILLS_MIGRATED_KEY) === null) {
      const old = readList(OLD_SAVED_SKILLS_KEY);
      if (old.length > 0) write(SAVED_SKILLS_KEY, old);
      localStorage.setItem(SAVED_SKILLS_MIGRATED_KEY, '1');
    }
    return readList(SAVED_SKILLS_KEY);
  });
  return new Set(ids);
}

export function saveSkillId(id: string): void {
  attempt('save skill ID', () => write(SAVED_SKILLS_KEY, [...getSavedSkillIds().add(id)]));
}

export function unsaveSkillId(id: string): void {
  attempt('unsave skill ID', () =>
    write(
      SAVED_SKILLS_KEY,
      [...getSavedSkillIds()].filter((saved) => saved !== id),
    ),
  );
}

/** Forgets saved skills that are gone. A list without any skill is a failure, not a reason. */
export function pruneSavedSkillIds(validIds: readonly string[]): void {
  const saved = [...getSavedSkillIds()];
  const valid = saved.filter((id) => validIds.includes(id));
  if (validIds.length === 0 || valid.length === saved.length) return;
  attempt('prune saved skill IDs', () => write(SAVED_SKILLS_KEY, valid));
}

export function getSkillRuns(): Record<string, SkillRunRecord> {
  return attempt('load skill runs', () => readObject<SkillRunRecord>(SKILL_RUNS_KEY)) ?? {};
}

export function recordSkillRun(skillId: string): void {
  attempt('record skill run', () => {
    const runs = getSkillRuns();
    const runCount = (runs[skillId]?.runCount ?? 0) + 1;
    write(SKILL_RUNS_KEY, {
      ...runs,
      [skillId]: { runCount, lastRunAt: new Date().toISOString() },
    });
  });
}

/** `key` is the id of the skill being edited, or "new". */
export function saveSkillDraft(key: string, draft: SkillDraft): void {
  attempt('save skill draft', () => write(SKILL_DRAFT_PREFIX + key, draft));
}

export function loadSkillDraft(key: string): SkillDraft | undefined {
  return attempt('load skill draft', () => {
    const draft = readObject<string>(SKILL_DRAFT_PREFIX + key);
    const text = (name: keyof SkillDraft) => String(draft?.[name] ?? '');
    return (
      draft && {
        name: text('name'),
        description: text('description'),
        category: text('category'),
        instructions: text('instructions'),
        savedAt: text('savedAt'),
        ...(draft.templateId && { templateId: draft.templateId }),
      }
    );
  });
}

export function clearSkillDraft(key: string): void {
  attempt('clear skill draft', () => localStorage.removeItem(SKILL_DRAFT_PREFIX + key));
}

function rename(key: string, to: string): void {
  const value = localStorage.getItem(key) ?? '';
  localStorage.removeItem(key);
  localStorage.setItem(to, value);
}

function write(key: string, value: unknown): void {
  localStorage.setItem(key, JSON.stringify(value));
}

function readList(key: string): string[] {
  const value = read(key);
  return Array.isArray(value) ? value : [];
}

function readObject<T>(key: string): Record<string, T> | undefined {
  const value = read(key);
  return isObject(value) ? (value as Record<string, T>) : undefined;
}

/** Nothing for a damaged value, which the next write replaces. */
const read = (key: string) => parseJson(localStorage.getItem(key));

/** The storage may be full or locked: then what it would remember is lost, and nothing else. */
function attempt<T>(what: string, action: () => T): T | undefined {
  try {
    return action();
  } catch (error) {
    console.error(`[Persistence] Failed to ${what}:`, error);
    return undefined;
  }
}
