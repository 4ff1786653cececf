import { backend, main, progress, required, tableOf, wholeNumber } from '../_shared/cli.mjs';

const CHANNELS = ['email', 'linkedin'];

await main({
  async list() {
    const { campaigns = [] } = await backend('GET', '/campaigns/');
    return {
      result: {
        campaigns: campaigns.map(({ id, name, status, channel, recipients_count }) => ({
          id,
          name,
          status,
          channel,
          recipients: recipients_count,
        })),
        total: campaigns.length,
      },
    };
  },

  async show(options) {
    const path = pathOf(options);
    const [campaign, stats, page] = await Promise.all([
      backend('GET', path),
      backend('GET', `${path}/stats`),
      backend('GET', `${path}/recipients?limit=20`),
    ]);
    return { result: { campaign, stats, recipients: page.recipients } };
  },

  async templates() {
    return { result: await backend('GET', '/email-templates/') };
  },

  async draft(options) {
    const channel = options.channel ?? 'email';
    if (!CHANNELS.includes(channel)) throw new Error('--channel must be email or linkedin.');
    const content = options.template_id
      ? { email_template_id: options.template_id }
      : {
          email_subject: channel === 'email' ? required(options, 'subject') : '',
          email_body: channel === 'email' ? paragraphs(options) : required(options, 'message'),
        };
    const limits = {
      ...(options.per_day && { daily_limit: wholeNumber(options, 'per_day', undefined, 100_000) }),
      ...(options.hours && readHours(options.hours)),
    };
    const campaign = { name: required(options, 'name'), channel, ...limits, ...content };
    const made = await backend('POST', '/campaigns/', campaign);
    const { id, name, status } = made;
    return { result: { id, name, status, ...(options.hours && (await setOwnTime(made))) } };
  },

  async enroll(options) {
    const path = pathOf(options);
    const { channel, status } = await backend('GET', path);
    if (status === 'active')
      throw new Error(
        'This campaign is running and would write to them at once. Pause it, enroll them, and ask the user before it starts again.',
      );
    const column = required(options, 'address_column');
    const mapping = readMapping(options.map);
    const result = await backend('POST', `${path}/recipients/enroll-from-dataset`, {
      lead_table_id: tableOf(options),
      [channel === 'linkedin' ? 'linkedin_column' : 'email_column']: column,
      ...(Object.keys(mapping).length > 0 && { variable_mapping: mapping }),
      max_per_company: wholeNumber(options, 'per_company', 1, 999),
    });
    return { result };
  },

  /** Sends real messages. Whoever starts it has to know to how many. */
  async start(options) {
    const path = pathOf(options);
    const people = wholeNumber(options, 'people', undefined, 100_000);
    const [campaign, stats] = await Promise.all([
      backend('GET', path),
      backend('GET', `${path}/stats`),
    ]);
    const waiting = stats.recipient_status?.enrolled ?? 0;
    if (people !== waiting)
      throw new Error(
        `${waiting} people would get a message. Ask the user, then repeat this with --people ${waiting}.`,
      );
    if (campaign.status === 'paused') await backend('POST', `${path}/resume`);
    else await backend('POST', `${path}/execute`, {});
    return {
      result: { started: campaign.name, people: waiting, a_day: campaign.daily_limit },
      signal: progress('campaigns_progress', {
        sent: 0,
        total: waiting,
        status: 'sending',
        // A signal ends at the first brace.
        template_name: campaign.name.replace(/[{}]/g, ''),
      }),
    };
  },

  async pause(options) {
    const path = pathOf(options);
    await backend('POST', `${path}/pause`);
    const { emails_sent, recipient_status } = await backend('GET', `${path}/stats`);
    return {
      result: { paused: true, emails_sent, not_contacted: recipient_status?.enrolled ?? 0 },
    };
  },
});

function pathOf(options) {
  return `/campaigns/${encodeURIComponent(required(options, 'id'))}`;
}

/** Hours are meant in the user's own time; the backend makes campaigns in its own. */
async function setOwnTime({ id, timezone, ...made }) {
  const { send_window_start, send_window_end, daily_limit, send_days } = made;
  const schedule = { send_window_start, send_window_end, daily_limit, send_days };
  const own = Intl.DateTimeFormat().resolvedOptions().timeZone;
  try {
    await backend('PATCH', pathOf({ id }), { ...schedule, timezone: own });
    return { hours_in: own };
  } catch {
    // The campaign is there, and must not be made again.
    return { hours_in: timezone };
  }
}

/** `09:00-17:00` */
function readHours(text) {
  const [, send_window_start, send_window_end] =
    /^\s*(\d\d:\d\d)\s*(?:-|–|to)\s*(\d\d:\d\d)\s*$/.exec(text) ?? [];
  if (!send_window_end) throw new Error('--hours takes a window such as 09:00-17:00.');
  return { send_window_start, send_window_end };
}

/** `first_name=Name; company=Company` */
function readMapping(text = '') {
  const pairs = text.split(';').filter((pair) => pair.trim());
  return Object.fromEntries(
    pairs.map((pair) => {
      const [field, ...column] = pair.split('=');
      if (!column.length) throw new Error('--map takes pairs such as first_name=Name.');
      return [field.trim(), column.join('=').trim()];
    }),
  );
}

/** Plain text as an e-mail's HTML. */
function paragraphs(options) {
  const text = required(options, 'message').replace(
    /[&<>]/g,
    (character) => ({ '&': '&amp;', '<': '&lt;', '>': '&gt;' })[character],
  );
  return text
    .split(/\n\s*\n/)
    .map((part) => `<p>${part.trim().replaceAll('\n', '<br>')}</p>`)
    .join('');
}
