/*
 * Writes skills into a JSON text that can be passed on, and reads such a text back. An export
 * picks from the listed skills and keeps only their texts and category. An import checks the file
 * as a whole first, then cleans, checks and stores entry by entry, so one bad entry doesn't stop
 * the others. Each stored entry gets a new id from `storeNewSkill`, so importing the same file
 * twice gives two sets of skills.
 */
import { fieldsOf, parseJson } from '../../bridge/shared/json';
import { messageOf } from '../../bridge/shared/message-of';
import type { SkillImportResult } from '../../bridge/skills';
import {
  areLongInstructions,
  isLongDescription,
  isLongName,
  refuseIf,
  storeNewSkill,
} from './skill-changes';
import { listSkills } from './skill-folders';

/** Skills travel without ids, versions and schedules: where they arrive they are new. */
const FORMAT_VERSION = 1;
/**
 * Compared with the length of the string, which counts UTF-16 units and not bytes.
 */
const MAX_IMPORT_CONTENT_LENGTH = 1024 * 1024;
/** Control characters, other than tabs and line ends. */
// biome-ignore lint/suspicious/noControlCharactersInRegex: they are what is looked for
const CONTROL_CHARACTERS = /[\0-\x08\x0b\x0c\x0e-\x1f\x7f-\x9f]/g;

/** The text of an export file with these skills, or with all of the user's own when none is named. */
export function exportSkills(ids: string[]): { data: string; filename: string } {
  const exportedAt = new Date().toISOString();
  // Ids that are named may belong to skills of any author; ids that match nothing are left out
  // silently. The prompt travels under the name `instructions`, which is what `importSkill` looks
  // for.
  const skills = listSkills()
    .filter(({ id, author }) => (ids.length > 0 ? ids.includes(id) : author === 'user'))
    .map(({ name, description, category, prompt }) => ({
      name,
      description,
      category,
      instructions: prompt,
    }));
  return {
    data: JSON.stringify({ version: FORMAT_VERSION, exportedAt, skills }, null, 2),
    filename: `skills-export-${exportedAt.slice(0, 10)}`,
  };
}

/** Stores what it can of an export file, and names what it can't. */
export function importSkills(content: string): SkillImportResult {
  const result: SkillImportResult = { success: false, imported: [], errors: [] };
  let entries: unknown[];
  try {
    entries = readEntries(content);
  } catch (error) {
    return { ...result, errors: [{ name: 'file', error: messageOf(error) }] };
  }
  // What was stored before a failing entry stays stored.
  for (const entry of entries) {
    try {
      const { id, name } = importSkill(entry);
      result.imported.push({ name, slug: id });
    } catch (error) {
      result.errors.push({ name: nameOf(entry), error: messageOf(error) });
    }
  }
  // Success may come together with errors. An empty list of skills gives neither: no success and
  // no error.
  return { ...result, success: result.imported.length > 0 };
}

function readEntries(content: string): unknown[] {
  // Checked before parsing, so an oversized text costs no parse.
  if (content.length > MAX_IMPORT_CONTENT_LENGTH) {
    const size = Math.round(content.length / 1024);
    throw new Error(`File too large (${size}KB). Maximum allowed size is 1MB`);
  }
  const skills = fieldsOf(parseJson(content)).skills;
  if (!Array.isArray(skills)) throw new Error('Invalid .tindral file format');
  return skills;
}

function importSkill(entry: unknown) {
  // A null entry becomes an empty object and is reported as lacking its name, instead of failing
  // on the destructuring.
  const { name, description, category, instructions } = (entry ?? {}) as Record<string, unknown>;
  refuseIf((!name || !instructions) && 'Missing name or instructions');
  const texts = {
    name: clean(name),
    description: clean(description ?? ''),
    instructions: clean(instructions),
  };
  // The limits apply to the cleaned texts. A name of nothing but control characters passes the
  // check above and is caught here.
  refuseIf(
    !texts.name && 'Skill name is empty after sanitization',
    isLongName(texts.name),
    isLongDescription(texts.description),
    !texts.instructions && 'Instructions are empty after sanitization',
    areLongInstructions(texts.instructions),
  );
  // A category that is no text is dropped without an error, and the skill is then filed under
  // "Custom".
  return storeNewSkill({ ...texts, ...(typeof category === 'string' && { category }) });
}

function clean(text: unknown): string {
  if (typeof text !== 'string') throw new Error('Name, description and instructions must be text');
  // Characters are removed, not replaced: "Mon", a null character and "day " give "Monday". Tabs
  // and line breaks within the text stay.
  return text.replace(CONTROL_CHARACTERS, '').trim();
}

function nameOf(entry: unknown): string {
  // This runs while an error is being handled, so it must not throw itself, whatever the entry is:
  // null, a number or an object whose name is no text.
  const name = (entry as { name?: unknown } | null)?.name;
  return (
    (typeof name === 'string' && name.replace(CONTROL_CHARACTERS, '').trim().slice(0, 80)) || '?'
  );
}
