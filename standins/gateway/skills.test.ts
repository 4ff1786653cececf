import { mkdirSync, mkdtempSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import type { AgentConfig } from './config';
import { listSkills, runSkillScript } from './skills';

let root: string;
let config: AgentConfig;
const signal = new AbortController().signal;

beforeEach(() => {
  root = mkdtempSync(join(tmpdir(), 'skills-'));
  for (const folder of ['built-in/notes', 'own/notes', 'own/mine']) {
    mkdirSync(join(root, folder), { recursive: true });
    writeFileSync(
      join(root, folder, 'SKILL.md'),
      `---\nname: "${folder}"\ndescription: Does things\n---\nDo things.`,
    );
    writeFileSync(
      join(root, folder, 'tell.mjs'),
      'console.log(JSON.stringify([process.argv.slice(2), process.env.GIVEN, process.env.ANTHROPIC_API_KEY]))',
    );
  }
  writeFileSync(join(root, 'outside.mjs'), 'console.log("outside")');
  symlinkSync(join(root, 'outside.mjs'), join(root, 'built-in/notes/link.mjs'));
  config = {
    models: [],
    timeoutMs: 1000,
    workspace: root,
    builtInSkillDirs: [join(root, 'built-in')],
    userSkillsDir: join(root, 'own'),
    env: {},
  };
  process.env.ANTHROPIC_API_KEY = 'secret';
});
afterEach(() => {
  rmSync(root, { recursive: true, force: true });
  delete process.env.ANTHROPIC_API_KEY;
});

test('runs a built-in script with its arguments as they are, and without keys', async () => {
  const skills = listSkills(config);
  expect(skills.map(({ name }) => name)).toEqual(['built-in/notes', 'own/mine']);
  const args = ['a b', '$(whoami)', '"; rm x'];
  const output = await runSkillScript(skills[0]!, 'tell.mjs', args, { GIVEN: 'yes' }, signal);
  expect(JSON.parse(output)).toEqual([args, 'yes', null]);
});

test.each([
  ['built-in/notes', '../../outside.mjs', 'not a file of the skill'],
  ['built-in/notes', 'link.mjs', 'not a file of the skill'],
  ['built-in/notes', 'SKILL.md', 'not a script'],
  ['own/mine', 'tell.mjs', 'has no scripts'],
])('of %s it does not run %s', async (name, script, why) => {
  const skill = listSkills(config).find((one) => one.name === name)!;
  await expect(async () => runSkillScript(skill, script, [], {}, signal)).rejects.toThrow(why);
});
