/** A skill or a routine that the application has the agent run: its text without what goes before. */
export interface SkillRun {
  /** Absent for a routine. */
  name?: string;
  instructions: string;
}

const CONTEXT = /^\*\*Context for you[\s\S]*?\n\n(?:Now here's what to check:\s*)?/;

export function readRun(words: string): SkillRun | undefined {
  const [head, name] =
    /^\[(?:RUNNING SKILL: (.*) \(\/[a-z0-9-]*\)|(?:SCHEDULED|MANUAL_RUN):[^\]]*)\]\s*/.exec(
      words,
    ) ?? [];
  if (!head) return undefined;
  return { name, instructions: words.slice(head.length).replace(CONTEXT, '').trim() };
}

/** The steps of a user's own skill, and which of them need a model. */
export function showSteps({ name, instructions }: SkillRun): string {
  const steps = instructions.split('\n').filter((line) => /^\s*(?:\d+[.)]|[-–•])\s/.test(line));
  const title = name ? `**${name}**` : 'This routine';
  if (steps.length === 0) return `${title} says: ${instructions}\n\n${NEEDS_MODEL}`;
  return `${title} has these steps:\n\n${steps.join('\n')}\n\n${NEEDS_MODEL}`;
}

const NEEDS_MODEL =
  'A script can read them out, but not follow them: with a model connected, I work through them one by one.';

const DAYS = ['Sunday', 'Monday', 'Tuesday', 'Wednesday', 'Thursday', 'Friday', 'Saturday'];

/** A cron expression in words, as far as the application makes any. */
export function whenOf(expression: string): string {
  const [minute = '', hour = '', , , day = '*'] = expression.split(' ');
  if (minute.startsWith('*/')) return `every ${minute.slice(2)} minutes`;
  if (hour.startsWith('*/')) return `every ${hour.slice(2)} hours`;
  const when = day === '*' ? 'every day' : `every ${DAYS[Number(day)]}`;
  return `${when} at ${hour}:${minute.padStart(2, '0')}`;
}
