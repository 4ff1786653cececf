import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { splitFrontMatter } from '../../skills/skill-file';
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
  const { name, description, category } = splitFrontMatter(source)?.fields ?? {};
  return name && description ? [{ folder, name, description, ...(category && { category }) }] : [];
}
