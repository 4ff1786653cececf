/** The skills there are, for whoever else in the main process works with them. */
export { onSkillDeleted, registerSkillChannels } from './channels';
export { getSkill, listSkills } from './skill-folders';
