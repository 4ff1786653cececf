import { existsSync, readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Skill } from '../../bridge/skills';
import { getSkillsDir, getTindralStateDir } from '../agent/state-dir';
import { parseSkillMd } from './skill-file';

const USER_PREFIX = 'user-';

export function getUserSkillsDir(): string {
  return join(getTindralStateDir(), 'skills');
}

/** Every skill: the built-in ones, featured first and by name, then the user's own. */
export function listSkills(): Skill[] {
  const builtIn = loadSkillsFromDir(getSkillsDir()).sort(
    (a, b) => Number(b.featured) - Number(a.featured) || a.name.localeCompare(b.name),
  );
  return [...builtIn, ...loadSkillsFromDir(getUserSkillsDir())];
}

/** One skill as it is now; of two with the same id the user's own. */
export function getSkill(id: string): Skill | undefined {
  for (const root of [getUserSkillsDir(), getSkillsDir()]) {
    const folder = safeSkillDir(root, id);
    const skill = folder && readSkill(folder, id);
    if (skill) return skill;
  }
  return undefined;
}

export function loadSkillsFromDir(root: string): Skill[] {
  if (!existsSync(root)) return [];
  return readdirSync(root, { withFileTypes: true })
    .filter((entry) => entry.isDirectory())
    .flatMap(({ name }) => readSkill(join(root, name), name) ?? []);
}

/** A skill's folder, or none when the id isn't the plain name of one: it becomes a path. */
export function safeSkillDir(root: string, id: string): string | undefined {
  return /^[^/\\]+$/.test(id) && id !== '.' && id !== '..' ? join(root, id) : undefined;
}

/** The folder of a skill that may be changed. Fails with `refusal` for those that ship with us. */
export function userSkillDir(id: string, refusal: string): string {
  if (!id.startsWith(USER_PREFIX)) throw new Error(refusal);
  const folder = safeSkillDir(getUserSkillsDir(), id);
  if (!folder || !existsSync(folder)) throw new Error('Skill not found');
  return folder;
}

export function newUserSkillId(): string {
  return USER_PREFIX + crypto.randomUUID();
}

export function skillFile(folder: string): string {
  return join(folder, 'SKILL.md');
}

function readSkill(folder: string, id: string): Skill | undefined {
  if (!existsSync(skillFile(folder))) return undefined;
  try {
    return parseSkillMd(readFileSync(skillFile(folder), 'utf8'), id);
  } catch (error) {
    console.warn(`[SkillsIpc] Skipping ${id}: failed to read SKILL.md:`, error);
    return undefined;
  }
}
