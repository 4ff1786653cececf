/*
 * Gives a command line's commands over the accounts of people and companies to main; each run
 * takes its options, asks the backend and returns a result. The reading commands cut the answers
 * down, to brief for lists and to dated activities for a single account. create first looks for a
 * namesake, then finds or makes the account, then adds further identifiers and records the event,
 * so a refusal comes before anything more is written. log reads the account and, for a past day,
 * its timeline, to place the new event after what is known. Nothing is kept between commands.
 */
import { backend, main, query, required, wholeNumber } from '../_shared/cli.mjs';
import { companyOf, dateOf, isOnlyFound, PAGE_SIZE, pathOf, tellOfPeople } from './people.mjs';

/**
 * Option on the left, the backend's identifier_type on the right. The order counts in create: the
 * first one given finds the account, so an e-mail address goes before a phone number however the
 * options were typed.
 */
const IDENTIFIERS = { email: 'email', linkedin: 'linkedin_url', phone: 'phone', domain: 'domain' };
const EVENTS = [
  ...['email_sent', 'email_received', 'meeting_held', 'phone_call'],
  ...['linkedin_message_sent', 'note', 'other'],
];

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
      // Both requests run together, and if either fails the command fails: there is no half
      // result.
      const [account, timeline] = await Promise.all([
        backend('GET', path),
        backend('GET', `${path}/timeline?limit=20`),
      ]);
      // Dates become days of the user's own calendar: 2026-03-06T23:30Z reads 2026-03-07 in
      // Berlin.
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
      // The type falls back to person, so a domain without --type is refused too, before any
      // request.
      if (entity_type === 'person' && options.domain)
        throw new Error(
          'Nobody was added: --domain belongs to a company. Leave it out, and note afterwards for whom this person works.',
        );
      // A missing or blank option yields no entry: three spaces are trimmed to nothing and
      // dropped.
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
      // A namesake without any of the given identifiers may be somebody else, so the command stops
      // before it writes. One that shares an identifier lets it go on.
      const namesake = await findByName(record);
      if (namesake && first && !identifiers.some((one) => has(namesake, one)))
        throw new Error(
          `Nothing was added: there is "${namesake.display_name}" (id ${namesake.id}) already. Put new details into a note. If the user means somebody else, tell the two apart in --name, such as "${name} (Acme)".`,
        );
      // Three ways to an account: by its first identifier, as the namesake, or newly made. Only
      // the first can leave created undefined.
      const { entity, created } = first
        ? await backend('POST', '/accounts/resolve', { ...record, ...first })
        : namesake
          ? { entity: namesake, created: false }
          : { entity: await backend('POST', '/accounts/entities', record), created: true };
      // An undefined created is checked like false. Only an account found by identifier can fail
      // here, as a namesake has passed isSame already; that is why first is set in the message.
      if (!created && !isSame(entity, record))
        throw new Error(
          `Nothing was added: ${first.identifier_value} belongs to the ${entity.entity_type} "${entity.display_name}" (id ${entity.id}). Ask the user whether that is who they mean.`,
        );
      // The account exists by now, so an identifier that fails is reported under not_added and the
      // next one is still tried.
      const failed = [];
      for (const identifier of others)
        await backend('POST', `/accounts/entities/${entity.id}/identifiers`, identifier).catch(
          (error) => failed.push(`${identifier.identifier_value}: ${error.message}`),
        );
      // Also runs when created is undefined. The record's id is derived from the account's, such
      // as created_42, so a repeat sends the same one.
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
      const day = options.when && localDay(options.when);
      const notes = required(options, 'notes');
      // Read before the event is sent: if this request fails, nothing is logged.
      const account = await backend('GET', pathOf(options));
      const when = day ? await afterAllOf(day, options) : new Date();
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
      // days is how long a silence must last to count as waiting; limit cuts the list of those
      // waiting, while news has its own limits in people.mjs.
      const quiet = wholeNumber(options, 'days', 14, 3650);
      const limit = wholeNumber(options, 'limit', 5, PAGE_SIZE);
      const [told, { datasets }] = await Promise.all([
        tellOfPeople(quiet, limit),
        backend('GET', '/lead-tables-v2/datasets?limit=3'),
      ]);
      return { result: { date: new Date().toDateString(), ...told, datasets } };
    },
  },
});

/**
 * The event is spread last, so a caller can override the defaults. The endpoint takes a list, here
 * of one.
 */
function recordEvent(event) {
  const whole = { source_system: 'manual', identifiers: [], ...event };
  return backend('POST', '/accounts/events/batch', { events: [whole] });
}

/**
 * The first word is the first name and the rest the last: "Jan van der Berg" gives "Jan" and "van
 * der Berg". A single word leaves last_name out.
 */
function split(name) {
  const [first_name, ...rest] = name.split(/\s+/);
  return { first_name, ...(rest.length > 0 && { last_name: rest.join(' ') }) };
}

/**
 * A search may return similar names too; only one that isSame accepts counts, otherwise the result
 * is undefined.
 */
async function findByName(record) {
  const words = query({ q: record.display_name, type: record.entity_type });
  const { entities = [] } = await backend('GET', `/accounts/search${words}`);
  return entities.find((entity) => isSame(entity, record));
}

function has({ identifiers = [] }, { identifier_value }) {
  const plain = (value) => value.toLowerCase().replace(/^https?:\/\/(www\.)?|[^\p{L}\p{N}@]/gu, '');
  return identifiers.some((one) => plain(one.identifier_value) === plain(identifier_value));
}

/**
 * Case and outer spaces don't matter, but the type does: the company "Acme" is not the person
 * "acme".
 */
function isSame(entity, { entity_type, display_name }) {
  const plain = (name) => name.trim().toLowerCase();
  return entity.entity_type === entity_type && plain(entity.display_name) === plain(display_name);
}

/** A day of the user's own calendar, which has begun: its noon is on that day in most time zones. */
function localDay(text) {
  // Without an offset the text is read as local time. The day's beginning decides whether it may
  // be logged, its noon is the time that gets logged.
  const [begin, noon] = ['00:00', '12:00'].map((time) => new Date(`${text}T${time}`));
  if (!/^\d{4}-\d\d-\d\d$/.test(text) || Number.isNaN(begin.getTime()))
    throw new Error('--when must be a date, such as 2026-03-06.');
  const now = new Date();
  if (begin > now)
    throw new Error('--when is in the future. Only what has happened can be logged.');
  // For today at 09:00 this is 09:00, as noon is still to come; at 15:00 it is 12:00.
  return noon < now ? noon : now;
}

/** What is logged for a day comes after all that is known of it: a reply after what it replies to. */
async function afterAllOf(day, options) {
  // The timeline runs newest first, so the first match is that day's latest. With one at 14:20 the
  // new event gets 14:20 and a millisecond; with one at 09:00 it stays at noon. Only the 20 latest
  // activities are looked at.
  const { activities = [] } = await backend('GET', `${pathOf(options)}/timeline?limit=20`);
  const latest = activities.find(({ occurred_at }) => dateOf(occurred_at) === dateOf(day));
  return new Date(Math.max(+day, latest ? Date.parse(latest.occurred_at) + 1 : 0));
}

/** What the agent needs to choose an account; `show` tells the rest. */
function brief({ entities = [], total_count }) {
  // Without a total_count the total is only the number of accounts in this answer. The contact is
  // the primary identifier, or else the first, or undefined if there is none.
  return {
    accounts: entities.map((account) => {
      const { id, display_name, entity_type, identifiers, last_activity_at } = account;
      return {
        id,
        name: display_name,
        type: entity_type,
        company: companyOf(account),
        contact: (identifiers?.find((one) => one.is_primary) ?? identifiers?.[0])?.identifier_value,
        last_activity: dateOf(last_activity_at),
        ...(isOnlyFound(account) && { only_found_by_search: true }),
      };
    }),
    total: total_count ?? entities.length,
  };
}
