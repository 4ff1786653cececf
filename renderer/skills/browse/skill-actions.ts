import type { KnownSkill } from '../store/skills-store';

/** What can be done with a skill wherever it is shown. */
export type SkillActions = Record<
  'onRun' | 'onEdit' | 'onCopy' | 'onDelete' | 'onExport' | 'onSave' | 'onUnsave',
  (skill: KnownSkill) => void
>;
