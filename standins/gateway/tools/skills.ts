import { basename } from 'node:path';
import { z } from 'zod';
import { parseJson } from '../../../bridge/shared/json';
import { readSkillFile, runSkillScript, type Skill } from '../skills';
import { type AgentTool, parametersOf } from './tool';

const readInput = z.object({
  skill: z.string().describe("The skill's id, as listed."),
  file: z.string().optional().describe('A file in the skill. SKILL.md when left out.'),
});

export const readSkill: AgentTool = {
  name: 'read_skill',
  description: "Reads a skill's instructions, or another text file of that skill.",
  parameters: parametersOf(readInput),
  prepare(input, { skills }) {
    const { skill, file } = readInput.parse(input);
    return {
      args: { skill, file },
      run: async () => ({
        text: readSkillFile(find(skills, skill), file),
        shown: { read: skill },
      }),
    };
  },
};

const runInput = z.object({
  skill: z.string().describe("The skill's id, as listed."),
  script: z.string().describe('The script, such as leads-query.mjs.'),
  args: z.array(z.coerce.string()).default([]),
});

/** A script is shown as the command that the agent runs. */
export const runSkill: AgentTool = {
  name: 'run_skill_script',
  description:
    "Runs one of a built-in skill's own scripts and answers with what it prints. Each argument is passed as it stands: there is no shell, so quote nothing.",
  parameters: parametersOf(runInput),
  prepare(input, { skills, env }) {
    const { skill, script, args } = runInput.parse(input);
    const command = [basename(script, '.mjs'), ...args].join(' ');
    return {
      name: 'exec',
      args: { subcommand: args[0], ...optionsIn(args), command },
      run: async (signal) => {
        const text = await runSkillScript(find(skills, skill), script, args, env, signal);
        return { text, shown: recordIn(text) };
      },
    };
  },
};

function find(skills: Skill[], id: string): Skill {
  const skill = skills.find((one) => one.id === id);
  if (!skill) throw new Error(`There is no skill ${id}.`);
  return skill;
}

/** `--table-id X` is shown as `table_id: X`. */
function optionsIn(args: string[]): Record<string, string> {
  const options = args.flatMap((arg, index) => {
    const value = args[index + 1];
    const isOption = /^--[a-z]/.test(arg) && value !== undefined;
    return isOption ? [[arg.slice(2).replaceAll('-', '_'), value]] : [];
  });
  return Object.fromEntries(options);
}

/** Scripts print a JSON record and, after it, notes for the agent that begin with "<<". */
function recordIn(output: string): unknown {
  return parseJson(output.split(/^<</m)[0]) ?? output;
}
