/*
 * Describes three tools to the model and turns a request for one of them into a ToolCall.
 * Preparing checks the input and works out what the watchers see; the work itself waits in run,
 * which the caller starts with a signal. An outcome has two sides: text for the model, and a value
 * to show.
 */
import { basename } from 'node:path';
import type { Tool } from '@anthropic-ai/sdk/resources/messages';
import { z } from 'zod';
import type { CronJob } from './cron-jobs';
import { readSkillFile, runSkillScript, type Skill } from './skills';

/**
 * Each name must match a branch in prepareToolCall. The schemas here tell the model what to send,
 * while the zod schemas below check what came, so a changed field has to be changed in both.
 */
export const tools: Tool[] = [
  {
    name: 'read_skill',
    description: "Reads a skill's instructions, or another text file of that skill.",
    input_schema: {
      type: 'object',
      properties: {
        skill: { type: 'string', description: "The skill's id, as listed." },
        file: { type: 'string', description: 'A file in the skill. SKILL.md when left out.' },
      },
      required: ['skill'],
    },
  },
  {
    name: 'run_skill_script',
    description:
      "Runs one of a built-in skill's own scripts and answers with what it prints. Each argument is passed as it stands: there is no shell, so quote nothing.",
    input_schema: {
      type: 'object',
      properties: {
        skill: { type: 'string', description: "The skill's id, as listed." },
        script: { type: 'string', description: 'The script, such as leads-query.mjs.' },
        args: { type: 'array', items: { type: 'string' } },
      },
      required: ['skill', 'script'],
    },
  },
  {
    name: 'list_routines',
    description:
      'Lists what is scheduled to run by itself, each with its cron expression. It changes nothing.',
    input_schema: { type: 'object', properties: {} },
  },
];

const readInput = z.object({ skill: z.string(), file: z.string().optional() });
/**
 * Arguments that come as numbers are turned into strings, so 5 becomes "5", and missing args
 * become an empty list.
 */
const runInput = z.object({
  skill: z.string(),
  script: z.string(),
  args: z.array(z.coerce.string()).default([]),
});

/** A tool call on its way: how it is shown to those who watch, and its outcome for the model. */
export interface ToolCall {
  /** A script is a command that the agent runs; `args` say which. */
  name: string;
  args: Record<string, unknown>;
  run: (signal: AbortSignal) => Promise<{ text: string; shown: unknown }>;
}

/** Throws when the model asks for something that isn't there. */
export function prepareToolCall(
  tool: string,
  input: unknown,
  skills: Skill[],
  env: Record<string, string>,
  jobs: () => CronJob[],
): ToolCall {
  // It is called inside run, so an unknown id rejects the promise of run and doesn't throw while
  // the call is prepared.
  const find = (id: string) => {
    const skill = skills.find((one) => one.id === id);
    if (!skill) throw new Error(`There is no skill ${id}.`);
    return skill;
  };
  if (tool === 'read_skill') {
    const { skill, file } = readInput.parse(input);
    return {
      name: tool,
      args: { skill, file },
      run: async () => ({ text: readSkillFile(find(skill), file), shown: { read: skill } }),
    };
  }
  if (tool === 'run_skill_script') {
    const { skill, script, args } = runInput.parse(input);
    // The short name is for display only. With leads-query.mjs and the args find, --table-id, 7
    // the watchers see subcommand "find", table_id "7" and command "leads-query find --table-id
    // 7". The command is set last, so an option of that name can't replace it.
    const name = basename(script, '.mjs');
    return {
      name: 'exec',
      args: { subcommand: args[0], ...optionsIn(args), command: [name, ...args].join(' ') },
      run: async (signal) => {
        const text = await runSkillScript(find(skill), script, args, env, signal);
        return { text, shown: recordIn(text) };
      },
    };
  }
  if (tool === 'list_routines') {
    // The jobs are fetched while the call is prepared, so the answer shows them as they stood
    // then, even if run comes later.
    const routines = jobs().map(({ name, description, enabled, schedule }) => ({
      name: name.replace(/^Tindral Routine: /, ''),
      description,
      enabled,
      schedule: schedule.expr,
    }));
    return {
      name: tool,
      args: {},
      run: async () => ({ text: JSON.stringify({ routines }), shown: { routines } }),
    };
  }
  throw new Error(`There is no tool ${tool}.`);
}

/** `--table-id X` is shown as `table_id: X`. */
function optionsIn(args: string[]): Record<string, string> {
  // The word after an option is taken as its value whatever it looks like, and an option at the
  // very end is left out. So --dry-run --limit 5 gives dry_run "--limit" and limit "5". Where an
  // option is repeated, the last value stays.
  const options = args.flatMap((arg, index) => {
    const value = args[index + 1];
    const isOption = /^--[a-z]/.test(arg) && value !== undefined;
    return isOption ? [[arg.slice(2).replaceAll('-', '_'), value]] : [];
  });
  return Object.fromEntries(options);
}

/** Scripts print a JSON record and, after it, notes for the agent that begin with "<<". */
function recordIn(output: string): unknown {
  // Only a "<<" at the start of a line ends the record, so one inside a line of the JSON does no
  // harm. From {"n":1}, a line break and <<note, the part {"n":1} is parsed.
  const record = output.split(/^<</m)[0]!;
  try {
    return JSON.parse(record);
  } catch {
    // What isn't JSON is shown whole, with the notes.
    return output;
  }
}
