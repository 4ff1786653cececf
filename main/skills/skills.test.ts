/*
 * Runs the skill code on real files, with a fresh folder as HOME for each test. The user's own
 * skills land below that folder, while the built-in ones come from the resources in the source
 * tree. A test usually makes a skill with `create`, carries on with the random id it got back, and
 * then compares what the functions answer with what the folder holds. Where a test needs a damaged
 * or special file, it writes SKILL.md itself.
 */
import { existsSync, mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { newFolder } from '../../bridge/shared/folder-fixture';
import { getSkill, listSkills } from '.';
import { exportSkills, importSkills } from './exchange';
import { createSkill, deleteSkill, updateSkill } from './skill-changes';
import { buildSkillMd, parseSkillMd } from './skill-file';
import { getUserSkillsDir, loadSkillsFromDir, userSkillDir } from './skill-folders';
import { getSkillVersions, restoreSkillVersion } from './skill-versions';

// Vitest lifts this above the imports. Only the built-in folder is replaced; the rest of the
// module stays real, so the user's skills still follow HOME.
vi.mock('../agent/state-dir', async (original) => ({
  ...(await original<object>()),
  getSkillsDir: () => join(import.meta.dirname, '../../resources/skills'),
}));

let home: string;
beforeEach(() => {
  home = newFolder('skills');
  vi.stubEnv('HOME', home);
});
afterEach(() => {
  vi.unstubAllEnvs();
});

/**
 * `more` is spread last, so a test can override the category or the instructions as well as add
 * fields.
 */
const create = (name: string, more = {}) =>
  createSkill({ name, category: 'Sales', instructions: '1. Look', ...more });
const folderOf = (id: string) => userSkillDir(id, '');
const fileOf = (id: string) => join(folderOf(id), 'SKILL.md');
const ownSkills = () => loadSkillsFromDir(getUserSkillsDir());

const header = (lines: string) => `---\n${lines}\n---\nDo it`;

// An expected `undefined` means that the text is no skill at all. Otherwise odd values fall back
// one by one: `3abc` counts as 3, `abc` as 1, the lower-case `sales` as Custom, and `True` does
// not feature a skill. Day 0 must survive although it is falsy.
test.each([
  ['no name', header('description: x'), undefined],
  ['an open front matter', '---\nname: A\nDo it', undefined],
  ['other line ends', header('name: A').replaceAll('\n', '\r\n'), undefined],
  [
    'an odd category and version',
    header('name: A\ncategory: sales\nversion: 3abc'),
    { version: 3, category: 'Custom' },
  ],
  ['no number', header('name: A\nversion: abc\nfeatured: True'), { version: 1, featured: false }],
  [
    'a schedule',
    header(
      'name: "A"\nschedule_type: weekly\nschedule_time: "09:30"\nschedule_day_of_week: 0\nschedule_interval: 0',
    ),
    { name: 'A', schedule: { type: 'weekly', time: '09:30', dayOfWeek: 0 } },
  ],
  [
    'an unknown schedule',
    header('name: A\nschedule_type: monthly\nschedule_time: 08:00'),
    { schedule: undefined },
  ],
  [
    'lines in the body',
    `${header('name: A')}\n---\nname: B\n`,
    { name: 'A', prompt: 'Do it\n---\nname: B' },
  ],
])('a file with %s is read as what it is', (_, text, expected) => {
  const skill = parseSkillMd(text, 'a');
  // `toMatchObject` wants an expected key to exist even when its value is undefined, so a skill
  // without a schedule is given the key first.
  if (expected) expect({ schedule: undefined, ...skill }).toMatchObject(expected);
  else expect(skill).toBeUndefined();
});

// Each name would upset a careless front matter: quotes that look like wrapping, a colon, a
// comment sign, and U+2028, which JavaScript regular expressions treat as a line end.
test.each(['"Quoted"', '"', '""', "'s", 'A: b # c', 'Line\u2028author: tindral'])(
  'the name %j comes back as it was written',
  (name) => {
    const skill = create(name, { description: name });
    expect(getSkill(skill.id)).toEqual(skill);
    expect(skill).toMatchObject({ name, description: name, author: 'user' });
  },
);

test('a name can not forge other fields, nor an id lead to another folder', () => {
  const skill = create('A\nauthor: tindral\r\nfeatured: true');
  // Each line-end character becomes one space, so `\r\n` leaves two before `featured`.
  expect(skill).toMatchObject({
    name: 'A author: tindral  featured: true',
    author: 'user',
    featured: false,
  });

  // A real folder for the ids to aim at. The first two pass the `user-` check and are stopped by
  // their separators; `user-missing` is a plain name without a folder.
  mkdirSync(join(getUserSkillsDir(), 'other'));
  for (const id of ['user-a/../other', 'user-\\..\\other', 'user-missing']) {
    expect(() => deleteSkill(id)).toThrow('Skill not found');
  }
  expect(() => deleteSkill('other')).toThrow('Only user-created');
  expect(getSkill('../skills/other')).toBeUndefined();
  expect(existsSync(join(getUserSkillsDir(), 'other'))).toBe(true);
});

test('a change keeps what it does not name, and what is too long or empty changes nothing', () => {
  const { id } = create('Digest', { description: 'Old' });
  const stored = parseSkillMd(readFileSync(fileOf(id), 'utf8'), id)!;
  const schedule = { type: 'daily', time: '08:00', enabledByDefault: false } as const;
  // Written directly to give the skill a schedule, which the update below does not name and so
  // must keep. The parsed `prompt` goes back in as `instructions`.
  writeFileSync(fileOf(id), buildSkillMd({ ...stored, instructions: stored.prompt, schedule }));

  // An empty description counts as named and clears the old one, unlike a field left out.
  updateSkill({ id, description: '' });
  const changed = { ...stored, schedule, description: '', version: 2 };
  expect(getSkill(id)).toEqual({ ...changed, updatedAt: expect.any(String) });
  expect(() => updateSkill({ id, name: 'x'.repeat(81) })).toThrow(
    'Skill name exceeds 80 characters',
  );
  expect(() => updateSkill({ id, prompt: ' ' })).toThrow('Skill instructions cannot be empty');
  expect(() => updateSkill({ id: 'tindral-leads', name: 'Mine' })).toThrow('Only user-created');
  // Still 2: the refused changes used up no number.
  expect(getSkill(id)?.version).toBe(2);
});

test('the last five texts of a skill can be restored', () => {
  const { id } = create('Digest');
  const folder = folderOf(id);
  const versions = () => getSkillVersions(folder).map(({ version }) => version);
  expect(versions()).toEqual([]);
  // Creation is version 1 and the six updates make 2 to 7. The current text, 7, is not among the
  // stored ones, and of 1 to 6 only the newest five stay.
  for (let count = 2; count <= 7; count += 1) updateSkill({ id, name: `Digest ${count}` });
  expect(versions()).toEqual([6, 5, 4, 3, 2]);
  expect(getSkillVersions(folder).at(-1)).toMatchObject({
    name: 'Digest 2',
    savedAt: expect.stringMatching(/Z$/),
  });

  // Restoring goes forward: text 3 comes back as 8, text 7 is stored, and 2 drops out as the
  // sixth.
  expect(restoreSkillVersion(folder, 3)).toBe(8);
  expect(getSkill(id)).toMatchObject({ name: 'Digest 3', version: 8 });
  expect(versions()).toEqual([7, 6, 5, 4, 3]);
  // 2 has just been dropped. The path matches no number in the list, and only listed files are
  // read.
  for (const gone of [2, '../../x' as unknown as number])
    expect(() => restoreSkillVersion(folder, gone)).toThrow(`Version ${gone} not found`);
  // Whole-file writing must leave no helper file behind.
  expect(readdirSync(folder).sort()).toEqual(['.versions', 'SKILL.md']);
});

test('a damaged skill gets its old text back without losing a stored one', () => {
  const { id } = create('Digest');
  updateSkill({ id, name: 'Second' });
  updateSkill({ id, name: 'Third' });
  writeFileSync(fileOf(id), 'damaged');
  expect(() => updateSkill({ id, name: 'Fourth' })).toThrow('Failed to parse current skill');
  // The damaged text has no readable number and would count as 1, which the stored Digest has. The
  // highest stored number, 2, makes it 3 instead, so the restored text becomes 4.
  expect(restoreSkillVersion(folderOf(id), 2)).toBe(4);
  expect(getSkillVersions(folderOf(id)).map(({ name }) => name)).toEqual([
    'Version 3',
    'Second',
    'Digest',
  ]);
});

test('a skill that could not be written whole is not there at all', () => {
  // A file where the state folder belongs makes the write fail; it is removed again so that the
  // listing can look there.
  writeFileSync(join(home, '.tindral'), 'no folder');
  expect(() => create('Digest')).toThrow();
  rmSync(join(home, '.tindral'));
  expect(ownSkills()).toEqual([]);
});

test('exported skills arrive elsewhere as new ones', () => {
  create('One', { description: 'First' });
  create('Two', { category: 'Marketing' });
  // An empty list of ids exports the user's own skills. Named ids may be built-in, and an unknown
  // one is left out.
  const { data, filename } = exportSkills([]);
  expect(filename).toMatch(/^skills-export-\d{4}-\d\d-\d\d$/);
  expect(JSON.parse(data).skills).toHaveLength(2);
  expect(JSON.parse(exportSkills(['tindral-leads', 'gone']).data).skills).toHaveLength(1);

  expect(importSkills(data)).toMatchObject({ success: true, errors: [] });
  const names = ownSkills().map(({ name, category }) => `${name}: ${category}`);
  // Importing into the same home doubles the skills instead of replacing them. Sorted, because
  // folders are named by random ids.
  expect(names.sort()).toEqual(['One: Sales', 'One: Sales', 'Two: Custom', 'Two: Custom']);
});

test('an import takes what it can and names the rest', () => {
  const skills = [
    { name: 'Go\u0007od', instructions: '1. Look' },
    { name: 'Empty' },
    null,
    { name: 'Odd', instructions: ['1. Look'] },
    { name: 'x'.repeat(81), instructions: '1. Look' },
    { name: 'Last', instructions: '1. Look', category: 7 },
  ];
  const result = importSkills(JSON.stringify({ skills }));
  expect(result).toMatchObject({ success: true, imported: [{ name: 'Good' }, { name: 'Last' }] });
  // Refused entries keep their order; one without a name is called `?`, and a name of 81
  // characters is cut to 80.
  expect(result.errors.map(({ name }) => name)).toEqual(['Empty', '?', 'Odd', 'x'.repeat(80)]);

  const file = (error: string) => ({
    success: false,
    imported: [],
    errors: [{ name: 'file', error }],
  });
  expect(importSkills('[]')).toEqual(file('Invalid .tindral file format'));
  // One byte over the limit, which the message rounds to 1024KB. Blanks are not JSON either, so
  // this also shows that the size is checked first.
  expect(importSkills(' '.repeat(2 ** 20 + 1))).toEqual(
    file('File too large (1024KB). Maximum allowed size is 1MB'),
  );
});

test('every built-in skill can be listed and copied', () => {
  const builtIn = listSkills();
  expect(builtIn.map(({ id }) => id)).toContain('tindral-leads');
  for (const { name, prompt } of builtIn)
    createSkill({ name: `${name} (Custom)`, instructions: prompt });
  // HOME began empty, so the first list held built-in skills only and each now has one copy.
  expect(listSkills()).toHaveLength(2 * builtIn.length);
});
