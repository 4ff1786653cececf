import type { Routine } from '../../bridge/routines';
import { describeSchedule } from '../../bridge/shared/schedule';

/** They tell the application whose run it is, and mean nothing to the user. */
const TAGS_RE = /\[(?:SCHEDULED|MANUAL_RUN):[^\]]*\]\s*/g;

/** What the agent is asked for the routine's next run, when its time has come or by hand. */
export function buildContextualPrompt(
  routine: Routine,
  tag: 'SCHEDULED' | 'MANUAL_RUN' = 'SCHEDULED',
): string {
  return [`[${tag}:${tagOf(routine)}]`, '', ...introduction(routine), routine.prompt].join('\n');
}

/** The first run introduces itself, every fifth reminds the user that all this can be changed. */
function introduction({ name, schedule, runCount }: Routine): string[] {
  if (runCount === 0)
    return [
      `**Context for you (the assistant):** This is the FIRST TIME you're running the "${name}" scheduled check-in for the user. They may not know you do this automatically. In your response:`,
      `1. Briefly mention that you're their proactive assistant and you'll be checking in ${describeSchedule(schedule)} to help them stay on top of things`,
      '2. Complete the actual check/briefing below',
      '3. At the end, casually mention they can customize these check-ins anytime - just ask you to "change when you check in" or "add a new scheduled routine" or "turn off [routine name]"',
      '',
      "Now here's what to check:",
      '',
    ];
  if (runCount % 5 === 0)
    return [
      `**Context for you (the assistant):** This is a scheduled check-in ("${name}"). At some natural point in your response, briefly remind the user they can customize these check-ins - change the time, add new ones, or turn them off by just asking.`,
      '',
    ];
  return [];
}

/** The routine that a scheduled prompt, or the answer to one, names. */
export function findByTag(text: string, routines: Routine[]): Routine | undefined {
  const tag = /\[SCHEDULED:([^\]]+)\]/.exec(text)?.[1]?.trim();
  return tag ? routines.find((routine) => tagOf(routine) === tag) : undefined;
}

export function withoutTags(text: string): string {
  return text.replace(TAGS_RE, '').trim();
}

const tagOf = ({ id }: Routine) => id.replace(/[[\]]/g, '_');
