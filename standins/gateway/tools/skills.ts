/*
 * Gives the model two tools for skills: one reads a skill's files, the other runs a skill's
 * program from a command line. The command is never handed to a shell: it is split into words,
 * checked, and passed on as a file and its arguments.
 */
import { z } from 'zod';
import { readWords } from '../command-line';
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
      // Being async, it turns an unknown skill or file into a rejection of run.
      run: async () => ({
        text: readSkillFile(find(skills, skill), file),
        shown: { read: skill },
      }),
    };
  },
};

const runInput = z.object({
  command: z.string().describe('Such as node "$TINDRAL_LEADS_CLI" tables --query \'Berlin\''),
});

export const runCommand: AgentTool = {
  name: 'exec',
  description:
    "Runs one command of a skill's program, as the skill writes it, and answers with what it prints. Nothing else can be run.",
  parameters: parametersOf(runInput),
  prepare(input, { skills, env }) {
    const { command } = runInput.parse(input);
    return {
      args: { command },
      run: async (signal) => {
        // Only these variables can be used in the command; another name, such as
        // $TINDRAL_PROXY_SECRET, is unknown to readWords. The script itself still gets the whole
        // env.
        const programs = Object.fromEntries(
          Object.entries(env).filter(([name]) => /^TINDRAL_[A-Z]+_CLI$/.test(name)),
        );
        const [node, file = '', ...args] = readWords(command, programs);
        // The second word must be exactly one of the program paths: in node -e 1
        // "$TINDRAL_NOTES_CLI" it is -e, so the command is refused.
        if (node !== 'node' || !Object.values(programs).includes(file))
          throw new Error('Only programs of the skills can be run, such as $TINDRAL_LEADS_CLI.');
        const text = await runSkillScript(skills, file, args, env, signal);
        return { text, shown: text };
      },
    };
  },
};

function find(skills: Skill[], id: string): Skill {
  const skill = skills.find((one) => one.id === id);
  if (!skill) throw new Error(`There is no skill ${id}.`);
  return skill;
}
