/*
 * Creates, updates and deletes the user's own skills, each a folder with a skill file. Texts are
 * trimmed and checked before anything is written, with the limit checks that imports use as well.
 * New skills, typed or imported, end in `storeNewSkill`; an update builds the whole file anew and
 * leaves the replacing to `replaceSkill`.
 */
import { readFileSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import {
  MAX_SKILL_DESCRIPTION_LENGTH,
  MAX_SKILL_INSTRUCTIONS_LENGTH,
  MAX_SKILL_NAME_LENGTH,
  type NewSkill,
  type Skill,
  type SkillChanges,
} from '../../bridge/skills';
import { writeFileWhole } from '../shell/write-file';
import { buildSkillMd, parseSkillMd } from './skill-file';
import { getUserSkillsDir, newUserSkillId, skillFile, userSkillDir } from './skill-folders';
import { replaceSkill } from './skill-versions';

export function createSkill(wanted: NewSkill): Skill {
  // Trimmed before the checks, so blanks alone count as missing and don't count towards a limit.
  const name = wanted.name?.trim() ?? '';
  const description = wanted.description?.trim() ?? '';
  const instructions = wanted.instructions?.trim() ?? '';
  refuseIf(
    !name && 'Skill name is required',
    !instructions && 'Skill instructions are required',
    isLongName(name),
    isLongDescription(description),
    areLongInstructions(instructions),
  );
  return storeNewSkill({ name, description, category: wanted.category, instructions });
}

/** Puts checked texts into a folder of their own. */
export function storeNewSkill({ category = '', description = '', ...texts }: NewSkill): Skill {
  const id = newUserSkillId();
  const folder = join(getUserSkillsDir(), id);
  const now = new Date().toISOString();
  const text = buildSkillMd({
    ...texts,
    description,
    category,
    author: 'user',
    version: 1,
    featured: false,
    createdAt: now,
    updatedAt: now,
  });
  // The text is read back before it is written. The caller thus gets what a later read of the file
  // will give, with an unknown category already turned into "Custom", and a text that can't be
  // read never reaches the disk.
  const skill = parseSkillMd(text, id);
  if (!skill) throw new Error('Skill name is required');
  try {
    writeFileWhole(skillFile(folder), text);
  } catch (error) {
    // No half-made skill folder may remain. `force` covers a folder that was never made, so that
    // the first error is the one reported.
    rmSync(folder, { recursive: true, force: true });
    throw error;
  }
  return skill;
}

export function updateSkill({ id, ...changes }: SkillChanges): void {
  const folder = userSkillDir(id, 'Only user-created skills can be updated');
  // Undefined means "leave as it is", while an empty text is a change. A description of "  "
  // therefore clears the stored one, but an empty name or prompt is refused.
  const name = changes.name?.trim();
  const description = changes.description?.trim();
  const prompt = changes.prompt?.trim();
  refuseIf(
    name === '' && 'Skill name cannot be empty',
    isLongName(name),
    isLongDescription(description),
    prompt === '' && 'Skill instructions cannot be empty',
    areLongInstructions(prompt),
  );
  const current = parseSkillMd(readFileSync(skillFile(folder), 'utf8'), id);
  if (!current) throw new Error('Failed to parse current skill');
  // The version number comes from `replaceSkill`, so the text can only be built in its callback.
  // The spread carries over what the user can't change here, such as the schedule and the creation
  // time; the undefined `updatedAt` makes `buildSkillMd` put in the current time.
  replaceSkill(folder, (version) =>
    buildSkillMd({
      ...current,
      name: name ?? current.name,
      description: description ?? current.description,
      category: changes.category ?? current.category,
      instructions: prompt ?? current.prompt,
      author: 'user',
      version,
      updatedAt: undefined,
    }),
  );
}

export function deleteSkill(id: string): void {
  // Without `force`, a folder that is already gone is an error and not a silent success.
  rmSync(userSkillDir(id, 'Only user-created skills can be deleted'), { recursive: true });
}

export function isLongName(text = ''): string | false {
  // The default lets an update pass undefined for a field it leaves alone. The result, a message
  // or false, is what `refuseIf` takes.
  return text.length > MAX_SKILL_NAME_LENGTH && 'Skill name exceeds 80 characters';
}

export function isLongDescription(text = ''): string | false {
  return text.length > MAX_SKILL_DESCRIPTION_LENGTH && 'Description exceeds 200 characters';
}

export function areLongInstructions(text = ''): string | false {
  return text.length > MAX_SKILL_INSTRUCTIONS_LENGTH && 'Instructions exceed 5000 characters';
}

/** Fails with the first of the problems there are. */
export function refuseIf(...problems: (string | false)[]): void {
  // The order of the arguments decides which message the user sees when several apply.
  const problem = problems.find(Boolean);
  if (problem) throw new Error(problem);
}
