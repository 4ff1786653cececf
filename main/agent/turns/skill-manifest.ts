import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { getSkillsDir } from '../state-dir';

export interface SkillManifestEntry {
  /** The skill's folder, which is its id. */
  folder: string;
  name: string;
  description: string;
  category?: string;
}

let manifest: SkillManifestEntry[] | undefined;

/** The built-in skills, read once for the life of the process. */
export function getSkillManifest(): SkillManifestEntry[] {
  if (!manifest) {
    manifest = buildManifest(getSkillsDir());
    console.log(`[SkillManifest] Loaded ${manifest.length} skills`);
  }
  return manifest;
}

export function buildManifest(skillsDir: string): SkillManifestEntry[] {
  try {
    return readdirSync(skillsDir)
      .filter((folder) => !/^[._]/.test(folder))
      .flatMap((folder) => readSkill(skillsDir, folder))
      .sort((a, b) => a.folder.localeCompare(b.folder));
  } catch (error) {
    console.warn('[SkillManifest] The skills folder cannot be read:', error);
    return [];
  }
}

/** One entry, or none when the folder holds no skill that can be named and described. */
function readSkill(skillsDir: string, folder: string): SkillManifestEntry[] {
  let source: string;
  try {
    source = readFileSync(join(skillsDir, folder, 'SKILL.md'), 'utf8');
  } catch {
    return [];
  }
  const { name, description, category } = parseFrontmatter(source);
  return name && description ? [{ folder, name, description, ...(category && { category }) }] : [];
}

/** The `key: value` lines between the "---" lines at the top of a file. */
export function parseFrontmatter(source: string): Record<string, string> {
  const block = /^---\r?\n(.*?)\r?\n---/s.exec(source)?.[1] ?? '';
  const pairs = block
    .split('\n')
    .map((line) => line.trim())
    .filter((line) => line.includes(':') && !line.startsWith('#'))
    .map((line): [string, string] => {
      const colon = line.indexOf(':');
      return [line.slice(0, colon).trim(), unquote(line.slice(colon + 1).trim())];
    });
  return Object.fromEntries(pairs);
}

function unquote(value: string): string {
  return /^(["']).*\1$/.test(value) && value.length > 1 ? value.slice(1, -1) : value;
}
