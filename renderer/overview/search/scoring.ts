import { CATEGORY_ORDER, type SearchCategory, type SearchResult } from './results';

const MAX_RESULTS = 50;
const LINK_POINTS = 3;
const PHRASE_POINTS = 25;

/** How well a result answers the words of a query; 0 unless it has every one of them. */
export function scoreMatch(result: SearchResult, queryTokens: readonly string[]): number {
  const { title, subtitle, meta = '', words, links = [] } = result;
  const shown = [title, subtitle, meta].map((text) => text.toLowerCase());
  const points = queryTokens.map((token) => pointsFor(token, shown, words));
  if (points.length === 0 || points.includes(0)) return 0;
  const hasPhrase = shown.join(' ').includes(queryTokens.join(' '));
  return (
    points.reduce((sum, one) => sum + one, 0) +
    links.length * LINK_POINTS +
    (hasPhrase ? PHRASE_POINTS : 0)
  );
}

function pointsFor(token: string, shown: readonly string[], words: string): number {
  const [title = '', subtitle = '', meta = ''] = shown;
  if (title === token) return 100;
  if (title.startsWith(token)) return 60;
  if (title.includes(token)) return 40;
  if (subtitle.includes(token)) return 20;
  if (meta.includes(token)) return 10;
  if (words.includes(` ${token}`)) return 15;
  return words.includes(token) ? 5 : 0;
}

export interface Ranking {
  /** The best, by category in the order of those. */
  groups: { category: SearchCategory; results: SearchResult[] }[];
  /** How many match in each category, shown or not. */
  counts: Partial<Record<SearchCategory, number>>;
  total: number;
}

/** What matches, the best first in each category; only those of one category if one is chosen. */
export function rank(
  index: readonly SearchResult[],
  queryTokens: readonly string[],
  chosen?: SearchCategory,
  /** How many the sources say there are, also where not all of them are here. */
  totals: Ranking['counts'] = {},
): Ranking {
  const matches = index
    .map((result) => ({ result, score: scoreMatch(result, queryTokens) }))
    .filter(({ score }) => score > 0);
  const counts: Ranking['counts'] = {};
  for (const { result } of matches) counts[result.category] = (counts[result.category] ?? 0) + 1;
  for (const category of CATEGORY_ORDER) {
    const count = Math.max(counts[category] ?? 0, totals[category] ?? 0);
    if (count > 0) counts[category] = count;
  }
  const best = matches
    .filter(({ result }) => !chosen || result.category === chosen)
    .sort((a, b) => b.score - a.score)
    .slice(0, MAX_RESULTS)
    .map(({ result }) => result);
  const groups = CATEGORY_ORDER.map((category) => ({
    category,
    results: best.filter((result) => result.category === category),
  })).filter(({ results }) => results.length > 0);
  return { groups, counts, total: Object.values(counts).reduce((sum, count) => sum + count, 0) };
}
