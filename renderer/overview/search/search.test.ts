// @vitest-environment happy-dom
import { beforeEach, expect, test } from 'vitest';
import { fakeBridge } from '../../app/testing';
import { getRecentSearches, saveRecentSearch } from './recent-searches';
import { type SearchResult, tokenize, withLinks } from './results';
import { rank, scoreMatch } from './scoring';
import { findMore, loadAllResults } from './sources';

const result = (title: string, more: Partial<SearchResult> = {}): SearchResult => ({
  id: title,
  category: 'campaigns',
  title,
  subtitle: 'active · email',
  tokens: tokenize(`${title} active email`),
  ...more,
});

test.each([
  ['harbor', 85],
  ['Harbor Q3', 125],
  ['outreach harbor', 100],
  ['outreach active', 85],
  ['active email', 40],
  ['12 recipients', 45],
  ['harbor harbor', 120],
  ['harbor zzz', 0],
  ['!!!', 0],
])('"%s" scores %i', (query, score) => {
  const campaign = result('Harbor Q3 outreach', { meta: '12 recipients' });
  expect(scoreMatch(campaign, tokenize(query))).toBe(score);
});

test.each([
  ['李雷', '李雷'],
  ['анна', 'Анна Петрова'],
  ['café', 'Café Luna'],
  ["don't", "Don't stop"],
])('%s finds %s', (query, title) => {
  expect(scoreMatch(result(title), tokenize(query))).toBeGreaterThan(0);
});

test('the best fifty are shown by category, and all that match are counted', () => {
  const many = Array.from({ length: 60 }, (_, index) => result(`Harbor ${index}`));
  const contact = result('Ada', { category: 'contacts', subtitle: 'Harbor' });
  const best = result('Harbor', { id: 'best' });
  const index = [contact, ...many, best];
  const { groups, counts, total } = rank(index, ['harbor']);
  expect(groups.map(({ category, results }) => [category, results.length])).toEqual([
    ['campaigns', 50],
  ]);
  expect(groups[0]?.results[0]).toBe(best);
  expect([counts, total]).toEqual([{ contacts: 1, campaigns: 61 }, 62]);
  expect(rank(index, ['harbor'], 'contacts').groups[0]?.results).toEqual([contact]);
});

test('whoever is known in two places is marked in each, and others aren’t', () => {
  const results = [
    result('Ines Calder', { category: 'contacts', names: ['Ines Calder'] }),
    result('Review', { category: 'meetings', names: ['ines calder ', 'Sofia'] }),
    result('Sofia'),
  ];
  expect(withLinks(results).map(({ links }) => links)).toEqual([
    ['meetings'],
    undefined,
    undefined,
  ]);
});

test('sources answer by themselves: odd records are read, a failure is named', async () => {
  const answers: Record<string, unknown> = {
    '/accounts/entities?limit=50': {
      entities: [{ id: 'a', attributes: { email: 'ada@b.co', company: 'Harbor' } }, { name: 'x' }],
    },
    '/campaigns/': { campaigns: [{ id: 'c', name: 'One', status: 'draft', channel: 'email' }] },
    '/meetings/?limit=200&offset=0': {
      meetings: [
        { id: 'm', title: 'Review', date: '2026-03-05T12:00:00', attendees: '[{"name":"Ines"}]' },
        { id: 'n', title: 'Call', attendees: 'nobody' },
      ],
    },
    '/accounts/search?q=old%40b.co': { entities: [{ id: 'a', display_name: 'Ada' }] },
  };
  fakeBridge({
    tindral: {
      apiProxy: async (_method, path) => {
        const data = answers[path];
        return data ? { success: true, data } : { success: false, error: 'fetch failed' };
      },
    },
    cron: { list: async () => [] },
  });
  const { results, missing } = await loadAllResults();
  expect(results.map(({ title, subtitle, meta }) => [title, subtitle, meta])).toEqual([
    ['ada@b.co', 'Harbor', ''],
    ['One', 'draft · email', '0 recipients'],
    ['Review', 'Ines', 'Mar 5'],
    ['Call', 'No attendees listed', undefined],
  ]);
  expect(missing).toEqual(['leads']);

  // Found by an address that no field shows.
  const more = await findMore('old@b.co');
  expect(scoreMatch(more.results[0]!, tokenize('old@b.co'))).toBeGreaterThan(0);
  expect(more.missing).toEqual(['leads']);
});

beforeEach(() => localStorage.clear());

test('each user has their own five searches, the newest first', () => {
  for (const query of ['one', 'two', 'x', ' three ', 'four', 'five', 'two', 'six']) {
    saveRecentSearch('ada', query);
  }
  expect(getRecentSearches('ada')).toEqual(['six', 'two', 'five', 'four', 'three']);
  expect(getRecentSearches('grace')).toEqual([]);
});
