import { execFile } from 'node:child_process';
import { existsSync, readdirSync, readFileSync, realpathSync } from 'node:fs';
import { basename, dirname, extname, join, resolve, sep } from 'node:path';
import type { AgentConfig } from './config';

export interface Skill {
  /** The folder's name, by which the agent asks for the skill. */
  id: string;
  name: string;
  description: string;
  folder: string;
  builtIn: boolean;
}

const SCRIPT_TIMEOUT_MS = 120_000;
const MAX_OUTPUT_BYTES = 200_000;

/** Every readable skill. The user's own come last and don't replace a built-in one. */
export function listSkills(config: AgentConfig): Skill[] {
  const found = new Map<string, Skill>();
  const add = (directory: string, builtIn: boolean) => {
    for (const id of folderNames(directory)) {
      const skill = readSkill(join(directory, id), builtIn);
      if (skill && !found.has(id)) found.set(id, skill);
    }
  };
  for (const directory of config.builtInSkillDirs) add(directory, true);
  add(config.userSkillsDir, false);
  return [...found.values()];
}

/** A text file of a skill: its instructions unless another is named. */
export function readSkillFile(skill: Skill, file = 'SKILL.md'): string {
  return readFileSync(inside(skill, file), 'utf8');
}

/** Runs a script of a built-in skill, without a shell, and answers with what it printed. */
export function runSkillScript(
  skills: Skill[],
  file: string,
  args: string[],
  env: Record<string, string>,
  signal: AbortSignal,
): Promise<string> {
  const skill = skills.find(({ builtIn, folder }) => builtIn && folder === dirname(file));
  if (!skill || extname(file) !== '.mjs') throw new Error('This is no program of a skill.');
  const script = inside(skill, basename(file));
  const options = {
    cwd: skill.folder,
    env: { ...baseEnvironment(), ...env },
    signal,
    timeout: SCRIPT_TIMEOUT_MS,
    maxBuffer: MAX_OUTPUT_BYTES,
    windowsHide: true,
  };
  return new Promise((done, fail) => {
    execFile(process.execPath, [script, ...args], options, (error, stdout, stderr) => {
      if (signal.aborted) return fail(signal.reason);
      if (!error) return done(stdout.trim());
      const why = error.killed ? 'It took too long and was ended.' : stderr.trim() || error.message;
      fail(new Error(why));
    });
  });
}

/** What a program needs to run at all. Keys in the gateway's own environment stay out of it. */
function baseEnvironment(): Record<string, string> {
  const names = [
    'PATH',
    'HOME',
    'USERPROFILE',
    'SystemRoot',
    'TEMP',
    'TMP',
    'TMPDIR',
    'LANG',
    'TZ',
  ];
  return Object.fromEntries(
    names.flatMap((name) => {
      const value = process.env[name];
      return value === undefined ? [] : [[name, value]];
    }),
  );
}

/** The named file's real path, which must lie in the skill's folder, links followed. */
function inside(skill: Skill, file: string): string {
  const root = realpathSync(skill.folder);
  const path = existsSync(resolve(root, file)) ? realpathSync(resolve(root, file)) : '';
  if (!path.startsWith(root + sep))
    throw new Error(`${file} is not a file of the skill ${skill.id}.`);
  return path;
}

function folderNames(directory: string): string[] {
  try {
    return readdirSync(directory)
      .filter((name) => !/^[._]/.test(name))
      .sort();
  } catch {
    return [];
  }
}

function readSkill(folder: string, builtIn: boolean): Skill | undefined {
  let text: string;
  try {
    text = readFileSync(join(folder, 'SKILL.md'), 'utf8');
  } catch {
    return undefined;
  }
  const front = /^---\r?\n([\s\S]*?)\r?\n---/.exec(text)?.[1] ?? '';
  const field = (name: string) =>
    new RegExp(`^\\s*${name}\\s*:\\s*(.*?)\\s*$`, 'm')
      .exec(front)?.[1]
      ?.replace(/^(["'])(.*)\1$/, '$2');
  const id = basename(folder);
  return {
    id,
    name: field('name') || id,
    description: field('description') ?? '',
    folder,
    builtIn,
  };
}
