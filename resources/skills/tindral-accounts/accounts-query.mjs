import { backend, main, query, required, wholeNumber } from '../_shared/cli.mjs';

const IDENTIFIERS = { email: 'email', linkedin: 'linkedin_url', phone: 'phone', domain: 'domain' };
const EVENTS = [
  ...['email_sent', 'email_received', 'meeting_held', 'phone_call'],
  ...['linkedin_message_sent', 'note', 'other'],
];

await main({
  async list(options) {
    const limit = wholeNumber(options, 'limit', 20, 100);
    const page = wholeNumber(options, 'page', 1, 10_000);
    const path = `/accounts/entities${query({ type: options.type, page, limit })}`;
    return { result: brief(await backend('GET', path)) };
  },

  async search(options) {
    const path = `/accounts/search${query({ q: required(options, 'query'), type: options.type })}`;
    return { result: brief(await backend('GET', path)) };
  },

  async show(options) {
    const path = pathOf(options);
    const [account, timeline] = await Promise.all([
      backend('GET', path),
      backend('GET', `${path}/timeline?limit=20`),
    ]);
    return { result: { account, activities: timeline.activities } };
  },

  async create(options) {
    const name = required(options, 'name');
    const entity_type = options.type ?? 'person';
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
    const { entity, created } = first
      ? await backend('POST', '/accounts/resolve', { ...record, ...first })
      : { entity: await backend('POST', '/accounts/entities', record), created: true };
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

  async log(options) {
    const entity_id = required(options, 'id');
    const event_type = options.event ?? 'note';
    if (!EVENTS.includes(event_type))
      throw new Error(`--event must be one of ${EVENTS.join(', ')}.`);
    const when = options.when ? new Date(options.when) : new Date();
    if (Number.isNaN(when.getTime())) throw new Error('--when must be a date, such as 2026-03-06.');
    const account = await backend('GET', pathOf(options));
    await recordEvent({
      event_type,
      entity_id,
      occurred_at: when.toISOString(),
      source_record_id: `agent_${crypto.randomUUID()}`,
      payload: { notes: required(options, 'notes') },
    });
    return { result: { logged: event_type, account: account.display_name } };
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

/** What the agent needs to choose an account; `show` tells the rest. */
function brief({ entities = [], total_count }) {
  return {
    accounts: entities.map(({ id, display_name, entity_type, identifiers, ...account }) => ({
      id,
      name: display_name,
      type: entity_type,
      contact: (identifiers?.find((one) => one.is_primary) ?? identifiers?.[0])?.identifier_value,
      last_activity: account.last_activity_at?.slice(0, 10),
    })),
    total: total_count ?? entities.length,
  };
}
