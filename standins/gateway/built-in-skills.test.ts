import { execFile } from 'node:child_process';
import { once } from 'node:events';
import { readdirSync, readFileSync } from 'node:fs';
import { createServer, type RequestListener } from 'node:http';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';
import { text } from 'node:stream/consumers';
import { promisify } from 'node:util';
import { afterAll, beforeAll, expect, onTestFinished, test, vi } from 'vitest';
import { skillScripts } from '../../main/agent/gateway/gateway-defaults';
import { refuseMarked } from '../../resources/skills/_shared/plain-text.mjs';
import { type Services, startServices } from '../services';
import { readWords } from './command-line';
import { signInToken } from './gateway-fixture';

let services: Services;
/**
 * This replaces the inherited environment of a script instead of adding to it, so a script sees
 * nothing of the test process beyond what is listed in `beforeAll`.
 */
let env: NodeJS.ProcessEnv;
beforeAll(async () => {
  // Leads are filled without delay, so a status asked for right after a search can already be
  // complete. The mail pace of a minute leaves time to pause a started campaign before anybody has
  // been contacted.
  services = await startServices({ leadFillMs: 0, mailPaceMs: 60_000 });
  const token = await signInToken(services);
  const { TZ } = process.env;
  env = { TINDRAL_BACKEND_URL: services.apiUrl, TINDRAL_PROXY_SECRET: token, TZ };
});
afterAll(() => services.close());

async function run(script: string, ...args: string[]) {
  return runWith(env, script, ...args);
}

/**
 * A script that exits with a failure makes `execFile` reject, and the message of that error
 * includes what the script wrote to stderr. This is how the tests below can match a script's
 * complaint with `rejects.toThrow`.
 */
async function runWith(env: NodeJS.ProcessEnv, script: string, ...args: string[]) {
  const file = join(import.meta.dirname, '../../resources/skills', script);
  const { stdout } = await promisify(execFile)(process.execPath, [file, ...args], { env });
  // The lookahead splits at the line break but keeps the `<<` with the signal: `{"a":1}`, a line
  // break and `<<x>>` become the record and `<<x>>`. Without a signal the second part is
  // undefined, and a second signal would be dropped.
  const [record, signal] = stdout.split(/\n(?=<<)/);
  return { result: JSON.parse(record!), signal: signal?.trim() };
}

/** What a program finds in its environment when the backend answers like this. */
async function answering(answer: RequestListener) {
  const server = createServer(answer).listen(0, '127.0.0.1');
  onTestFinished(() => void server.close());
  // Port 0 lets the system choose, and `address()` knows the choice only once the server listens.
  await once(server, 'listening');
  const { port } = server.address() as AddressInfo;
  // Token and time zone stay as in `env`, and only the address changes. `beforeAll` has to have
  // run, and the call must come from within a test, as the server is closed when that test
  // finishes.
  return { ...env, TINDRAL_BACKEND_URL: `http://127.0.0.1:${port}` };
}

test('a search gives a dataset, whose rows can be read, extended and enriched', async () => {
  const leads = 'tindral-leads/leads-query.mjs';
  const made = await run(leads, 'generate', '--query', 'fintech companies', '--count', '4');
  const table = ['--table-id', made.result.table_id];
  expect((await run(leads, 'rows', ...table)).result).toMatchObject({ total: 4 });
  // Three more rows on top of the first 4 give the 7 that the status reports, and the 7 that an
  // enrichment without a limit queues further down.
  await run(leads, 'find-more', ...table, '--count', '3');
  const status = await run(leads, 'status', ...table);
  expect(status.result).toMatchObject({ found: 7, status: 'completed' });
  // The pattern allows no inner braces, so the signal has to carry a flat JSON object and end with
  // its status.
  expect(status.signal).toMatch(/^<<tindral:lead_progress:\{[^{}]*"status":"completed"\}>>$/);

  const column = ['--column-name', 'Office dog'];
  const filled = await run('tindral-enrich/enrich-query.mjs', 'enrich', ...table, ...column);
  expect(filled.result).toMatchObject({ column_name: 'Office dog', rows_queued: 7 });
  const done = await run('tindral-enrich/enrich-query.mjs', 'status', ...table, ...column);
  expect(done.result).toMatchObject({ enriched: 7, total: 7, status: 'completed' });
  const two = ['--column-name', 'Office cat', '--limit', '2'];
  const some = await run('tindral-enrich/enrich-query.mjs', 'enrich', ...table, ...two);
  expect(some.result).toMatchObject({ rows_queued: 2 });
  for (const { signal } of [filled, done])
    expect(signal).toMatch(/^<<tindral:enrich_progress:\{[^{}]*\}>>$/);
});

test('an account is added once, found again and keeps what happened', async () => {
  const accounts = 'tindral-accounts/accounts-query.mjs';
  const ada = ['--name', 'Ada Moreau', '--email', 'ada@example.com', '--phone', '+15550123'];
  const { id } = (await run(accounts, 'create', ...ada)).result;
  expect((await run(accounts, 'create', ...ada)).result).toMatchObject({
    id,
    existed_already: true,
  });
  // A name alone finds the account whatever its case, but only as a whole: the next step shows
  // that `Ada` is a different person from `Ada Moreau`.
  expect((await run(accounts, 'create', '--name', 'ada moreau')).result).toMatchObject({ id });
  const namesake = await run(accounts, 'create', '--name', 'Ada');
  expect(namesake.result).toMatchObject({ name: 'Ada', existed_already: false });
  // Bea has an address of her own and Ada's phone number. The command still succeeds, leaves the
  // number with Ada and reports it under `not_added`.
  const bea = ['--name', 'Bea Ruiz', '--email', 'bea@example.com', '--phone', '+15550123'];
  expect((await run(accounts, 'create', ...bea)).result).toMatchObject({
    not_added: [expect.stringContaining('belongs to Ada Moreau')],
  });
  expect((await run(accounts, 'search', '--query', 'moreau')).result).toMatchObject({
    accounts: [{ id, name: 'Ada Moreau', contact: 'ada@example.com' }],
  });
  await run(accounts, 'log', '--id', id, '--event', 'phone_call', '--notes', 'Call back in May');
  const { account, activities } = (await run(accounts, 'show', '--id', id)).result;
  expect(account.identifiers).toHaveLength(2);
  expect(activities[0]).toMatchObject({ activity_data: { notes: 'Call back in May' } });

  // In March, Auckland is 13 hours ahead of UTC, so midnight there on 6 March is 11:00 UTC on 5
  // March. A day that was written or read back in UTC would come out as the 5th.
  const east = { ...env, TZ: 'Pacific/Auckland' };
  const note = ['--id', id, '--notes', 'Met', '--when', '2026-03-06'];
  await runWith(east, accounts, 'log', ...note);
  const reply = ['--event', 'email_sent', '--notes', 'Replied', '--when', '2026-03-06'];
  await runWith(east, accounts, 'log', '--id', id, ...reply);
  const shown = (await runWith(east, accounts, 'show', '--id', id)).result;
  // Activities come newest first, so the backdated pair stands at the end, behind the phone call
  // logged without a date. Within the same day the reply, logged second, precedes the note. The
  // note was logged without `--event`, which makes it a `note`.
  expect(shown.activities.slice(-2)).toMatchObject([
    { date: '2026-03-06', activity_type: 'email_sent' },
    { date: '2026-03-06', activity_type: 'note' },
  ]);
});

test('a campaign is drafted and filled, and starts only for as many people as was agreed', async () => {
  // The first text is the message itself, and whatever follows is passed on as further options,
  // such as the limits below.
  const draft = (...text: string[]) =>
    run(CAMPAIGNS, 'draft', '--name', 'Try', '--subject', 'Hi', '--message', ...text);
  await expect(draft('Hi {{first name}}')).rejects.toThrow('"{{first name}}" would be sent as it');
  const limits = ['--per-day', '20', '--hours', '10:00-16:00'];
  // Three things happen to this text on its way to the stored body: the spaces inside `{{
  // first_name }}` go, the blank line separates two paragraphs, and `<` is escaped so that it
  // stays a character in the HTML.
  const { id } = (await draft('Hi {{ first_name }},\n\n1 < 2 {{sender_name}}', ...limits)).result;
  const leads = 'tindral-leads/leads-query.mjs';
  const { datasets } = (await run(leads, 'tables', '--query', 'RevOps leaders')).result;
  const enroll = (column: string, ...map: string[]) => {
    const dataset = ['--table-id', datasets[0].id, '--address-column', column];
    return run(CAMPAIGNS, 'enroll', '--id', id, ...dataset, ...map);
  };
  // These are three different refusals: a column that exists but holds no addresses, a column that
  // doesn't exist, and a good column while the message has a field that nothing fills.
  await expect(enroll('Company')).rejects.toThrow('"Company" holds no e-mail addresses');
  await expect(enroll('Mail')).rejects.toThrow('no column "Mail". The columns are: Name,');
  await expect(enroll('Email')).rejects.toThrow('The message has {{first_name}}');
  const enrolled = await enroll('Email', '--map', 'first_name=Name');
  expect(enrolled.result).toMatchObject({ enrolled_count: 24, rows_without_address: 2 });
  const shown = (await run(CAMPAIGNS, 'show', '--id', id)).result;
  expect(shown.campaign).toMatchObject({
    email_body: '<p>Hi {{first_name}},</p><p>1 &lt; 2 {{sender_name}}</p>',
    daily_limit: 20,
    send_window_end: '16:00',
    timezone: Intl.DateTimeFormat().resolvedOptions().timeZone,
  });

  const start = (people: string) => run(CAMPAIGNS, 'start', '--id', id, '--people', people);
  // Of the 24 enrolled, one can't be reached, so 23 is the number that has to be agreed to. The
  // refused start must leave the campaign a draft, which the list confirms before the second
  // attempt.
  await expect(start('24')).rejects.toThrow(
    "23 people would get a message, and 1 can't be reached",
  );
  expect((await run(CAMPAIGNS, 'list')).result.campaigns[0]).toMatchObject({ status: 'draft' });
  expect(await start('23')).toMatchObject({ result: { people: 23 }, signal: undefined });
  await expect(enroll('Email', '--map', 'first_name=Name')).rejects.toThrow('Pause it');
  // `toEqual` allows no further fields here. The 24 not contacted include the person who can't be
  // reached, so this count differs from the 23 that the start was agreed for.
  expect((await run(CAMPAIGNS, 'pause', '--id', id)).result).toEqual({
    paused: true,
    contacted: 0,
    not_contacted: 24,
  });
});

test('single people are taken into a campaign, with all that its message says of them', async () => {
  const message = ['--subject', 'Hi', '--message', 'Hi {{first_name}} of {{company}} in {{city}}'];
  const { id } = (await run(CAMPAIGNS, 'draft', '--name', 'Three', ...message)).result;
  const enroll = (address: string, ...more: string[]) =>
    run(CAMPAIGNS, 'enroll-person', '--id', id, '--address', address, ...more);
  // The value contains both separators of `--fields`, a semicolon and an equals sign, and must
  // still arrive whole in the metadata. What follows its semicolon is several words, unlike
  // `plan=Pro` in the table below, which is read as a field of its own.
  const city = 'Berlin; the growth there = a lot';
  const ada = ['--name', 'Ada Moreau', '--company', 'Oakline'];
  ada.push('--fields', `city=${city}; company=Oakline;`);
  await expect(enroll('Ada')).rejects.toThrow('needs e-mail addresses');
  // The slice keeps name and company but drops `--fields` with its value, so `{{city}}` has
  // nothing to fill it.
  await expect(enroll('ada@example.com', ...ada.slice(0, 4))).rejects.toThrow("--fields 'city=…'");
  await expect(enroll('ada@example.com; bob@example.com', ...ada)).rejects.toThrow('one for each');
  // A row gives the value for the city, the expected complaint and, if it matters, the company. In
  // the fifth row the city is fine and the placeholder sits in the company, so `--company` has to
  // be checked like the fields.
  for (const [value, why, company = 'Oakline'] of [
    ['Hi {{ first_name }}', 'without merge fields'],
    ['Hi {first_name}', 'without merge fields'],
    ['Hi {First Name}', 'without merge fields'],
    ['[Your Company]', 'Write what belongs there'],
    ['Berlin', 'Write what belongs there', '[Company]'],
    ['Berlin; plan=Pro', 'no {{plan}}'],
    ['', "--fields 'city=…'"],
  ]) {
    const about = ['--name', 'Ada Moreau', '--company', company, '--fields', `city=${value}`];
    await expect(enroll('ada@example.com', ...about)).rejects.toThrow(why);
  }
  await enroll('ada@example.com', ...ada);
  await expect(enroll('ada@example.com', ...ada)).rejects.toThrow('in this campaign already');
  // An array in `toMatchObject` must match in length too, so this also proves that none of the
  // refused attempts above, nor the repeated one, left a recipient behind.
  expect((await run(CAMPAIGNS, 'show', '--id', id)).result.recipients).toMatchObject([
    { name: 'Ada Moreau', company: 'Oakline', metadata: { city } },
  ]);
  await run(CAMPAIGNS, 'start', '--id', id, '--people', '1');
  await expect(enroll('bob@example.com', ...ada)).rejects.toThrow('Pause it');
});

// A row without metadata stands for a refusal. Two plain words are split into first and last name,
// and particles such as `van der` go with the last name. Titles, a comma, three plain words, a
// single word, couples, a doubled name and a team are refused, because the message greets by first
// name. Fields given by hand win over the split: `first_name=Addie` replaces `Ada`, while `Moreau`
// still comes from the name.
test.each<[name: string, fields: string, metadata?: object]>([
  ['Ada Moreau', '', { first_name: 'Ada', last_name: 'Moreau' }],
  ['Jan van der Berg', '', { first_name: 'Jan', last_name: 'van der Berg' }],
  ['Ada Moreau', 'first_name=Addie', { first_name: 'Addie', last_name: 'Moreau' }],
  ['Dr. Weber', 'first_name=Anna; last_name=Weber', { first_name: 'Anna', last_name: 'Weber' }],
  ['Ms Weber', ''],
  ['Mme Dupont', ''],
  ['van der Berg', ''],
  ['Weber, Anna', ''],
  ['Anna Maria Weber', ''],
  ['Maya', ''],
  ['Ada und Bob', ''],
  ['Byron Byron', ''],
  ['Sales Team', ''],
])('enrolled as "%s" with "%s", somebody is greeted with %j', async (name, fields, metadata) => {
  const sent: unknown[] = [];
  // Whatever is asked, the answer is the same campaign, so the script finds its message there.
  // Only what a POST carries is recorded, as that is the enrolment itself.
  const backend = await answering(async (request, response) => {
    if (request.method === 'POST') sent.push(JSON.parse(await text(request)).metadata);
    const email_body = 'Hi {{first_name}} {{last_name}}';
    response.end(JSON.stringify({ channel: 'email', email_subject: 'Hi', email_body }));
  });
  const person = ['--address', 'ada@example.com', '--name', name, '--fields', fields];
  const enrolled = runWith(backend, CAMPAIGNS, 'enroll-person', '--id', 'c', ...person);
  if (metadata) await enrolled;
  else await expect(enrolled).rejects.toThrow("{{first_name}} with --fields 'first_name=…'");
  // For a refused name the list has to be empty: the refusal must come before anything is posted,
  // not after.
  expect(sent).toEqual(metadata ? [metadata] : []);
});

test('whose greeting looks odd is told when a dataset is taken in', async () => {
  const odd = ['Dr. Weber', 'van der Berg', 'Weber, Anna', 'Family Braun', 'Müller GmbH'];
  const names = ['Ada Moreau', 'Maya', 'Mary Ann', 'Unknown', ...odd];
  // All the rows share one address, and the backend gives the same object to any request, with
  // campaign, columns and rows in it. Only the names can therefore make a difference to the
  // outcome.
  const rows = names.map((Name) => ({ data: { Name, Email: 'ada@example.com' } }));
  const columns = [{ name: 'Name' }, { name: 'Email' }];
  const message = { email_subject: 'Hi', email_body: 'Hi {{first_name}}' };
  const campaign = { channel: 'email', status: 'draft', ...message };
  const backend = await answering(
    (_, response) => void response.end(JSON.stringify({ ...campaign, columns, rows })),
  );
  const dataset = ['--table-id', NO_TABLE, '--address-column', 'Email'];
  const enroll = async (map: string) =>
    (await runWith(backend, CAMPAIGNS, 'enroll', '--id', 'c', ...dataset, '--map', map)).result;
  expect(await enroll('first_name=Name')).toMatchObject({ odd_names: odd, odd_names_total: 5 });
  // `Maya` is fine as a first name but gives no last name, so asking for both adds her to the odd
  // ones. At most five names come back here, in row order: with her at the front, `Müller GmbH` no
  // longer appears.
  const both = await enroll('first_name=Name; last_name=Name');
  expect(both.odd_names).toEqual(['Maya', ...odd.slice(0, 4)]);
});

test.each([
  ['Hi', 'draft', '100', '150 people would get a message', []],
  ['Hi {{first name}}', 'draft', '150', 'would be sent as it stands', []],
  ['Hi', 'draft', '150', '"people":150', ['/campaigns/c/execute']],
  ['Hi', 'paused', '150', '"people":150', ['/campaigns/c/resume']],
])('150 wait for "%s" in a %s: started for %s, it says %s', async (...given) => {
  const [email_body, status, people, said, changes] = given;
  const changed: string[] = [];
  const campaign = { channel: 'email', status, email_subject: 'Hi', email_body };
  const email = 'ada@example.com';
  // There are 151 recipients, but the one already contacted must not count, so the number to agree
  // to is 150.
  const all = [...Array(150).fill({ status: 'enrolled', email }), { status: 'contacted', email }];
  const backend = await answering(({ method, url = '' }, response) => {
    if (method !== 'GET') changed.push(url);
    const page = new URL(url, 'http://x').searchParams;
    const from = Number(page.get('offset'));
    // A request without a status gets null from `page.get` and so matches all 151, while one for
    // `enrolled` matches 150. The total is taken before the page is cut out, so it doesn't depend
    // on the limit.
    const waiting = all.filter((one) => [one.status, null].includes(page.get('status')));
    const recipients = waiting.slice(from, from + Number(page.get('limit')));
    response.end(JSON.stringify({ ...campaign, recipients, total: waiting.length }));
  });
  // Success and failure are both turned into a string, so that one table can hold expectations for
  // either.
  const outcome = await runWith(backend, CAMPAIGNS, 'start', '--id', 'c', '--people', people).then(
    ({ result }) => JSON.stringify(result),
    ({ message }) => message,
  );
  expect(outcome).toContain(said);
  // A refused start must not have sent a single changing request. A draft is executed and a paused
  // campaign resumed, in both cases with exactly one.
  expect(changed).toEqual(changes);
});

test.each([
  ['We do **great** work', 'Markdown'],
  ['- **{{company}}:** grows', 'Markdown'],
  ['## Why now', 'Markdown'],
  ['[Sign up](https://a.example/b?c=d)', 'link as its address'],
  ['[Book]({{link}})', 'link as its address'],
  ['[Your Name]', 'Write what belongs there'],
  ['Hi [First Name],', 'Write what belongs there'],
  ['Shall we say [day] at 9?', 'Write what belongs there'],
  ['[Unternehmensname]', 'Write what belongs there'],
  ['An idea for [Company]', 'Write what belongs there'],
  ['Book here: [Calendly link]', 'Write what belongs there'],
  ['[Votre entreprise]', 'Write what belongs there'],
  ['Re: [Subject]', 'Write what belongs there'],
  ['Dear [COMPANY] Team,', 'Write what belongs there'],
  ['[Company] is growing', 'Write what belongs there'],
  ['Ich bin in [Ort].', 'Write what belongs there'],
  ['Best, <Your Name>', 'Write what belongs there'],
  ['Hi << Name >>,', 'Write what belongs there'],
  ['It costs $[amount].', 'Write what belongs there'],
  ['You save [X]%', 'Write what belongs there'],
  ['Hi %FIRST_NAME%,', 'Write what belongs there'],
  ['A ***great*** day', 'Markdown'],
  ['A __great__ day', 'Markdown'],
  ['A <b>great</b> day', 'HTML'],
  ['| Plan | Price |\n|---|---|', 'Markdown'],
  ['```\ncode\n```', 'Markdown'],
])('%j is never sent as it stands', (text, why) => {
  // The text is tried alone and then between other lines, since a mark such as `##` or a table row
  // depends on where its line begins.
  for (const whole of [text, `Hello\n\n${text}\nBye`])
    expect(() => refuseMarked(whole)).toThrow(why);
});

test('subject and message are both looked through before a campaign is drafted', async () => {
  // The placeholder is in only one of the two places at a time, so a check that looked at just the
  // subject or just the message would let one of the rows through.
  for (const [subject, message] of [
    ['For [City]', 'Hello'],
    ['Hello', 'For [City]'],
  ])
    await expect(
      run(CAMPAIGNS, 'draft', '--name', 'Try', '--subject', subject!, '--message', message!),
    ).rejects.toThrow('"[City]" would be sent');
});

// This is the counterpart of the refusals above: these lines resemble Markdown, placeholders or
// HTML, and yet must pass. Whoever widens a rule in `refuseMarked` will see here whether it now
// catches ordinary writing, such as `2 * 3 * 4`, `[sic]` or a masked card number.
test('what people write by hand in plain text is taken as it is', async () => {
  const lines = [
    ...[
      'Re: [Project X] offer',
      '[Save the Date] Sommerfest',
      '[Ihre Einladung] Messe',
      '#1, # of',
    ],
    ...['2 * 3 * 4, 2**3**4 and 2 ** 3 ** 4', '99 €** und 50 €**, sonst 120 €**', '**zzgl. MwSt.'],
    ...['**ab 10 Stück', '*** SALE ***', '## Sale ##', '**** **** **** 1234', 'Das ist *wichtig*'],
    ...['snake_case, a__b__c', 'Name: ______', '- Preis', '* Termin', '1. eins', '[x] done', '---'],
    ...['see [1] (S. 3), [1](S. 3)', '[1] https://a.example/x_(y)', '[Link] https://a.example'],
    ...['[Call](9:30-10:00)', '[Date]: Friday, 12 March', '[Datum] 12.3. [Uhrzeit] 10 Uhr'],
    ...['[Firma] Müller GmbH', 'AW: [EXTERN] [Update] neue Preise', 'ada [at] example.com'],
    ...['Das [sic] steht da', 'New guide [PDF]', 'Ada <ada@example.com>', 'a < b > c, <3'],
    ...[
      '"[your company] is great"',
      '[Enter]',
      'https://a.example/?filter[City]=Berlin&filter[name]=Ada',
      'Kolleg*innen',
      '+49 (0)30 / 123-45',
      'https://a.example/%CE%B1',
      '--',
      'Maya',
    ],
  ];
  // All lines go into one message, so a single line taken wrongly fails the whole draft. Joining
  // them both ways also covers marks that could pair up with those of a neighbouring line or
  // paragraph.
  for (const message of [lines.join('\n'), lines.join('\n\n')]) {
    const text = ['--subject', lines[0]!, '--message', message];
    expect((await run(CAMPAIGNS, 'draft', '--name', 'Try', ...text)).result.status).toBe('draft');
  }
});

test('a draft whose time zone could not be set is there all the same, and is not made twice', async () => {
  // Only the PATCH fails, after the draft exists. The command has to succeed regardless and report
  // the zone that the campaign really has, since an error would invite a second attempt and with
  // it a second draft.
  const backend = await answering(({ method }, response) => {
    response.writeHead(method === 'PATCH' ? 503 : 200);
    response.end('{"id":"c","timezone":"Nowhere"}');
  });
  const draft = ['draft', '--name', 'Try', '--subject', 'Hi', '--message', 'Hello'];
  const { result } = await runWith(backend, CAMPAIGNS, ...draft);
  expect(result).toMatchObject({ id: 'c', hours_in: 'Nowhere' });
});

test('one person of each company is taken into a campaign, or as many as was asked for', async () => {
  const most: number[] = [];
  const backend = await answering(async (request, response) => {
    if (request.method === 'POST') most.push(JSON.parse(await text(request)).max_per_company);
    const columns = [{ name: 'Email' }];
    const rows = [{ data: { Email: 'ada@example.com' } }];
    // The campaign has no text of its own, only the id of a template, so the script has to look
    // the message up among `templates` before it can know which fields need filling.
    const campaign = { channel: 'email', status: 'draft', email_template_id: 't' };
    const templates = [{ id: 't', subject: 'Hi', body: 'Hi {{first_name}}' }];
    response.end(JSON.stringify({ ...campaign, templates, columns, rows }));
  });
  const enroll = ['enroll', '--id', 'c', '--table-id', NO_TABLE, '--address-column', 'Email'];
  // The saved message has a field as well.
  await expect(runWith(backend, CAMPAIGNS, ...enroll)).rejects.toThrow('{{first_name}}');
  enroll.push('--map', 'first_name=Email');
  // The attempt without `--map` was refused before any POST, so `most` holds only these two: 1
  // when nothing is said, then the 3 that was asked for.
  for (const more of [[], ['--per-company', '3']])
    await runWith(backend, CAMPAIGNS, ...enroll, ...more);
  expect(most).toEqual([1, 3]);
});

test('the calendar tells of a day, and takes events in local time', async () => {
  const calendar = 'tindral-meetings/calendar-query.mjs';
  const tomorrow = new Date();
  tomorrow.setDate(tomorrow.getDate() + 1);
  // The `en-CA` locale writes a local date as year, month and day with hyphens, the form that the
  // options take. `toISOString` would give the day in UTC, which can be a different one.
  const date = tomorrow.toLocaleDateString('en-CA');
  const lunch = ['--title', 'Lunch with Ada', '--start', `${date}T12:30`, '--minutes', '45'];
  await run(calendar, 'add', ...lunch);
  const { result } = await run(calendar, 'events', '--date', date);
  expect(result.events).toContainEqual({ date, time: '12:30–13:15', title: 'Lunch with Ada' });
  await expect(run(calendar, 'add', '--title', 'x', '--start', 'noon')).rejects.toThrow(
    '--start must look like',
  );
});

test('a day is taken by whatever goes on in it, whenever that began', async () => {
  // The zone is set for this process as well, because `day` works out its dates here. `env` was
  // filled earlier with the former zone, so the script gets the new one separately through `west`.
  vi.stubEnv('TZ', 'America/New_York');
  onTestFinished(() => void vi.unstubAllEnvs());
  const day = (days: number, time = '') => {
    const date = new Date();
    date.setDate(date.getDate() + days);
    return date.toLocaleDateString('en-CA') + time;
  };
  // A start of 10 characters is a bare date, which makes the event an all-day one.
  const row = (title: string, start_time: string, end_time?: string) => {
    const all_day = start_time.length === 10;
    return { id: title, title, start_time, end_time, all_day };
  };
  // The day asked for is `day(1)`. The end of an all-day event isn't part of it: `Fair`, ending on
  // day 2, still covers day 1, while `Over`, ending on day 1, doesn't. `Move` reaches into the day
  // by one hour, `Trip` spans it, and `Reminder` has no end but begins in it. A declined event is
  // listed with a mark, a cancelled one is left out, and `Next` begins too late.
  const rows = [
    row('Fair', day(-3), day(2)),
    row('Over', day(-3), day(1)),
    row('Move', day(0, 'T22:00'), day(1, 'T01:00')),
    row('Trip', day(0, 'T23:00'), day(3, 'T00:00')),
    row('Reminder', day(1, 'T00:00')),
    { ...row('Party', day(1, 'T20:00')), response_status: 'declined' },
    { ...row('Off', day(1, 'T09:00')), status: 'cancelled' },
    row('Next', day(2), day(3)),
  ];
  // These 500 events lie between `Move` and `Trip` in the answer and begin nine days back. A
  // request that reaches that far with a limit of 503 or less gets nothing behind them, so the
  // script can't simply look far back once and take what comes.
  const busy = Array.from({ length: 500 }, (_, number) => row(`Old ${number}`, day(-9), day(-8)));
  let isConnected = true;
  // This backend goes by when an event begins.
  const backend = await answering(({ url = '' }, response) => {
    const { searchParams } = new URL(url, 'http://x');
    // Dates in this form sort as text in order of time, and a bare date sorts before the same date
    // with an hour. That is why plain string comparison does for the filter, with `to` as the
    // first day no longer included.
    const from = day(-Number(searchParams.get('days_behind')));
    const to = day(Number(searchParams.get('days_ahead')) + 1);
    const events = [...rows.slice(0, 3), ...busy, ...rows.slice(3)]
      .filter(({ start_time }) => isConnected && start_time >= from && start_time < to)
      .slice(0, Number(searchParams.get('limit')));
    response.end(JSON.stringify({ events, is_connected: isConnected }));
  });
  const west = { ...backend, TZ: process.env.TZ };
  const { result } = await runWith(west, CALENDAR, 'events', '--date', day(1));
  expect(result.events).toEqual([
    { date: day(-3), time: 'all day', until: day(1), title: 'Fair' },
    { date: day(0), time: '22:00', until: day(1, ' 01:00'), title: 'Move' },
    { date: day(0), time: '23:00', until: day(3, ' 00:00'), title: 'Trip' },
    { date: day(1), time: '00:00', title: 'Reminder' },
    { date: day(1), time: '20:00', title: 'Party', declined: true },
  ]);
  // The same server now reports no connection and no events. The script must tell that apart from
  // a day with nothing on it, so it has to fail instead of giving an empty list.
  isConnected = false;
  await expect(runWith(west, CALENDAR, 'events')).rejects.toThrow('No calendar is connected');
});

test('a search finds who said it', async () => {
  const meetings = 'tindral-meetings/meetings-query.mjs';
  // Neither of the quoted lines contains `Oakline`, but both contain `price`, so a line needn't
  // hold all the words of the query. The punctuation in the query doesn't get in the way either.
  const { result } = await run(meetings, 'search', '--query', 'Oakline, price?');
  expect(result.meetings).toMatchObject([
    {
      said: [
        '[00:57] Speaker: That would help. What is the price for thirty people?',
        '[01:03] You: Nine hundred euros a month, and the first two months are half price.',
      ],
    },
  ]);
  const shown = (await run(meetings, 'show', '--id', result.meetings[0].id)).result;
  expect(shown.transcript).toHaveLength(10);
  // Finding nothing is an ordinary result with an empty list, not an error.
  expect((await run(meetings, 'search', '--query', 'unicorn')).result.meetings).toEqual([]);
});

test('the briefing tells who was in touch and who waits, whomever a search has found', async () => {
  // The search brings in 150 people who are newer than the known contacts. They head the list of
  // accounts, marked as only found by a search, but must not crowd the briefing.
  const leads = ['--query', 'VPs of sales', '--type', 'people', '--count', '150'];
  await run('tindral-leads/leads-query.mjs', 'generate', ...leads);
  const newest = (await run(ACCOUNTS, 'list', '--type', 'person')).result.accounts[0];
  expect(newest).toMatchObject({ company: expect.any(String), only_found_by_search: true });
  const [known] = (await run(ACCOUNTS, 'search', '--query', 'Verhoeven')).result.accounts;
  expect(known).toMatchObject({ company: 'Northfold Analytics' });
  expect(known).not.toHaveProperty('only_found_by_search');
  const briefing = async (...days: string[]) =>
    (await run('tindral-accounts/accounts-query.mjs', 'briefing', ...days)).result;
  const names = (people: { name: string }[]) => people.map(({ name }) => name);
  const { news, waiting, waiting_total } = await briefing();
  expect(names([news[0], news.at(-1)])).toEqual(['Tomas Verhoeven', 'Ines Calder']);
  expect(names(waiting)).toEqual(['Marcus Oyelaran']);
  expect(waiting_total).toBe(1);
  // The shorter span makes more people count as waiting: four with 5 days, against one without the
  // option.
  expect(names((await briefing('--days', '5')).waiting)).toEqual([
    'Marcus Oyelaran',
    'Sofia Brandt',
    'Callum Reid',
    'Priya Raman',
  ]);
});

test('whoever got back to the user stands first in the briefing, however many were written to since', async () => {
  const hour = (ago: number) => new Date(Date.now() - ago * 3_600_000).toISOString();
  // Times are given in hours before now, so a larger number is an older event. The timelines below
  // list their events newest first.
  const event = (ago: number, activity_type: string, source_type = 'campaign', notes?: string) => ({
    ...{ activity_type, source_type, occurred_at: hour(ago) },
    activity_data: { subject: 'Offer', notes },
  });
  // This comes to 2,424 characters, with the sentence that matters at the very end. In a message
  // from the other side it has to survive whole, whereas the user's own note of a call may be cut
  // and then ends in `…`.
  const long = `${'Thanks. '.repeat(300)}Send nothing before May.`;
  // These 120 were written to an hour ago, later than anybody with an answer, and fill more than
  // one page of 100. None of them may appear in the news, and those who answered must be found
  // behind them.
  const mailed = Array.from({ length: 120 }, (_, number) => [
    `Recipient ${number}`,
    [event(1, 'email_opened'), event(1, 'email_sent')],
  ]);
  const timelines = new Map<string, ReturnType<typeof event>[] | undefined>([
    ...(mailed as [string, ReturnType<typeof event>[]][]),
    ['Called', [event(2, 'phone_call', 'manual', long)]],
    [
      'Answered',
      [
        event(3, 'email_sent'),
        event(4, 'email_received', 'campaign', 'Yes, call me'),
        event(5, 'email_sent', 'gmail'),
      ],
    ],
    ['Noted as other', [event(4, 'other', 'manual'), event(5, 'email_received', 'gmail')]],
    ['Replied to', [event(5, 'email_sent', 'gmail'), event(6, 'email_replied')]],
    ['Booked', [event(6, 'meeting_scheduled', 'calendar')]],
    ['Accepted', [event(7, 'linkedin_connection_accepted', 'linkedin')]],
    ...Array.from({ length: 20 }, (_, number): [string, undefined] => [
      `Not readable ${number}`,
      undefined,
    ]),
    [
      'Answered long ago',
      [
        ...Array(25).fill(event(900, 'email_opened')),
        event(998, 'email_received', 'gmail', 'PS'),
        event(999, 'email_received', 'gmail', long),
      ],
    ],
    ['Replied to long ago', [event(998, 'phone_call', 'manual'), event(999, 'email_received')]],
    ['Booked long ago', [event(996, 'meeting_scheduled', 'calendar')]],
    ['Never written to', [event(996, 'lead_scored', 'tindral')]],
    ['Noted', [event(9, 'note', 'manual'), event(997, 'email_sent', 'gmail')]],
  ]);
  const imported = { source_type: 'csv_import', first_seen_at: hour(2000) };
  // An account takes its last activity from the first event of its timeline. Those without a
  // timeline get the default, an event an hour ago, so they look recent although their activities
  // can't be read.
  const people = [...timelines].map(([name, [latest] = [event(1, '')]]) => {
    const last_activity_at = latest!.occurred_at;
    return { id: name, display_name: name, last_activity_at, ...imported };
  });
  const backend = await answering(({ url = '' }, response) => {
    const { pathname, searchParams } = new URL(url, 'http://x');
    // The path begins with a slash, so the first piece is empty and the id is the fourth:
    // `/a/b/Called` gives `Called`. A shorter path, as for the list of accounts, leaves the id
    // empty.
    const [, , , id = ''] = decodeURIComponent(pathname).split('/');
    const from = (Number(searchParams.get('page')) - 1) * 100;
    const entities = people.slice(from, from + 100);
    if (id.startsWith('Not readable')) response.writeHead(500);
    const start = Number(searchParams.get('cursor'));
    const end = start + Number(searchParams.get('limit'));
    const activities = timelines.get(id)?.slice(start, end);
    // The cursor is simply the index of the next event. `Answered long ago` has 27 events, so with
    // a limit of 25 the first answer ends in the cursor `25`, and only the second brings the two
    // received mails.
    const next_cursor = end < (timelines.get(id)?.length ?? 0) ? String(end) : null;
    response.end(JSON.stringify({ entities, activities, next_cursor, datasets: [] }));
  });
  const briefing = async () =>
    (await runWith(backend, ACCOUNTS, 'briefing', '--limit', '2')).result;
  const { news, not_readable_total, waiting, waiting_total } = await briefing();
  expect(not_readable_total).toBe(20);
  // The order goes by what happened, not just by time: replies and bookings first, even one from
  // 998 hours ago, then those who couldn't be read, then the user's own calls and notes.
  // `written_back` depends on a later message from the user, so `Answered` has it false despite
  // the older mail of 5 hours ago. Of the 20 unreadable accounts 8 are listed, and the total tells
  // of the rest.
  expect(news).toMatchObject([
    { name: 'Answered', what: 'email_received: Offer – Yes, call me', written_back: false },
    { name: 'Noted as other', written_back: false },
    { name: 'Replied to', from_them: true, written_back: true },
    { name: 'Booked', from_them: true },
    { name: 'Accepted', from_them: true },
    { name: 'Answered long ago', what: 'email_received: Offer – PS' },
    { name: 'Answered long ago', what: `email_received: Offer – ${long}`, written_back: false },
    ...Array(8).fill({ what: 'not_readable' }),
    { name: 'Called', what: expect.stringMatching(/…$/) },
    { name: 'Noted' },
  ]);
  // Three people wait, but `--limit 2` lists only two, which is why the total is checked
  // separately. `Noted` is here as well as in the news: a note is no contact, so the mail of 997
  // hours ago still counts as the last one.
  expect(waiting).toMatchObject([
    { name: 'Replied to long ago', what: 'phone_call: Offer' },
    { name: 'Noted', what: 'email_sent: Offer' },
  ]);
  expect(waiting_total).toBe(3);
  // Whoever was in touch lately is found behind any number of others.
  people.push(...Array(1000).fill({ ...people[0], last_activity_at: hour(0) }));
  // Only the first four are compared, as the beginning of the list is what must not shift under
  // the newer accounts.
  expect((await briefing()).news.slice(0, 4)).toEqual(news.slice(0, 4));
});

test.each([
  ['tindral', 2, true],
  ['tindral', 60, undefined],
  ['linkedin_import', 2, undefined],
])(
  'whom %s brought in, with the latest activity %i s later, was only found: %s',
  async (...given) => {
    const [source_type, seconds, only_found_by_search] = given;
    // The account is first seen at time zero and last active the given seconds later. An activity
    // 2 seconds on still counts as part of the search that found it, one 60 seconds on doesn't,
    // and an import from elsewhere never gets the mark.
    const [first_seen_at, last_activity_at] = [0, seconds * 1000].map((ms) => new Date(ms));
    const entities = [{ source_type, first_seen_at, last_activity_at }];
    const backend = await answering(
      (_, response) => void response.end(JSON.stringify({ entities })),
    );
    const { accounts } = (await runWith(backend, ACCOUNTS, 'list')).result;
    expect(accounts[0].only_found_by_search).toBe(only_found_by_search);
  },
);

test('LinkedIn messages go out with a receipt, and tell how far a round of them is', async () => {
  const linkedIn = 'tindral-linkedin-outreach/linkedin-query.mjs';
  const to = ['--url', 'https://www.linkedin.com/in/ada-example', '--message', 'Hello'];
  const sent = await run(linkedIn, 'send-message', ...to, '--number', '2', '--of', '4');
  expect(sent.result).toMatchObject({ message_id: expect.any(String) });
  expect(sent.signal).toMatch(/^<<tindral:linkedin_progress:\{"sent":2,"total":4,[^{}]*\}>>$/);
  // The number sent is the position less the failures: 4 less 1 gives 3. With a failure in the
  // round its status is `error`, even though this last message went out.
  const one = ['--number', '4', '--of', '4', '--failed', '1'];
  const last = await run(linkedIn, 'send-message', ...to, ...one);
  expect(last.signal).toContain('{"sent":3,"total":4,"status":"error"');
  // Now the fourth message is refused as well, so 4 less the earlier failure and this one leaves
  // 2. The signal has to be printed on failure too, or the round would never be seen to end.
  const refusing = await answering((_, response) => void response.writeHead(422).end('{}'));
  await expect(runWith(refusing, linkedIn, 'send-message', ...to, ...one)).rejects.toThrow(
    /refused this[\s\S]*<<tindral:linkedin_progress:\{"sent":2,"total":4,"status":"error"/,
  );
  const invited = await run(linkedIn, 'send-connection', ...to);
  expect(invited).toMatchObject({ result: { invitation_id: expect.any(String) } });
  // One character more than the 300 that an invitation may have.
  const long = ['--message', 'x'.repeat(301)];
  await expect(run(linkedIn, 'send-connection', ...to.slice(0, 2), ...long)).rejects.toThrow('300');
  // The address contains `linkedin.com/in/`, but only in its path. The check has to go by the
  // host.
  const wrong = run(
    linkedIn,
    'send-message',
    '--url',
    'https://evil.example/linkedin.com/in/x',
    ...to.slice(2),
  );
  await expect(wrong).rejects.toThrow('address of a LinkedIn profile');
  for (const [message, why] of [
    ['Hi {{first_name}}', 'without merge fields'],
    ['A **short** question', 'Markdown'],
  ])
    await expect(
      run(linkedIn, 'send-message', ...to.slice(0, 2), '--message', message!),
    ).rejects.toThrow(why);
  // Told only once it is sent, it would be sent again. Nobody is signed in here.
  for (const command of ['send-message', 'send-connection'])
    await expect(
      runWith({}, linkedIn, command, ...to, '--number', '5', '--of', '4'),
    ).rejects.toThrow('--number must be a whole number from 1 to 4');
});

test('every command that a skill names is one that its program takes', async () => {
  const skills = join(import.meta.dirname, '../../resources/skills');
  // Folders whose names begin with an underscore, such as `_shared`, are no skills and have no
  // `SKILL.md` to read.
  const texts = readdirSync(skills)
    .filter((folder) => !folder.startsWith('_'))
    .map((folder) => readFileSync(join(skills, folder, 'SKILL.md'), 'utf8'));
  const commands = texts.flatMap((text) => text.match(/(?<=`)node "\$TINDRAL_[^`]+/g) ?? []);
  // Without this, a change in how the skills write their commands could leave the list empty, and
  // the loop would pass without having checked anything.
  expect(commands.length).toBeGreaterThan(20);
  for (const command of commands) {
    // The first word is `node` itself and is dropped. An unknown command or option would be
    // reported before the missing sign-in, so reaching that error shows that the arguments were
    // accepted. Commands that name a dataset may stop a step earlier, at an id that is only an
    // example.
    const [, script = '', ...args] = readWords(command, skillScripts);
    // Nobody is signed in, so that is as far as it comes.
    await expect(runWith({}, script, ...args), command).rejects.toThrow(
      /not signed in|must be the id of a dataset/,
    );
  }
}, 60_000);

/**
 * The tests above use these names only inside their bodies, which run after the whole module has
 * been loaded. A `test.each` table is evaluated at once, so a table that names them, like the next
 * one, has to stand below.
 */
const LEADS = 'tindral-leads/leads-query.mjs';
const CAMPAIGNS = 'tindral-campaigns/campaigns-query.mjs';
const ACCOUNTS = 'tindral-accounts/accounts-query.mjs';
const CALENDAR = 'tindral-meetings/calendar-query.mjs';
const NO_TABLE = '00000000-0000-4000-8000-000000000000';

// The account rows mark the limits of what `create` puts up with. An e-mail address or domain that
// belongs to somebody else is refused, unlike Bea's shared phone number earlier. A known name with
// a new number is refused too and answered with the existing id, while the name alone would simply
// have found the account.
test.each([
  [LEADS, ['find'], 'There are generate, find-more'],
  [LEADS, ['generate'], '--query is missing'],
  [LEADS, ['generate', '--query', 'x', '--count', '900'], 'from 1 to 500'],
  [LEADS, ['generate', '--query', 'x', '--region', 'EU'], 'Its options are: --query, --type'],
  [LEADS, ['generate', '--query', 'x', '--query', 'y'], '--query is there twice'],
  [LEADS, ['rows', '--table-id', NO_TABLE], 'Dataset not found'],
  [ACCOUNTS, ['create', '--name', 'Bob', '--domain', 'northfold.example'], 'belongs to a company'],
  [
    ACCOUNTS,
    ['create', '--name', 'Bob', '--email', 'ines.calder@oakline.example'],
    'belongs to the person "Ines Calder"',
  ],
  [
    ACCOUNTS,
    ['create', '--name', 'Ines Calder', '--phone', '+15550177'],
    'there is "Ines Calder" (id',
  ],
  [CALENDAR, ['events', '--date', '2999-01-01'], "can't be told what is on then"],
  [ACCOUNTS, ['log', '--id', 'x', '--notes', 'x', '--when', '2999-01-01'], 'in the future'],
])('%s says what is wrong with %j', async (script, args, why) => {
  await expect(run(script, ...args)).rejects.toThrow(why);
});

test.each([
  ['a lost answer to a change', 0, "isn't known whether this was done"],
  ['a failure behind the backend', 502, "isn't known whether this was done"],
  ['a refusal', 422, 'refused this (HTTP 422): Not now'],
  ['a refusal that looks like an answer', 200, 'refused this (HTTP 200): Not now'],
])('%s is told as that', async (_, status, why) => {
  const lost = await answering((request, response) => {
    // Status 0 stands for a connection cut without an answer. There, as with 502, the change may
    // or may not have gone through, and the script must say so. A 422, or a 200 whose body says
    // `"success":false`, is a definite refusal and is passed on with its reason.
    if (!status) return void request.socket.destroy();
    response.writeHead(status).end('{"success":false,"message":"Not now"}');
  });
  const to = ['--url', 'https://www.linkedin.com/in/ada-example', '--message', 'Hello'];
  const sent = runWith(lost, 'tindral-linkedin-outreach/linkedin-query.mjs', 'send-message', ...to);
  await expect(sent).rejects.toThrow(why);
});
