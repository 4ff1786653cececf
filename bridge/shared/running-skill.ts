/** How a skill is called from the chat: "/" and its name. */
export function getSkillShortcut(name: string): string {
  const words = name
    .trim()
    .toLowerCase()
    .replace(/[^a-z0-9\s-]/g, '')
    .replace(/\s+/g, '-')
    .replace(/-+/g, '-')
    .replace(/^-|-$/g, '');
  return `/${words}`;
}

/** A skill as it goes to the agent. One that isn't stored yet has no id. */
export interface RunnableSkill {
  id?: string;
  name: string;
  prompt: string;
}

export interface RunningSkill {
  name: string;
  shortcut: string;
  instructions: string;
}

/** The message that has the agent run a skill. */
export function runningSkillText({ name, prompt }: RunnableSkill): string {
  return `[RUNNING SKILL: ${name} (${getSkillShortcut(name)})]\n\n${prompt}`;
}

/** What such a message runs; nothing when a text is none. */
export function readRunningSkill(text: string): RunningSkill | undefined {
  const [head, name, shortcut] =
    /^\[RUNNING SKILL: ([^\n]*) \((\/[a-z0-9-]*)\)\]\n\n/.exec(text) ?? [];
  if (!head || !name || !shortcut) return undefined;
  return { name, shortcut, instructions: text.slice(head.length) };
}
