import { z } from 'zod';
import { parseJson } from '../../../bridge/shared/json';
import { shortDay } from '../../app/relative-time';
import {
  getEntities,
  getMeetings,
  listCampaigns,
  listDatasets,
  searchEntities,
} from '../../app/rest';
import { list, reader, text } from '../../app/tolerant';
import { counted } from '../../app/words';
import { type SearchCategory, type SearchResult, tokenize } from './results';

const MAX_CONTACTS = 50;
const MAX_OTHERS = 200;

/** Where the results of one category come from. */
export interface Source {
  category: SearchCategory;
  load(): Promise<SearchResult[]>;
  /** Asks for what a text finds, where there is more than can be loaded. */
  find?(text: string): Promise<SearchResult[]>;
}

const contact = z
  .object({
    id: z.string(),
    display_name: text,
    entity_type: text,
    canonical_identifier: text,
    attributes: z
      .object({ title: text, company: text, email: text, domain: text })
      .catch({ title: '', company: '', email: '', domain: '' }),
  })
  .transform(({ id, display_name, entity_type, canonical_identifier, attributes }) => {
    const { title, company, email, domain } = attributes;
    const name = display_name || email || 'Unknown';
    return result('contacts', id, {
      title: name,
      subtitle: joined(title, company) || email || domain,
      meta: entity_type === 'person' ? '' : entity_type,
      searched: [name, title, company, email, domain, canonical_identifier],
      names: [name],
    });
  });

const dataset = z
  .object({ id: z.string(), name: text, row_count: z.number().nullish().catch(null), status: text })
  .transform(({ id, name, row_count, status }) =>
    result('leads', id, {
      title: name || 'Untitled Dataset',
      subtitle: joined(`${(row_count ?? 0).toLocaleString()} leads`, status || 'active'),
      searched: [name],
    }),
  );

const campaign = z
  .object({
    id: z.string(),
    name: text,
    status: text,
    channel: text,
    recipients_count: z.number().catch(0),
  })
  .transform(({ id, name, status, channel, recipients_count: count }) =>
    result('campaigns', id, {
      title: name,
      subtitle: joined(status, channel),
      meta: counted(count, 'recipient'),
      searched: [name, status, channel],
    }),
  );

const attendee = z.union([
  z.string(),
  z.object({ name: text, email: text }).transform(({ name, email }) => name || email),
]);

/** A list, or the text of one. */
const attendees = z
  .preprocess((given) => (typeof given === 'string' ? parseJson(given) : given), list(attendee))
  .catch([]);

const meeting = z
  .object({
    id: z.string(),
    title: text,
    date: text,
    created_at: text,
    attendees,
    ai_notes: z.object({ overview: text }).catch({ overview: '' }),
  })
  .transform(({ id, title, date, created_at, attendees: all, ai_notes }) => {
    const names = all.filter(Boolean);
    return result('meetings', id, {
      title,
      subtitle: names.slice(0, 2).join(', ') || 'No attendees listed',
      meta: shortDay(date || created_at) || undefined,
      searched: [title, ...names, ai_notes.overview],
      names,
    });
  });

const routine = z
  .object({ id: z.string(), name: text, description: text, enabled: z.boolean() })
  .transform(({ id, name, description, enabled }) =>
    result('workflows', id, {
      title: name,
      subtitle: description,
      meta: enabled ? 'Active' : 'Paused',
      searched: [name, description],
    }),
  );

const contactsIn = reader(
  z.object({ entities: list(contact) }).transform(({ entities }) => entities),
);
const datasetsIn = reader(
  z.object({ datasets: list(dataset) }).transform(({ datasets }) => datasets),
);
const campaignsIn = reader(
  z.object({ campaigns: list(campaign) }).transform(({ campaigns }) => campaigns),
);
const meetingsIn = reader(
  z.object({ meetings: list(meeting) }).transform(({ meetings }) => meetings),
);

export const SOURCES: readonly Source[] = [
  {
    category: 'contacts',
    load: async () => contactsIn(await getEntities({ limit: MAX_CONTACTS })),
    find: async (words) => contactsIn(await searchEntities(words)),
  },
  {
    category: 'leads',
    load: async () => datasetsIn(await listDatasets({ limit: MAX_OTHERS })),
    find: async (words) => datasetsIn(await listDatasets({ q: words })),
  },
  {
    category: 'campaigns',
    load: async () => campaignsIn(await listCampaigns()),
  },
  {
    category: 'meetings',
    load: async () => meetingsIn(await getMeetings(MAX_OTHERS)),
  },
  { category: 'workflows', load: async () => list(routine).parse(await window.api.cron.list()) },
];

export interface Loaded {
  results: SearchResult[];
  /** What could not be asked. */
  missing: SearchCategory[];
}

/** Everything that can be searched right here. */
export const loadAllResults = (): Promise<Loaded> => askAll(({ load }) => load());

/**
 * What the sources find for a text by themselves. It counts as a match even where nobody sees why, such
 * as by an older e-mail address.
 */
export async function findMore(words: string): Promise<Loaded> {
  const { results, missing } = await askAll(async ({ find }) => find?.(words) ?? []);
  const tokens = tokenize(words);
  return {
    results: results.map((found) => ({ ...found, tokens: [...found.tokens, ...tokens] })),
    missing,
  };
}

/** All at once. A source that fails takes nothing from the others. */
async function askAll(ask: (source: Source) => Promise<SearchResult[]>): Promise<Loaded> {
  const answers = await Promise.allSettled(SOURCES.map(ask));
  const missing = SOURCES.filter((_, index) => answers[index]?.status === 'rejected');
  return {
    results: answers.flatMap((answer) => (answer.status === 'fulfilled' ? answer.value : [])),
    missing: missing.map(({ category }) => category),
  };
}

function result(
  category: SearchCategory,
  id: string,
  { searched, ...shown }: Omit<SearchResult, 'id' | 'category' | 'tokens'> & { searched: string[] },
): SearchResult {
  return { id, category, ...shown, tokens: tokenize(searched.join(' ')) };
}

const joined = (...parts: string[]) => parts.filter(Boolean).join(' · ');
