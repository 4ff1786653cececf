// @vitest-environment happy-dom
import { beforeEach, expect, test } from 'vitest';
import type { BridgeApi } from '../../../bridge';
import { getSkillShortcut } from '../../../bridge/shared/running-skill';
import type { Skill } from '../../../bridge/skills';
import { filterSkills, sinceRun } from './skill-list';
import { getSavedSkillIds, loadSkillDraft, saveSkillDraft } from './skill-memory';
import { SkillsStore } from './skills-store';

/**
 * Fields in `more` are spread last, so they win over these defaults.
 */
const skill = (id: string, name: string, more: Partial<Skill> = {}): Skill => ({
  id,
  name,
  description: '',
  category: 'Custom',
  prompt: `Do ${name}`,
  author: 'tindral',
  version: 1,
  featured: false,
  ...more,
});

let listed: Skill[];
let store: SkillsStore;
beforeEach(() => {
  localStorage.clear();
  listed = [skill('b', 'Briefing'), skill('leads', 'Lead Search', { featured: true })];
  // `list` reads `listed` when it is called, so a test changes what the next load finds by
  // assigning that variable. The cast is needed because only the calls used here are faked.
  const api = {
    skills: { list: async () => listed, delete: async () => ({ success: true }) },
    cron: {
      syncSkillSave: async () => ({ success: true }),
      // Unsaving is refused here, so the tests can watch the store put the skill back.
      syncSkillUnsave: async () => ({ success: false, error: 'No room' }),
    },
  };
  store = new SkillsStore(() => api as unknown as BridgeApi);
});

const shown = (sortOrder: Parameters<typeof filterSkills>[1]['sortOrder'], search = '') =>
  filterSkills(store.state.value.skills ?? [], { search, category: 'All', sortOrder }).map(
    ({ name }) => name,
  );

test('runs are counted for good, and order the list', async () => {
  await store.load();
  store.countRun('b');
  // The faked list carries no run counts, so the 1 expected after this second load can only come
  // from what `countRun` recorded.
  await store.load();
  expect(store.state.value.skills).toMatchObject([{ runCount: 1 }, { runCount: 0 }]);
  // Lead Search leads although Briefing is first in `listed` and has the only run.
  expect(shown('default')).toEqual(['Lead Search', 'Briefing']);
  expect(shown('recently-used')).toEqual(['Briefing', 'Lead Search']);
  expect(shown('most-used')).toEqual(['Briefing', 'Lead Search']);
  expect(shown('a-z', 'SEARCH')).toEqual(['Lead Search']);
  expect(shown('a-z', ' search')).toEqual(['Lead Search']);
  expect(shown('a-z', ' ')).toHaveLength(2);
});

test('saved skills survive a list that could not be read, and go with skills that are gone', async () => {
  // "old" is not in `listed`, so the first load drops it and keeps "b".
  localStorage.setItem('tindral-saved-skill-ids', '["b", "old"]');
  await store.load();
  expect([...store.state.value.savedIds]).toEqual(['b']);
  await store.save('leads');
  // What would go on running stays where it can be seen.
  expect(await store.unsave('leads')).toMatchObject({ success: false });
  // An empty list must not prune the saved ids. The null list then makes `skills.map` throw inside
  // `read`, which sets the error and leaves the empty list from the load before.
  const skills = listed;
  listed = [];
  await store.load();
  listed = null as never;
  await store.load();
  expect(store.state.value).toMatchObject({ skills: [], error: expect.any(Error) });
  expect([...getSavedSkillIds()]).toEqual(['b', 'leads']);

  // The faked delete removes nothing itself, so the shorter list is put in place first; the reload
  // that follows a successful delete then prunes "b".
  listed = skills.slice(1);
  await store.delete('b');
  expect([...store.state.value.savedIds]).toEqual(['leads']);
});

test('the next user finds neither the skills nor the notes of the last, who gets them back', async () => {
  store.openFor('ada');
  await store.load();
  await store.save('leads');
  store.countRun('b');
  const draft = { name: 'Secret', description: '', category: '', instructions: '', savedAt: '' };
  saveSkillDraft('new', draft);

  // This read has already asked for the first user's list when `openFor` raises the load counter.
  // Its number no longer matches, so its answer is dropped and `skills` stays undefined.
  const late = store.load();
  store.openFor('ben');
  await late;
  expect(store.state.value.skills).toBeUndefined();
  listed = [skill('leads', 'Lead Search')];
  await store.ready();
  expect(store.state.value.skills).toMatchObject([{ id: 'leads' }]);
  expect(store.state.value.savedIds.size).toBe(0);
  expect(loadSkillDraft('new')).toBeUndefined();

  // The order is reversed here, so the counts 0 and 1 show that runs are matched by id and not by
  // position.
  listed = [skill('leads', 'Lead Search'), skill('b', 'Briefing')];
  store.openFor('ada');
  await store.ready();
  expect(store.state.value.skills).toMatchObject([{ runCount: 0 }, { runCount: 1 }]);
  expect([...store.state.value.savedIds]).toEqual(['leads']);
  expect(loadSkillDraft('new')?.name).toBe('Secret');
});

test('damaged notes count as none', async () => {
  // The value is JSON cut off in the middle, which can't be parsed.
  for (const key of ['tindral-saved-skills', 'tindral-skill-runs', 'tindral_skill_draft_new'])
    localStorage.setItem(key, '{"b":');
  await store.load();
  expect(store.state.value.skills).toHaveLength(2);
  expect(loadSkillDraft('new')).toBeUndefined();
});

test.each([
  ['LinkedIn: Post -- Ideas!', '/linkedin-post-ideas'],
  [' Café ', '/caf'],
  ['週報', '/'],
])('%j is called by %s', async (name, shortcut) => {
  expect(getSkillShortcut(name)).toBe(shortcut);
  // Two skills share the name, so the shortcut must find the first. Space around it is trimmed,
  // but a further word makes the text no call at all.
  listed = [skill('x', name), skill('y', name)];
  expect(await store.called(` ${shortcut}`)).toMatchObject({ id: 'x' });
  expect(await store.called(`${shortcut} now`)).toBeUndefined();
});

test.each([
  [59 / 60, 'Just now'],
  [-5, 'Just now'],
  [59, '59m ago'],
  [60, '1h ago'],
  [6 * 1440, '6d ago'],
  [34 * 1440, '4w ago'],
  [35 * 1440, '1mo ago'],
  [400 * 1440, '13mo ago'],
])('%d minutes ago reads "%s"', (minutes, text) => {
  // The few milliseconds until the check only add to the age, so values right on a limit, such as
  // 60 minutes, still fall on its far side.
  expect(sinceRun({ lastRunAt: new Date(Date.now() - minutes * 60_000).toISOString() })).toBe(text);
});
