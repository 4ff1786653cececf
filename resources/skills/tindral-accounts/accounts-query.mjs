import { backend, main, query, required, wholeNumber } from '../_shared/cli.mjs';

const IDENTIFIERS = { email: 'email', linkedin: 'linkedin_url', phone: 'phone', domain: 'domain' };
const EVENTS = [
  ...['email_sent', 'email_received', 'meeting_held', 'phone_call'],
  ...['linkedin_message_sent', 'note', 'other'],
];

const PAGE_SIZE = 100;
const DAY_MS = 24 * 60 * 60 * 1000;
const NEWS_DAYS = 3;
const NEWS = 8;
const AT_ONCE = 10;
const MOST_WORDS = 300;
/** What people do towards the user: an answer, a booked meeting, an accepted invitation. */
const FROM_THEM = /_(received|replied|accepted|booked)$|^meeting_scheduled$/;
/** What the user or a campaign does, and what comes of it by itself. */
const OUR_OWN = /_sent$|^email_opened$|^lead_/;
/** Stands for what happened last with somebody of whom the backend can't tell it now. */
const NOT_READABLE = 'not_readable';
/** How accounts come in without the user's doing, and how long that may take. */
const BROUGHT_IN = [
  ...['tindral', 'web_discovery', 'auto_extracted'],
  ...['linkedin_import', 'csv_import'],
];
const BROUGHT_IN_MS = 5_000;

await main({
  list: {
    takes: ['type', 'limit', 'page'],
    async run(options) {
      const limit = wholeNumber(options, 'limit', 20, PAGE_SIZE);
      const page = wholeNumber(options, 'page', 1, 10_000);
      const path = `/accounts/entities${query({ type: options.type, page, limit })}`;
      return { result: brief(await backend('GET', path)) };
    },
  },

  search: {
    takes: ['query', 'type'],
    async run(options) {
      const words = { q: required(options, 'query'), type: options.type };
      return { result: brief(await backend('GET', `/accounts/search${query(words)}`)) };
    },
  },

  show: {
    takes: ['id'],
    async run(options) {
      const path = pathOf(options);
      const [account, timeline] = await Promise.all([
        backend('GET', path),
        backend('GET', `${path}/timeline?limit=20`),
      ]);
      const activities = (timeline.activities ?? []).map(
        ({ activity_type, activity_data, occurred_at }) => ({
          activity_type,
          activity_data,
          date: dateOf(occurred_at),
        }),
      );
      return { result: { account, activities } };
    },
  },

  create: {
    takes: ['name', 'type', ...Object.keys(IDENTIFIERS)],
    async run(options) {
      const name = required(options, 'name');
      const entity_type = options.type ?? 'person';
      if (entity_type === 'person' && options.domain)
        throw new Error(
          'Nobody was added: --domain belongs to a company. Leave it out, and note afterwards for whom this person works.',
        );
      const identifiers = Object.entries(IDENTIFIERS).flatMap(([option, identifier_type]) => {
        const identifier_value = options[option]?.trim();
        return identifier_value ? [{ identifier_type, identifier_value }] : [];
      });
      const record = {
        entity_type,
        display_name: name,
        ...(entity_type === 'person' && split(name)),
      };

      // With an identifier the backend finds the account if there is one, so none is made twice.
      const [first, ...others] = identifiers;
      const namesake = await findByName(record);
      if (namesake && first && !identifiers.some((one) => has(namesake, one)))
        throw new Error(
          `Nothing was added: there is "${namesake.display_name}" (id ${namesake.id}) already. Put new details into a note. If the user means somebody else, tell the two apart in --name, such as "${name} (Acme)".`,
        );
      const { entity, created } = first
        ? await backend('POST', '/accounts/resolve', { ...record, ...first })
        : namesake
          ? { entity: namesake, created: false }
          : { entity: await backend('POST', '/accounts/entities', record), created: true };
      if (!created && !isSame(entity, record))
        throw new Error(
          `Nothing was added: ${first.identifier_value} belongs to the ${entity.entity_type} "${entity.display_name}" (id ${entity.id}). Ask the user whether that is who they mean.`,
        );
      const failed = [];
      for (const identifier of others)
        await backend('POST', `/accounts/entities/${entity.id}/identifiers`, identifier).catch(
          (error) => failed.push(`${identifier.identifier_value}: ${error.message}`),
        );
      if (created !== false)
        await recordEvent({
          event_type: 'entity_created',
          entity_id: entity.id,
          source_record_id: `created_${entity.id}`,
          payload: {},
        });
      return {
        result: {
          id: entity.id,
          name: entity.display_name,
          // Not every backend says so.
          ...(created !== undefined && { existed_already: !created }),
          ...(failed.length > 0 && { not_added: failed }),
        },
      };
    },
  },

  log: {
    takes: ['id', 'event', 'notes', 'when'],
    async run(options) {
      const entity_id = required(options, 'id');
      const event_type = options.event ?? 'note';
      if (!EVENTS.includes(event_type))
        throw new Error(`--event must be one of ${EVENTS.join(', ')}.`);
      const when = options.when ? localDay(options.when) : new Date();
      const notes = required(options, 'notes');
      const account = await backend('GET', pathOf(options));
      await recordEvent({
        event_type,
        entity_id,
        occurred_at: when.toISOString(),
        source_record_id: `agent_${crypto.randomUUID()}`,
        payload: { notes },
      });
      return { result: { logged: event_type, account: account.display_name } };
    },
  },

  /** Who got back to the user, what else moved, and who has waited longest to hear from the user. */
  briefing: {
    takes: ['days', 'limit'],
    async run(options) {
      const quiet = wholeNumber(options, 'days', 14, 3650);
      const limit = wholeNumber(options, 'limit', 5, PAGE_SIZE);
      const [people, datasets] = await Promise.all([
        everybody(),
        backend('GET', '/lead-tables-v2/datasets?limit=3'),
      ]);
      const known = people
        .filter(wasInTouch)
        .sort((a, b) => Date.parse(a.last_activity_at) - Date.parse(b.last_activity_at));
      const news = await newsOf(known.filter(isNew).toReversed());
      const waiting = known.filter((person) => daysSince(person) >= quiet);
      return {
        result: {
          date: new Date().toDateString(),
          ...news,
          waiting: await Promise.all(waiting.slice(0, limit).map(contactWith)),
          waiting_total: waiting.length,
          datasets: datasets.datasets,
        },
      };
    },
  },
});

function recordEvent(event) {
  const whole = { source_system: 'manual', identifiers: [], ...event };
  return backend('POST', '/accounts/events/batch', { events: [whole] });
}

function pathOf(options) {
  return `/accounts/entities/${encodeURIComponent(required(options, 'id'))}`;
}

function split(name) {
  const [first_name, ...rest] = name.split(/\s+/);
  return { first_name, ...(rest.length > 0 && { last_name: rest.join(' ') }) };
}

async function findByName(record) {
  const words = query({ q: record.display_name, type: record.entity_type });
  const { entities = [] } = await backend('GET', `/accounts/search${words}`);
  return entities.find((entity) => isSame(entity, record));
}

function has({ identifiers = [] }, { identifier_value }) {
  const plain = (value) => value.toLowerCase().replace(/^https?:\/\/(www\.)?|[^\p{L}\p{N}@]/gu, '');
  return identifiers.some((one) => plain(one.identifier_value) === plain(identifier_value));
}

function isSame(entity, { entity_type, display_name }) {
  const plain = (name) => name.trim().toLowerCase();
  return entity.entity_type === entity_type && plain(entity.display_name) === plain(display_name);
}

/** A day of the user's own calendar, which has begun: its noon is on that day in most time zones. */
function localDay(text) {
  const [begin, noon] = ['00:00', '12:00'].map((time) => new Date(`${text}T${time}`));
  if (!/^\d{4}-\d\d-\d\d$/.test(text) || Number.isNaN(begin.getTime()))
    throw new Error('--when must be a date, such as 2026-03-06.');
  const now = new Date();
  if (begin > now)
    throw new Error('--when is in the future. Only what has happened can be logged.');
  return noon < now ? noon : now;
}

/** The day on the user's own calendar. */
function dateOf(time) {
  return time && new Date(time).toLocaleDateString('en-CA');
}

async function everybody() {
  const found = [];
  for (let page = 1; ; page++) {
    const path = `/accounts/entities${query({ type: 'person', page, limit: PAGE_SIZE })}`;
    const { entities = [] } = await backend('GET', path);
    found.push(...entities);
    if (entities.length < PAGE_SIZE) return found;
  }
}

/** Being found or imported is no contact: only what came after it is. */
function wasInTouch({ source_type, first_seen_at, last_activity_at }) {
  if (!last_activity_at) return false;
  const later = Date.parse(last_activity_at) - Date.parse(first_seen_at ?? last_activity_at);
  return !BROUGHT_IN.includes(source_type) || later > BROUGHT_IN_MS;
}

function daysSince({ last_activity_at }) {
  return Math.floor((Date.now() - Date.parse(last_activity_at)) / DAY_MS);
}

function isNew(one) {
  return daysSince(one) <= NEWS_DAYS;
}

/**
 * What moved with these people. Everybody who did something towards the user stands first, however much
 * was sent to others since; then some of those who may have.
 */
async function newsOf(people) {
  const found = [];
  for (let start = 0; start < people.length; start += AT_ONCE)
    found.push(...(await Promise.all(people.slice(start, start + AT_ONCE).map(latestNews))));
  const news = found.filter(Boolean);
  const answered = news.filter((one) => one.from_them);
  const unreadable = news.filter(({ what }) => what === NOT_READABLE);
  const others = news.filter((one) => !answered.includes(one) && !unreadable.includes(one));
  return {
    news: [...answered, ...unreadable.slice(0, NEWS), ...others.slice(0, NEWS)],
    not_readable_total: unreadable.length,
  };
}

async function latestNews(person) {
  const activities = (await timelineOf(person, 20)).filter(({ occurred_at }) =>
    isNew({ last_activity_at: occurred_at }),
  );
  const theirs = activities.findIndex((one) => FROM_THEM.test(one.activity_type));
  if (theirs < 0) {
    const other = activities.find((one) => !OUR_OWN.test(one.activity_type));
    return other && contact(person, other);
  }
  // A campaign's mail is no reply to them.
  const written_back = activities
    .slice(0, theirs)
    .some((one) => /_sent$/.test(one.activity_type) && one.source_type !== 'campaign');
  return { ...contact(person, activities[theirs]), from_them: true, written_back };
}

async function contactWith(person) {
  const [latest] = await timelineOf(person, 1);
  return contact(person, latest);
}

async function timelineOf(person, limit) {
  const path = `${pathOf(person)}/timeline?limit=${limit}`;
  const { activities = [] } = await backend('GET', path).catch(() => ({
    activities: [{ activity_type: NOT_READABLE, occurred_at: person.last_activity_at }],
  }));
  return activities;
}

function contact({ display_name, attributes, last_activity_at }, activity = {}) {
  const { activity_type, activity_data, occurred_at } = activity;
  const about = [activity_data?.subject, activity_data?.notes].filter(Boolean).join(' – ');
  return {
    name: display_name,
    company: attributes?.company,
    last_contact: dateOf(occurred_at ?? last_activity_at),
    what: [activity_type, about.slice(0, MOST_WORDS)].filter(Boolean).join(': '),
  };
}

/** What the agent needs to choose an account; `show` tells the rest. */
function brief({ entities = [], total_count }) {
  return {
    accounts: entities.map(({ id, display_name, entity_type, identifiers, ...account }) => ({
      id,
      name: display_name,
      type: entity_type,
      contact: (identifiers?.find((one) => one.is_primary) ?? identifiers?.[0])?.identifier_value,
      last_activity: dateOf(account.last_activity_at),
    })),
    total: total_count ?? entities.length,
  };
}
