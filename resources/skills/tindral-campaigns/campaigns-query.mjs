/*
 * Drafts campaigns, enrolls people in them, starts and pauses them through the backend. One rule
 * ties the commands together: readMessage goes over a campaign's text before it is drafted, filled
 * or started, fails for braces that are no merge field, and returns the fields that enrolling must
 * find values for. People are enrolled only while a campaign isn't active, since a running one
 * would write to them at once. start counts afresh who is waiting and goes on only if the caller
 * names that very number.
 */
import {
  backend,
  isBlank,
  main,
  query,
  required,
  rowsOf,
  tableOf,
  wholeNumber,
} from '../_shared/cli.mjs';
import { refuseMarked, refuseRaw } from '../_shared/plain-text.mjs';

/** How each channel reaches people: the merge field, the option for its column, and how it looks. */
const CHANNELS = {
  email: { field: 'email', column: 'email_column', what: 'e-mail addresses', looks: /@/ },
  linkedin: {
    field: 'linkedin_url',
    column: 'linkedin_column',
    what: 'LinkedIn profiles',
    looks: /linkedin\.com\/in\//i,
  },
};

/** The option that tells each merge field about a person. */
const ABOUT = {
  first_name: 'name',
  last_name: 'name',
  name: 'name',
  company: 'company',
  job_title: 'title',
  title: 'title',
};

/**
 * What makes a greeting such as "Hi Dr.," or "Hi van,", or is no single person's name: "Weber, Anna",
 * "Ada and Bob", "Sales Team".
 */
const ODD_NAME =
  /^(?:[^\p{Lu}\p{Lo}]|\S*\.|(?:Dr|Prof|Professor|Mr|Mrs|Ms|Miss|Mx|Sir|Herrn?|Frau|Mme|Mlle|Madame|Monsieur|Señora?|Signora?|Lady|Dame|Van|Von|De|La|Family|Familie)\s)|[,@\d&/]|\s(?:and|und|et)\s|\s(?:Team|GmbH|AG|KG|Inc|LLC|Ltd)\.?$/u;
/** "Ada Moreau", "Jan van der Berg" */
const PLAIN_NAME =
  /^(\p{Lu}[\p{L}\p{M}'’-]+)\s+((?:\p{Ll}+\s+)*[\p{L}\p{M}'’-]*\p{Lu}[\p{L}\p{M}'’-]+)$/u;
/**
 * Only these few odd names are printed; the result gives their total beside them.
 */
const ODD_SHOWN = 5;

/**
 * The g flag makes a pattern remember its position in test and exec. Here it is used only with
 * matchAll and replace, which start from the beginning each time.
 */
const FIELD = /\{\{(\w+)\}\}/g;

// Options are listed with dashes and read with underscores: per-day arrives as options.per_day.
await main({
  list: {
    async run() {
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
  },

  show: {
    takes: ['id'],
    async run(options) {
      const path = pathOf(options);
      const [campaign, stats, page] = await Promise.all([
        backend('GET', path),
        backend('GET', `${path}/stats`),
        backend('GET', `${path}/recipients?limit=20`),
      ]);
      return { result: { campaign, stats, recipients: page.recipients } };
    },
  },

  templates: {
    async run() {
      return { result: await backend('GET', '/email-templates/') };
    },
  },

  draft: {
    takes: ['name', 'channel', 'subject', 'message', 'template-id', 'per-day', 'hours'],
    async run(options) {
      const channel = options.channel ?? 'email';
      // Object.hasOwn, not a plain lookup: a word such as toString would find something inherited
      // and pass as a channel.
      if (!Object.hasOwn(CHANNELS, channel))
        throw new Error('--channel must be email or linkedin.');
      // The text is checked before the campaign is made, so a message with stray braces leaves no
      // draft behind. For a saved template this means fetching the templates.
      const content = readContent(options, channel);
      await readMessage({ channel, ...content });
      // A limit that wasn't given is left out of the request altogether, not sent as empty.
      const limits = {
        ...(options.per_day && {
          daily_limit: wholeNumber(options, 'per_day', undefined, 100_000),
        }),
        ...(options.hours && readHours(options.hours)),
      };
      const campaign = { name: required(options, 'name'), channel, ...limits, ...content };
      const made = await backend('POST', '/campaigns/', campaign);
      // The time zone can only be put right once the campaign exists. hours_in tells which zone it
      // ended up with, which may not be the user's if that step failed.
      const { id, name, status } = made;
      return { result: { id, name, status, hours_in: await setOwnTime(made) } };
    },
  },

  enroll: {
    takes: ['id', 'table-id', 'address-column', 'map', 'per-company'],
    async run(options) {
      const path = pathOf(options);
      const table = tableOf(options);
      const address = required(options, 'address_column');
      // Merge fields are the keys and columns the values: first_name=Name fills the field
      // first_name from the column Name.
      const mapping = readPairs(options.map, '--map takes pairs such as first_name=Name.');
      const [campaign, { columns }, rows] = await Promise.all([
        backend('GET', path),
        backend('GET', `/lead-tables-v2/${table}/columns`),
        rowsOf(table),
      ]);
      refuseRunning(campaign);
      const { field, column, what, looks } = CHANNELS[campaign.channel];
      const names = columns.map(({ name }) => name);
      // Each refusal in this command ends with the column names, so that the caller can correct
      // the option without another request.
      const refuse = (why) => {
        throw new Error(`Nobody was enrolled. ${why} The columns are: ${names.join(', ')}.`);
      };
      for (const name of [address, ...Object.values(mapping)])
        if (!names.includes(name)) refuse(`There is no column "${name}".`);
      // Rows are judged by the shape the channel needs: a LinkedIn column has to hold
      // linkedin.com/in/ addresses. An empty cell fails the test and is counted under
      // rows_without_address.
      const reachable = rows.filter((row) => looks.test(row[address]));
      if (reachable.length === 0) refuse(`The column "${address}" holds no ${what}.`);
      // Fields that still lack a column. The channel's own address field and sender_name need
      // none. A message with first_name and city, mapped by first_name=Name alone, leaves city
      // open.
      const open = (await readMessage(campaign)).filter(
        (name) => name !== 'sender_name' && name !== field && !Object.hasOwn(mapping, name),
      );
      if (open.length > 0)
        refuse(`The message has {{${open.join('}}, {{')}}}: name the column of each in --map.`);

      // The address column goes under the channel's own key, email_column or linkedin_column.
      const result = await backend('POST', `${path}/recipients/enroll-from-dataset`, {
        lead_table_id: table,
        [column]: address,
        ...(options.map && { variable_mapping: mapping }),
        max_per_company: wholeNumber(options, 'per_company', 1, 999),
      });
      // Blank cells don't stop the enrolling, they are only reported, and only for rows with an
      // address: three of them without a City give a City count of 3. Columns without gaps are
      // left out.
      const blank = Object.values(mapping).flatMap((name) => {
        const count = reachable.filter((row) => isBlank(row[name])).length;
        return count > 0 ? [[name, count]] : [];
      });
      const odd = oddNames(reachable, mapping);
      return {
        result: {
          ...result,
          ...(odd.length > 0 && {
            odd_names: odd.slice(0, ODD_SHOWN),
            odd_names_total: odd.length,
          }),
          rows_without_address: rows.length - reachable.length,
          ...(blank.length > 0 && { rows_with_blank: Object.fromEntries(blank) }),
        },
      };
    },
  },

  'enroll-person': {
    takes: ['id', 'address', 'name', 'company', 'title', 'fields'],
    async run(options) {
      const path = pathOf(options);
      const address = required(options, 'address');
      const campaign = await backend('GET', path);
      refuseRunning(campaign);
      const { field, what, looks } = CHANNELS[campaign.channel];
      // The looks pattern would accept two addresses in one text, so spaces, commas and semicolons
      // are refused as well.
      if (!looks.test(address) || /[\s,;]/.test(address))
        throw new Error(
          `Nobody was enrolled. This campaign needs ${what}, one for each person: "${address}" isn't one.`,
        );
      const fields = await readMessage(campaign);
      const hint = '--fields takes pairs such as city=Berlin.';
      const { name, company, title } = options;
      const names = ['first_name', 'last_name'];
      // Only the message's own fields and the two names can begin a pair here, so "city=Berlin;
      // Mitte" stays one value.
      const given = readPairs(options.fields, hint, [...fields, ...names]);
      // What --fields says comes last and wins over the names taken from --name.
      const metadata = { ...namesOf(name), ...given };
      // first_name and last_name are missing here on purpose of the check below: a whole name
      // doesn't fill them, only metadata does. title and job_title share one option.
      const known = { name, company, title, job_title: title };
      // Every value is checked, also those whose field the message doesn't use, before anything is
      // sent.
      for (const value of [name, company, title, ...Object.values(metadata)]) refuseValue(value);
      // An empty value counts as open too: "city=" doesn't fill the field city.
      const open = fields.filter(
        (name) => name !== 'sender_name' && name !== field && !metadata[name] && !known[name],
      );
      if (open.length > 0) {
        // Suggests the plain option while it is unused, otherwise --fields. Without --name,
        // first_name asks for --name; with "Weber, Anna", which can't be taken apart, it asks for
        // --fields.
        const ways = open.map((name) =>
          ABOUT[name] && !options[ABOUT[name]]
            ? `{{${name}}} with --${ABOUT[name]}`
            : `{{${name}}} with --fields '${name}=…'`,
        );
        const isUnclear = name && names.some((part) => open.includes(part));
        const why = isUnclear
          ? ` "${name}" doesn't plainly tell the first name from the last.`
          : '';
        throw new Error(
          `Nobody was enrolled. Say what the message's fields are for this person: ${ways.join(', ')}.${why}`,
        );
      }
      await backend('POST', `${path}/recipients`, {
        [field]: address,
        name,
        company,
        title,
        ...(Object.keys(metadata).length > 0 && { metadata }),
      });
      return { result: { enrolled: address } };
    },
  },

  /** Sends real messages. Whoever starts it has to know to how many. */
  start: {
    takes: ['id', 'people'],
    async run(options) {
      const path = pathOf(options);
      const people = wholeNumber(options, 'people', undefined, 100_000);
      const campaign = await backend('GET', path);
      // Called for its check alone; the fields it returns aren't needed here.
      await readMessage(campaign);
      const { field, looks } = CHANNELS[campaign.channel];
      const waiting = await waitingIn(path);
      // With 40 waiting, 3 of them without a fitting address, only --people 37 goes on. Any other
      // number ends in an error that names the right one.
      const reachable = waiting.filter((person) => looks.test(person[field])).length;
      const others = waiting.length - reachable;
      if (reachable === 0) throw new Error('Nobody with an address is waiting for a message.');
      if (people !== reachable)
        throw new Error(
          `Nothing was sent. ${reachable} people would get a message${others ? `, and ${others} can't be reached` : ''}. Ask the user, then repeat this with --people ${reachable}.`,
        );
      if (campaign.status === 'paused') await backend('POST', `${path}/resume`);
      else await backend('POST', `${path}/execute`, {});
      return { result: { started: campaign.name, people, a_day: campaign.daily_limit } };
    },
  },

  pause: {
    takes: ['id'],
    async run(options) {
      const path = pathOf(options);
      // Paused first and counted afterwards, so that the figures aren't from before the pause was
      // asked for.
      await backend('POST', `${path}/pause`);
      const { total_recipients, recipient_status } = await backend('GET', `${path}/stats`);
      const { enrolled = 0, failed = 0 } = recipient_status ?? {};
      // Those whose message failed count as not contacted: of 50 in all, with 30 enrolled and 2
      // failed, 18 were contacted.
      const not_contacted = enrolled + failed;
      return {
        result: { paused: true, contacted: total_recipients - not_contacted, not_contacted },
      };
    },
  },
});

/**
 * Throws without an id, and encodes it, so that a slash in it can't lead to another path.
 */
function pathOf(options) {
  return `/campaigns/${encodeURIComponent(required(options, 'id'))}`;
}

function refuseRunning({ status }) {
  if (status === 'active')
    throw new Error(
      'This campaign is running and would write to them at once. Pause it, enroll them, and ask the user before it starts again.',
    );
}

/** Both names, where it is plain which is which: backends differ in how they take a name apart. */
function namesOf(name = '') {
  // ODD_NAME is asked first, then PLAIN_NAME must match the whole name. "Jan van der Berg" gives
  // "Jan" and "van der Berg"; "Anna Maria Weber" gives nothing, as the middle word could belong to
  // either side.
  const [, first_name, last_name] = (!ODD_NAME.test(name) && PLAIN_NAME.exec(name.trim())) || [];
  // Who is called the same twice has a form that was filled in wrongly.
  return first_name && first_name !== last_name ? { first_name, last_name } : {};
}

/** Of whom a greeting with the first name may come out wrong. */
function oddNames(rows, { first_name, last_name }) {
  // Both parameters are column names, not names of people. Without a mapped first name each row
  // yields an empty text, which is why blanks are sorted out below.
  const names = rows.map((row) => String(row[first_name] ?? '').trim());
  // One word can't be both names.
  const isOdd = (name) => ODD_NAME.test(name) || (first_name === last_name && !/\s/.test(name));
  return names.filter((name) => !isBlank(name) && isOdd(name));
}

/** Either a saved message or one that is written here. */
function readContent(options, channel) {
  const { subject, message, template_id } = options;
  if (template_id) {
    if (subject || message)
      throw new Error('With --template-id there is neither --subject nor --message.');
    return { email_template_id: template_id };
  }
  // The writer's text is checked before paragraphs adds its tags, which refuseMarked would refuse
  // as HTML.
  const text = tidy(required(options, 'message'));
  if (channel === 'email')
    return { email_subject: tidy(required(options, 'subject')), email_body: paragraphs(text) };
  if (subject) throw new Error('A LinkedIn message has no --subject.');
  // LinkedIn gets the text as it is, with an empty subject; only e-mail is turned into HTML.
  return { email_subject: '', email_body: text };
}

/** The merge fields of what a campaign sends. Fails for what would go out with its braces. */
async function readMessage({ channel, email_subject, email_body, email_template_id }) {
  // A campaign with its own text needs no look at the templates. For LinkedIn the body is enough,
  // an e-mail needs its subject too.
  const isWhole = email_body && (email_subject || channel === 'linkedin');
  const { templates = [] } =
    email_template_id && !isWhole ? await backend('GET', '/email-templates/') : {};
  const template = templates.find(({ id }) => id === email_template_id);
  // The campaign's own subject or body comes before the template's, each for itself.
  const subject = channel === 'email' ? email_subject || template?.subject : '';
  const text = `${subject ?? ''}\n${email_body || (template?.body ?? '')}`;
  const fields = [...text.matchAll(FIELD)].map(([, name]) => name);
  // Whatever braces remain once the proper fields and the tags are taken out can't be filled:
  // "{name}" or "{{first name}}". Braces inside a tag go with it and don't count.
  const [unclear] =
    text
      .replace(FIELD, '')
      .replace(/<[^>]*>/g, '')
      .match(/\{+[^{}]*\}+/) ?? [];
  if (unclear)
    throw new Error(
      `"${unclear}" would be sent as it stands. A merge field is one word in double braces, such as {{first_name}}.`,
    );
  // Each field once, in the order in which the message first uses them.
  return [...new Set(fields)];
}

/** What the agent writes. `{{ first_name }}` is plainly meant as a field. */
function tidy(text) {
  // refuseRaw would be wrong here: it fails for merge fields, which a message may have. The spaces
  // inside braces are then removed, because FIELD allows none.
  refuseMarked(text);
  return text.replace(/\{\{\s*(\w+)\s*\}\}/g, '{{$1}}');
}

/** Everybody who has a message to come. */
async function waitingIn(path) {
  const found = [];
  for (let offset = 0; ; ) {
    const page = query({ status: 'enrolled', limit: 100, offset });
    const { recipients = [], total } = await backend('GET', `${path}/recipients${page}`);
    found.push(...recipients);
    // Moves on by what really came, not by 100, so shorter pages skip nobody. An empty page ends
    // the loop even if total is missing or too high.
    offset += recipients.length;
    if (recipients.length === 0 || offset >= total) return found;
  }
}

/** Hours are meant in the user's own time; the backend makes campaigns in its own. */
async function setOwnTime({ id, timezone, ...made }) {
  const own = Intl.DateTimeFormat().resolvedOptions().timeZone;
  if (timezone === own) return own;
  // The hours go back unchanged together with the new zone, so 09:00 stays 09:00 but is now meant
  // in the user's own time.
  const { send_window_start, send_window_end, daily_limit, send_days } = made;
  const schedule = { send_window_start, send_window_end, daily_limit, send_days };
  try {
    await backend('PATCH', pathOf({ id }), { ...schedule, timezone: own });
    return own;
  } catch {
    // The campaign is there, and must not be made again.
    return timezone;
  }
}

/** `09:00-17:00` */
function readHours(text) {
  const [, send_window_start, send_window_end] =
    /^\s*(\d\d:\d\d)\s*(?:-|–|to)\s*(\d\d:\d\d)\s*$/.exec(text) ?? [];
  // Both times match or neither does, so testing the end is enough. Hours need two digits:
  // 9:00-17:00 fails.
  if (!send_window_end) throw new Error('--hours takes a window such as 09:00-17:00.');
  return { send_window_start, send_window_end };
}

/**
 * `first_name=Name; company=Company`. A value may have a semicolon in it: a pair begins only where one
 * of the fields does.
 */
function readPairs(text = '', hint, fields = ['\\w+']) {
  // A semicolon splits only before a known field with its equals sign, or at the end. With city
  // and role, "city=Berlin; Mitte; role=CTO" makes two pairs, the first with "Berlin; Mitte". The
  // names can go into the pattern unescaped, as FIELD lets only word characters through.
  const next = new RegExp(`;(?=[\\s{]*(?:${fields.join('|')})[\\s}]*=|\\s*$)`);
  const pairs = text.split(next).filter((pair) => pair.trim());
  return Object.fromEntries(
    pairs.map((pair) => {
      // The name may stand in braces, and the value runs from the first equals sign to the end,
      // line breaks and further equals signs included. If a field is given twice, the last one
      // stays.
      const [, field, value] = /^[\s{]*(\w+)[\s}]*=(.*)$/s.exec(pair) ?? [];
      if (!field) throw new Error(hint);
      return [field, value.trim()];
    }),
  );
}

/** What a merge field says for somebody is put into the message as it stands. */
function refuseValue(value = '') {
  refuseRaw(value);
  // readPairs leaves a pair with an unknown field inside the value before it: for a message with
  // only city, "city=Berlin; role=CTO" gives city the whole rest. This finds role and refuses it,
  // so that it isn't sent as text.
  const [, stray] = /;\s*(\w+)=/.exec(value) ?? [];
  if (stray)
    throw new Error(
      `Nobody was enrolled. The message has no {{${stray}}}: leave it out, or, if "${stray}=" belongs to the text, put it in words.`,
    );
}

/** Plain text as an e-mail's HTML. */
function paragraphs(text) {
  // Escaping has to come before the tags are added, or they would be escaped as well. Each
  // character is replaced in a single pass, so the ampersand of a new entity isn't escaped again.
  // Braces stay as they are, and merge fields with them.
  const escaped = text.replace(
    /[&<>]/g,
    (character) => ({ '&': '&amp;', '<': '&lt;', '>': '&gt;' })[character],
  );
  // A blank line starts a new paragraph, a single line break stays a break within it: "Hi", a
  // blank line, then two lines make two paragraphs, the second with one break.
  return escaped
    .split(/\n\s*\n/)
    .map((part) => `<p>${part.trim().replaceAll('\n', '<br>')}</p>`)
    .join('');
}
