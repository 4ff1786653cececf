/*
 * Turns skills, templates and stored drafts into the one shape that the form edits, and compares
 * two such sets field by field.
 */
import { SKILL_CATEGORIES, type SkillDraftFields } from '../../../bridge/skills';
import type { KnownSkill } from '../store/skills-store';
import type { SkillTemplate } from './templates';

/** What the form edits. */
export type SkillFields = SkillDraftFields;

/**
 * Its keys also serve isSame as the list of fields to compare, so a change in a field missing here
 * would go unnoticed.
 */
export const NO_FIELDS: SkillFields = {
  name: '',
  description: '',
  category: 'Custom',
  instructions: '',
};

export function fieldsOf({ name, description, category, prompt }: KnownSkill): SkillFields {
  return { name, description, category, instructions: prompt };
}

export function fieldsFrom(template: SkillTemplate): SkillFields {
  const { id, name, description, category, instructions } = template;
  // The blank template's name is only a label in the picker, so the form starts with an empty
  // name.
  return { name: id === 'blank' ? '' : name, description, category, instructions };
}

/** Only the fields, with a category that exists. */
export function readFields(stored: { [Key in keyof SkillFields]: string }): SkillFields {
  const { name, description, instructions } = stored;
  const category = SKILL_CATEGORIES.find((known) => known === stored.category) ?? 'Custom';
  return { name, description, category, instructions };
}

export function isSame(a: SkillFields, b: SkillFields): boolean {
  return (Object.keys(NO_FIELDS) as (keyof SkillFields)[]).every((key) => a[key] === b[key]);
}
