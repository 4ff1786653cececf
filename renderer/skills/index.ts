/** The skills that the agent can run: the page's one list of them, and what shows it. */
import { createElement } from 'react';
import { onDemand } from '../app/on-demand';
import { RingSpinner } from '../ui';

export { useSlashMenu } from './slash-menu/use-slash-menu';
export { saveSkillId } from './store/skill-memory';
export { type KnownSkill, type SkillsStore, skillsStore } from './store/skills-store';

/** Loaded when it is first opened: the chat, which is there at once, needs only the rest. */
export const SkillsStudio = onDemand(
  async () => (await import('./studio')).SkillsStudio,
  createElement(RingSpinner),
);
