/*
 * Gathers what the search can show, one source for each category, and brings it into one shape. An
 * answer from the REST calls or from `window.api.cron` goes through a zod schema that picks the
 * fields, words the title, subtitle and meta, and hands the searched texts to `result`, which
 * turns them into the `words` that a query is matched against. `useSearchIndex` calls `load` to
 * fill its cache and `find`, where a source has one, for the typed text. Meetings are read in
 * pages, and parts of them are shown on the way.
 */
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
import { count, list, optionalList, reader, text } from '../../app/tolerant';
import { counted } from '../../app/words';
import { type SearchCategory, type SearchResult, wordsOf } from './results';

const MAX_CONTACTS = 50;
const MAX_DATASETS = 20;
/** They come with all that was said in them. */
const MEETINGS_AT_ONCE = 15;
/**
 * Bounds the offset and not the number of results: with pages of 15 the offsets run from 0 to 195,
 * so that is at most 14 requests and, with full pages, 210 meetings.
 */
const MAX_MEETINGS = 200;

/** What a source answers. */
export interface Found {
  results: SearchResult[];
  /** How many there are, where these are only the first. */
  total?: number;
  /** More of them are on their way. */
  isPart?: boolean;
}

/** Where the results of one category come from. */
export interface Source {
  category: SearchCategory;
  /** May show a part before it has all. `known` is what it has answered last. */
  load(known: Found | undefined, show: (part: Found) => void): Promise<Found>;
  /** Asks for what a text finds, where there is more than can be loaded. */
  find?(text: string): Promise<Found>;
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
    // An empty display name gives way to the e-mail address. With no title and company either, the
    // subtitle shows that address as well.
    const name = display_name || email || 'Unknown';
    return result('contacts', id, {
      title: name,
      subtitle: joined(title, company) || email || domain,
      meta: entity_type === 'person' ? '' : entity_type,
      searched: [name, title, company, email, domain, canonical_identifier],
      names: [name],
    });
  });

/**
 * A row count that is null, absent or no number reads as "0 leads", and an empty status as
 * "active", so a damaged field doesn't cost the whole entry.
 */
const dataset = z
  .object({ id: z.string(), name: text, row_count: z.number().nullish().catch(null), status: text })
  .transform(({ id, name, row_count, status }) =>
    result('leads', id, {
      title: name || 'Untitled Dataset',
      subtitle: joined(`${(row_count ?? 0).toLocaleString()} leads`, status || 'active'),
      searched: [name],
    }),
  );

/**
 * Inside the transform `count` is the number of recipients and hides the imported `count`, which
 * the readers further down use for totals.
 */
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

/**
 * An entry is a plain string or an object. One whose name and e-mail are both empty becomes '',
 * which `meeting` filters out again.
 */
const attendee = z.union([
  z.string(),
  z.object({ name: text, email: text }).transform(({ name, email }) => name || email),
]);

/** A list, or the text of one. */
const attendees = z
  .preprocess((given) => (typeof given === 'string' ? parseJson(given) : given), list(attendee))
  .catch([]);

const section = z.object({ title: text, items: optionalList(z.string()) });

const meeting = z
  .object({
    id: z.string(),
    title: text,
    date: text,
    created_at: text,
    attendees,
    ai_notes: z
      .object({ overview: text, sections: optionalList(section) })
      .catch({ overview: '', sections: [] }),
    notes: optionalList(z.object({ transcript_segments: optionalList(z.object({ text })) })),
  })
  .transform(({ id, title, date, created_at, attendees: all, ai_notes, notes }) => {
    // Dropping the empty names first keeps stray commas out of the subtitle. Of three names the
    // subtitle shows two, but all three are searched.
    const names = all.filter(Boolean);
    return result('meetings', id, {
      title,
      subtitle: names.slice(0, 2).join(', ') || 'No attendees listed',
      meta: shortDay(date || created_at) || undefined,
      searched: [
        title,
        ...names,
        ai_notes.overview,
        ...ai_notes.sections.flatMap((one) => [one.title, ...one.items]),
        ...notes.flatMap((one) => one.transcript_segments.map((said) => said.text)),
      ],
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
  z
    .object({ entities: list(contact), total_count: count })
    .transform(({ entities, total_count }) => ({ results: entities, total: total_count })),
);
const datasetsIn = reader(
  z
    .object({ datasets: list(dataset), total: count })
    .transform(({ datasets, total }) => ({ results: datasets, total })),
);
const campaignsIn = reader(
  z.object({ campaigns: list(campaign) }).transform(({ campaigns }) => ({ results: campaigns })),
);
/**
 * Answers the bare list instead of a `Found`, because `loadMeetings` still has to merge several
 * pages into one.
 */
const meetingsIn = reader(
  z.object({ meetings: list(meeting) }).transform(({ meetings }) => meetings),
);

/**
 * The order matters: `together` pairs answers with sources by their index and strings the results
 * together in this order. A source without `find` has its text query disabled there, so leaving
 * `find` out is enough.
 */
export const SOURCES: readonly Source[] = [
  {
    category: 'contacts',
    load: async () => contactsIn(await getEntities({ limit: MAX_CONTACTS })),
    find: async (words) => contactsIn(await searchEntities(words)),
  },
  {
    category: 'leads',
    load: async () => datasetsIn(await listDatasets({ limit: MAX_DATASETS })),
    find: async (words) => datasetsIn(await listDatasets({ q: words })),
  },
  {
    category: 'campaigns',
    load: async () => campaignsIn(await listCampaigns()),
  },
  { category: 'meetings', load: loadMeetings },
  {
    category: 'workflows',
    // The bridge answers a bare array and not an object around one, so the list schema parses it
    // directly.
    load: async () => ({ results: list(routine).parse(await window.api.cron.list()) }),
  },
];

/**
 * Page by page, the newest first. Where a page holds only what is known, nothing that comes after it has
 * changed either.
 */
async function loadMeetings(known: Found | undefined, show: (part: Found) => void): Promise<Found> {
  // Without an earlier answer this map is empty; then no page counts as old, and the loop reads
  // on.
  const old = new Map(known?.results.map((one) => [one.id, one]));
  const results = new Map<string, SearchResult>();
  for (let offset = 0; offset < MAX_MEETINGS; offset += MEETINGS_AT_ONCE) {
    const page = meetingsIn(await getMeetings(MEETINGS_AT_ONCE, offset));
    if (page.length === 0) break;
    // Keyed by id, so a meeting that slides onto the next page because a newer one came in between
    // two requests is still listed once.
    for (const one of page) results.set(one.id, one);
    // `results` is spread twice on purpose: the first time puts the fresh meetings in front, the
    // second puts their fresh values back over the old ones. With fresh [C', B'] and old [C, B, A]
    // it gives [C', B', A].
    const all = { results: [...new Map([...results, ...old, ...results]).values()] };
    // Title and `words` stand for the whole meeting, since the overview, sections, names and
    // transcripts all go into `words`. One new or changed meeting makes the whole page count as
    // new.
    const isOld = page.every(({ id, title, words }) => {
      const before = old.get(id);
      return before?.title === title && before.words === words;
    });
    // Stopping early relies on the old answer being complete. If it was a part, left by a load
    // that broke off, older pages may be absent from it, so the loop goes on to the end.
    if (isOld && !known?.isPart) return all;
    show({ ...all, isPart: true });
  }
  // After a full pass just what was read now counts, so meetings that the server no longer lists
  // drop out here.
  return { results: [...results.values()] };
}

/**
 * `searched` is taken out before the rest is spread, so the raw texts don't end up in the result
 * beside `words`.
 */
function result(
  category: SearchCategory,
  id: string,
  { searched, ...shown }: Omit<SearchResult, 'id' | 'category' | 'words'> & { searched: string[] },
): SearchResult {
  return { id, category, ...shown, words: wordsOf(...searched) };
}

/**
 * Empty parts leave no separator behind: ('', 'Acme') gives "Acme". With nothing at all it gives
 * '', which lets `contact` fall back to the e-mail address.
 */
const joined = (...parts: string[]) => parts.filter(Boolean).join(' · ');
