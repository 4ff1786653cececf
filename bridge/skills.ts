import { request, sig } from './define';
import type { Done, Outcome } from './results';

export const SKILL_CATEGORIES = [
  'Daily',
  'LinkedIn',
  'Email',
  'Newsletter',
  'Sales',
  'Research',
  'Calendar',
  'Custom',
] as const;
export type SkillCategory = (typeof SKILL_CATEGORIES)[number];

export const MAX_SKILL_NAME_LENGTH = 80;
export const MAX_SKILL_DESCRIPTION_LENGTH = 200;
export const MAX_SKILL_INSTRUCTIONS_LENGTH = 5000;

/** When a skill runs by itself, once a routine is made of it. */
export interface SkillSchedule {
  type: 'daily' | 'weekly' | 'interval';
  /** Local time of day, such as "08:00". */
  time?: string;
  /** 0 is Sunday. */
  dayOfWeek?: number;
  intervalMinutes?: number;
  enabledByDefault?: boolean;
}

/** A saved prompt. Its id is the name of its folder; those of users' own begin with "user-". */
export interface Skill {
  id: string;
  name: string;
  description: string;
  category: SkillCategory;
  /** The instructions that the agent gets when the skill runs. */
  prompt: string;
  author: 'user' | 'tindral';
  version: number;
  featured: boolean;
  createdAt?: string;
  updatedAt?: string;
  schedule?: SkillSchedule;
}

export interface NewSkill {
  name: string;
  description?: string;
  category?: string;
  instructions: string;
}

/** What is left out stays as it is. */
export interface SkillChanges {
  id: string;
  name?: string;
  description?: string;
  category?: string;
  prompt?: string;
}

/** An earlier text of a skill, which can be restored. */
export interface SkillVersionInfo {
  version: number;
  /** Empty when it isn't known. */
  savedAt: string;
  name: string;
}

export interface SkillImportResult {
  success: boolean;
  /** What was stored; the slug is the new skill's id. */
  imported: { name: string; slug: string }[];
  errors: { name: string; error: string }[];
}

/** What the model makes of a goal, for the user to work on. */
export interface SkillDraftFields {
  name: string;
  description: string;
  category: SkillCategory;
  instructions: string;
}

export const skills = {
  list: request('skills:list', sig<() => Skill[]>()),
  create: request('skills:create', sig<(payload: NewSkill) => Outcome<{ data: Skill }>>()),
  update: request('skills:update', sig<(payload: SkillChanges) => Done>()),
  delete: request('skills:delete', sig<(skillId: string) => Done>()),
  run: request('skills:run', sig<(skillId: string) => Outcome<{ prompt: string }>>()),
  export: request(
    'skills:export',
    sig<(skillIds: string[]) => Outcome<{ data: string; filename: string }>>(),
  ),
  importSkills: request(
    'skills:import',
    sig<(content: string) => SkillImportResult>(),
    (content) => [{ content }],
  ),
  versions: request(
    'skills:versions',
    sig<
      (
        skillId: string,
      ) =>
        | { success: true; versions: SkillVersionInfo[] }
        | { success: false; versions: []; error: string }
    >(),
  ),
  restore: request(
    'skills:restore',
    sig<
      (skillId: string, version: number) => Outcome<{ restoredVersion: number; newVersion: number }>
    >(),
    (skillId, version) => [{ skillId, version }],
  ),
  generate: request('skills:generate', sig<(description: string) => Outcome<SkillDraftFields>>()),
};
