/*
 * Answers the requests that come from buttons, either with a fixed text or with a call for the
 * schedule, the calendar or the briefing. answerOverview tries its patterns from the narrowest to
 * the widest, and the first match wins. A question about one routine takes two turns:
 * lookAtSchedule puts the wanted name into the input of its call, and goOnWithRoutine reads it
 * back from there once the list has arrived, then describes the routine or starts it.
 */
import type { ModelMessage } from './model-messages';
import { readRun, whenOf } from './scripted-runs';
import { firstOfRun } from './scripted-skills';
import { ACCOUNTS, answeredCall, CALENDAR, runScript, type Step, toolCall } from './scripted-step';

/** Requests that the application's own buttons send: about the day, the schedule and where to begin. */
export function answerOverview(words: string): Step | undefined {
  const [, run] = /^run my (.+) now$/i.exec(words) ?? [];
  if (run) return lookAtSchedule({ name: run, run: true });
  const [, asked] =
    /^(?:what is|tell me about) the "(.+?)" (?:scheduled )?job\b/i.exec(words) ?? [];
  if (asked) return lookAtSchedule({ name: asked });
  if (/\bcron jobs\b/i.test(words)) return lookAtSchedule({});
  if (/\btoday's meetings\b/i.test(words))
    return runScript('Let me look at your calendar.', CALENDAR, 'events');
  const fixed = TEXTS.find(([pattern]) => pattern.test(words));
  if (fixed) return { text: fixed[1] };
  const lead = DAY.find(([pattern]) => pattern.test(words));
  return lead && runScript(lead[1], ACCOUNTS, 'briefing');
}

/**
 * Each lead stands above the same briefing; the pattern decides just the sentence that introduces
 * it.
 */
const DAY: readonly [RegExp, string][] = [
  [/\bwho (has |have )?(answered|replied)\b/i, 'Whoever answered stands first:'],
  [/\bmy latest emails\b/i, "A script can't read your mail. What your accounts know of it:"],
  [
    /\b(completed|got done) today\b/i,
    'What I did myself stands under Activity. This is what moved with your customers:',
  ],
  [
    /\b(suggest we do next|work on tomorrow)\b/i,
    'Whoever got back to you comes first, then who has waited longest:',
  ],
];

/**
 * In the first pattern, "every" or "each" counts at the very start, or further on when " at " and
 * a digit follow. "Find leads every Monday at 9" is a wish for a schedule, "Show what moved every
 * day" is not.
 */
const TEXTS: readonly [RegExp, string][] = [
  [
    /^schedule\b|(^|\b(?=.+ at \d))(every|each) (day|weekday|morning|evening|week|month|hour|\d+ (minutes|hours)|(mon|tues|wednes|thurs|fri|satur|sun)day)\b/i,
    'I have scheduled nothing: a script can’t. You can put a skill on a schedule under [Scheduled](tindral://tab/routines), "Schedule a skill".',
  ],
  [
    /^research a topic\b/i,
    'Which topic? A script can only look at accounts and make up leads; a model researches whatever you name.',
  ],
  [
    /^help me draft (?:an outreach|a) message\b/i,
    `A first message can be as short as this:

> Hi Sam, I saw that your team is hiring two analysts. We take the reporting off their desks. Worth ten minutes on Thursday?

A script has only this one. With a model connected, I write it for the person you name.`,
  ],
  [
    /^help me (?:automate|set up my first scheduled)\b/i,
    'Put a skill on a schedule, and it runs by itself: under [Scheduled](tindral://tab/routines), "Schedule a skill".',
  ],
  [
    /^tell me more about this:/i,
    'That was one of my steps. A script remembers no more of it; what led to it stands in its conversation.',
  ],
];

const lookAtSchedule = (wanted: { name?: string; run?: boolean }): Step => ({
  text: 'Let me look at your schedule.',
  call: toolCall('list_routines', wanted),
});

interface Routine {
  name: string;
  description: string;
  schedule: string;
  prompt: string;
}

/** Goes on with the one routine that was asked for. */
export function goOnWithRoutine(messages: ModelMessage[]): Step | undefined {
  const { name: tool, input = {}, output = '' } = answeredCall(messages) ?? {};
  // A list that was asked for without a name is left to afterTool, which shows the routines
  // together.
  if (tool !== 'list_routines' || !input.name) return undefined;
  const { routines } = JSON.parse(output) as { routines: Routine[] };
  const routine = routines.find(({ name }) => name === input.name);
  if (!routine) return { text: `There is no "${input.name}" on your schedule any more.` };
  // readRun takes off the header of a run. A prompt without one gives undefined and serves whole
  // as the instructions.
  const run = readRun(routine.prompt) ?? { instructions: routine.prompt };
  // Comes before the description, since "run my … now" and a question about the job arrive here by
  // the same call and differ in this flag alone.
  if (input.run) return firstOfRun(run);
  const { name, description, schedule } = routine;
  return {
    text: `**${name}** runs ${whenOf(schedule)}. ${description}\n\nWhat it found each time stands in its own conversation. You can change it under [Scheduled](tindral://tab/routines).`,
  };
}
