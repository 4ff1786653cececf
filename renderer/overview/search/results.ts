import { CalendarDays, Clock, type LucideIcon, Rocket, Table2, Users } from 'lucide-react';

/** In the order in which they are shown. */
export const CATEGORY_ORDER = ['contacts', 'leads', 'campaigns', 'meetings', 'workflows'] as const;

export type SearchCategory = (typeof CATEGORY_ORDER)[number];

export const CATEGORIES: Record<SearchCategory, { label: string; icon: LucideIcon }> = {
  contacts: { label: 'Contacts', icon: Users },
  leads: { label: 'Datasets', icon: Table2 },
  campaigns: { label: 'Campaigns', icon: Rocket },
  meetings: { label: 'Meetings', icon: CalendarDays },
  workflows: { label: 'Routines', icon: Clock },
};

/** Something of the user's that can be found and opened. */
export interface SearchResult {
  id: string;
  category: SearchCategory;
  title: string;
  subtitle: string;
  /** A few words beside the title. */
  meta?: string;
  /** What it can be found by, besides what is shown: each word once, with a blank before it. */
  words: string;
  /** The people whom it names. */
  names?: readonly string[];
  /** Other categories that know somebody of this title. */
  links?: readonly SearchCategory[];
}

/** The words of a text, in any script. An address or a word with a hyphen stays one. */
export function tokenize(text: string): string[] {
  return text
    .toLowerCase()
    .replace(/[^\p{L}\p{M}\p{N}_\s@.-]/gu, '')
    .split(/\s+/)
    .filter(Boolean);
}

/** The words of some texts as a result keeps them: what was said in an hour takes little room. */
export const wordsOf = (...texts: string[]): string =>
  [...new Set(tokenize(texts.join(' ')))].map((word) => ` ${word}`).join('');

/** Tells each result where else somebody of its name is known. */
export function withLinks(results: readonly SearchResult[]): SearchResult[] {
  const known = new Map<string, Set<SearchCategory>>();
  for (const { category, names = [] } of results) {
    for (const name of names.map(keyOf).filter(({ length }) => length > 1)) {
      known.set(name, (known.get(name) ?? new Set()).add(category));
    }
  }
  return results.map((result) => {
    const places = known.get(keyOf(result.title));
    if (!places || places.size < 2) return result;
    return { ...result, links: [...places].filter((category) => category !== result.category) };
  });
}

const keyOf = (name: string) => name.trim().toLowerCase();
