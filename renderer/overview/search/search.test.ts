// @vitest-environment happy-dom
import { act, createElement } from 'react';
import { beforeEach, expect, test, vi } from 'vitest';
import { fakeBridge, mount } from '../../app/page-fixture';
import { QueryProvider } from '../../app/queries';
import { getRecentSearches, saveRecentSearch } from './recent-searches';
import { type SearchResult, tokenize, withLinks, wordsOf } from './results';
import { rank, scoreMatch } from './scoring';
import { useSearchIndex } from './use-search-index';

/**
 * `words` is made from the title and the default subtitle. A test that passes another subtitle or
 * `meta` does not change it.
 */
const result = (title: string, more: Partial<SearchResult> = {}): SearchResult => ({
  id: title,
  category: 'campaigns',
  title,
  subtitle: 'active · email',
  words: wordsOf(title, 'active email'),
  ...more,
});

// "Harbor Q3" gets 60 for the start of the title, 40 for a place within it and 25 for the phrase:
// 125. "outreach active" gets 40 + 20 + 25, since a phrase may run from the title into the
// subtitle. "active email" stays at 20 + 20 because of the dot between the two. A word given twice
// counts twice, and one word without a match makes the whole score 0.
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

// "don't" loses its apostrophe in `tokenize`, so the title as shown does not contain it. It is
// found through `words`, which was made the same way.
test.each([
  ['李雷', '李雷'],
  ['анна', 'Анна Петрова'],
  ['café', 'Café Luna'],
  ["don't", "Don't stop"],
])('%s finds %s', (query, title) => {
  expect(scoreMatch(result(title), tokenize(query))).toBeGreaterThan(0);
});

test('the best fifty are shown by category, and all that match are counted', () => {
  // These titles score 60 + 25 = 85 each. The exact title gets 125 and comes first although it is
  // last in the index; the contact, found by its subtitle, gets 45 and falls outside the fifty.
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
  // The category is applied before the cut, so the contact shows once it is chosen.
  expect(rank(index, ['harbor'], 'contacts').groups[0]?.results).toEqual([contact]);
  // The backend finds more than it sends.
  expect(rank(index, ['harbor'], undefined, { contacts: 30 })).toMatchObject({
    counts: { contacts: 30, campaigns: 61 },
    total: 91,
  });
});

test('whoever is known in two places is marked in each, and others aren’t', () => {
  const results = [
    result('Ines Calder', { category: 'contacts', names: ['Ines Calder'] }),
    result('Review', { category: 'meetings', names: ['ines calder ', 'Sofia'] }),
    result('Sofia'),
  ];
  // "Ines Calder" is named by a contact and a meeting despite the blank and the small letters, so
  // the contact links to the meetings. "Sofia" is named by the meeting alone: the campaign has
  // that title but lists no `names`, and one place is not enough.
  expect(withLinks(results).map(({ links }) => links)).toEqual([
    ['meetings'],
    undefined,
    undefined,
  ]);
});

let now: ReturnType<typeof useSearchIndex>;

/**
 * A hook needs a component to run in. This one draws nothing and leaves the latest value in `now`.
 */
function Search({ query }: { query: string }) {
  now = useSearchIndex(query);
  return null;
}

/** A search over a backend with these answers, which can be closed and opened again. */
function openSearch(answer: (path: string) => unknown) {
  const asked: string[] = [];
  fakeBridge({
    tindral: {
      // An answer that is missing counts as a failure, and a promise that never settles keeps its
      // source loading.
      apiProxy: async (_method, path) => {
        asked.push(path);
        const data = await answer(path);
        return data ? { success: true, data } : { success: false, error: 'fetch failed' };
      },
    },
    cron: { list: async () => [] },
  });
  // Without a query only the provider is drawn. `Search` is then unmounted while the provider
  // stays, which is how a closed dialog is told from a fresh start.
  const show = (query?: string) =>
    createElement(QueryProvider, null, query !== undefined && createElement(Search, { query }));
  const { render } = mount(show(''));
  return {
    asked,
    // Draws the query, then lets pending answers through and looks again until `ready` holds. An
    // empty query is still a search; only undefined closes it.
    find: async (query: string, ready: (index: typeof now) => boolean) => {
      render(show(query));
      await vi.waitFor(async () => {
        await act(async () => {});
        expect(ready(now)).toBe(true);
      });
      return now;
    },
    close: () => render(show()),
  };
}

test('each source shows when it answers; odd records are read, a failure is named', async () => {
  // Datasets have no answer here and so fail, while the meetings never answer. The second entity
  // has no id and must not appear in the index.
  const answers: Record<string, unknown> = {
    '/accounts/entities?limit=50': {
      entities: [{ id: 'a', attributes: { email: 'ada@b.co', company: 'Harbor' } }, { name: 'x' }],
    },
    '/campaigns/': { campaigns: [{ id: 'c', name: 'One', status: 'draft', channel: 'email' }] },
    '/meetings/?limit=15&offset=0': new Promise(() => {}),
    '/accounts/search?q=old%40b.co': {
      entities: [{ id: 'a', display_name: 'Ada' }],
      total_count: 30,
    },
  };
  const { find } = openSearch((path) => answers[path]);
  const { index, missing, isLoading } = await find('', ({ index, missing }) =>
    Boolean(index.length > 1 && missing.length),
  );
  expect(index.map(({ title, subtitle, meta }) => [title, subtitle, meta])).toEqual([
    ['ada@b.co', 'Harbor', ''],
    ['One', 'draft · email', '0 recipients'],
  ]);
  expect([missing, isLoading]).toEqual([['leads'], true]);

  // Found by an address that no field shows.
  const more = await find('old@b.co', ({ totals }) => totals.contacts === 30);
  // The address is in neither the title nor the subtitle, yet the result has to score. Otherwise
  // the ranking would drop what the backend found.
  expect(scoreMatch(more.index[0]!, tokenize('old@b.co'))).toBeGreaterThan(0);
});

test('meetings are found by what was said and noted; only new ones are read again', async () => {
  const said = (text: string) => [{ transcript_segments: [{ speaker: 'You', text }] }];
  // Only the first has attendees written as JSON; "nobody" is not JSON and has to be read without
  // harm. Only the last one mentions Stockholm, so it is found only if the second page was read.
  const meetings = Array.from({ length: 20 }, (_, index) => ({
    id: `${index}`,
    title: 'Call',
    attendees: index ? 'nobody' : '[{"name":"Ines"}]',
    notes: said(index === 19 ? 'The Stockholm team begins.' : 'Hello'),
    ai_notes: { sections: [{ title: 'Money', items: ['Forty thousand'] }] },
  }));
  // While set, the page from offset 15 fails. The 15 meetings of the first page have to be
  // searchable even so, with the category named as missing.
  let isCutOff = true;
  const { find, close, asked } = openSearch((path) => {
    const offset = /^\/meetings.*offset=(\d+)/.exec(path)?.[1];
    if (isCutOff && offset === '15') return undefined;
    return offset ? { meetings: meetings.slice(+offset, +offset + 15) } : undefined;
  });
  await find('', (now) => now.missing.includes('meetings') && now.index.length === 15);
  close();
  isCutOff = false;
  asked.length = 0;
  const { index } = await find('', (now) => !now.isLoading && now.index.length === 20);
  const found = (words: string) => rank(index, tokenize(words)).total;
  // "money forty" finds all 20, as one word is in a section's title and the other in its items,
  // and both count for the same meeting.
  expect([found('stockholm'), found('money forty'), found('ines'), found('lisbon')]).toEqual([
    1, 20, 1, 0,
  ]);
  await vi.waitFor(() => expect(asked.filter((path) => path.startsWith('/meet'))).toHaveLength(3));

  close();
  asked.length = 0;
  // Put in front, it moves the others back by one: the first page now holds the new meeting and 14
  // known ones. The index has to grow to 21 without doubles.
  meetings.unshift({ ...meetings[0]!, id: 'new', notes: said('Lisbon') });
  const again = await find('', (now) => now.index.length === 21);
  expect(rank(again.index, ['lisbon']).total).toBe(1);
  await vi.waitFor(() => expect(asked.filter((path) => path.startsWith('/meet'))).toHaveLength(2));
});

// Applies to the tests above as well, since hooks are registered before the first test runs.
beforeEach(() => localStorage.clear());

// "x" is too short and " three " is trimmed. The second "two" moves to the front instead of
// appearing twice, and "six" then pushes out "one".
test('each user has their own five searches, the newest first', () => {
  for (const query of ['one', 'two', 'x', ' three ', 'four', 'five', 'two', 'six']) {
    saveRecentSearch('ada', query);
  }
  expect(getRecentSearches('ada')).toEqual(['six', 'two', 'five', 'four', 'three']);
  expect(getRecentSearches('grace')).toEqual([]);
});
