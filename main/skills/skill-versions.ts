import { existsSync, readdirSync, readFileSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import type { SkillVersionInfo } from '../../bridge/skills';
import { writeFileWhole } from '../shell/write-file';
import { parseSkillMd, withVersion } from './skill-file';
import { skillFile } from './skill-folders';

const KEPT_VERSIONS = 5;

/**
 * Replaces a skill's text and keeps the old one as a version; `write` gets the new text's number. A
 * crash at any moment leaves one of the two whole. Nothing here waits, so changes of one skill can't
 * get in each other's way.
 */
export function replaceSkill(folder: string, write: (version: number) => string): number {
  const old = readFileSync(skillFile(folder), 'utf8');
  const current = currentVersion(folder, old);
  writeFileWhole(skillFile(folder), write(current + 1), {
    mayReplace: () => writeFileWhole(versionFile(folder, current), old),
  });
  for (const { path } of storedVersions(folder).slice(KEPT_VERSIONS)) {
    try {
      rmSync(path);
    } catch {
      // One version too many does no harm; the next change tries again.
    }
  }
  return current + 1;
}

/** The stored versions, the newest first. */
export function getSkillVersions(folder: string): SkillVersionInfo[] {
  return storedVersions(folder).map(({ version, path }) => {
    const skill = readVersion(path);
    return {
      version,
      savedAt: skill?.updatedAt ?? '',
      name: skill?.name ?? `Version ${version}`,
    };
  });
}

/** Makes a stored version the current text again, under a new number, which it answers. */
export function restoreSkillVersion(folder: string, version: number): number {
  const stored = storedVersions(folder).find((one) => one.version === version);
  if (!stored) throw new Error(`Version ${version} not found`);
  const text = readFileSync(stored.path, 'utf8');
  return replaceSkill(folder, (next) => withVersion(text, next));
}

/** A text that was damaged or edited by hand may carry a number that a stored version has. */
function currentVersion(folder: string, text: string): number {
  const written = parseSkillMd(text, '')?.version ?? 1;
  return Math.max(written, (storedVersions(folder)[0]?.version ?? 0) + 1);
}

function storedVersions(folder: string): { version: number; path: string }[] {
  const versions = join(folder, '.versions');
  if (!existsSync(versions)) return [];
  return readdirSync(versions)
    .flatMap((name) => {
      const number = /^v(\d+)\.md$/.exec(name)?.[1];
      return number ? [{ version: Number(number), path: join(versions, name) }] : [];
    })
    .sort((a, b) => b.version - a.version);
}

function readVersion(path: string) {
  try {
    return parseSkillMd(readFileSync(path, 'utf8'), '');
  } catch {
    return undefined;
  }
}

function versionFile(folder: string, version: number): string {
  return join(folder, '.versions', `v${version}.md`);
}
