import { execFile } from 'node:child_process';
import { join } from 'node:path';
import { promisify } from 'node:util';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { type Services, startServices } from '../services';
import { signInToken } from './test-gateway';

let services: Services;
let env: NodeJS.ProcessEnv;
beforeAll(async () => {
  services = await startServices({ leadFillMs: 0, mailPaceMs: 60_000 });
  const token = await signInToken(services);
  const { TZ } = process.env;
  env = { TINDRAL_BACKEND_URL: services.apiUrl, TINDRAL_PROXY_SECRET: token, TZ };
});
afterAll(() => services.close());

async function run(script: string, ...args: string[]) {
  const file = join(import.meta.dirname, '../../resources/skills', script);
  const { stdout } = await promisify(execFile)(process.execPath, [file, ...args], { env });
  const [record, signal] = stdout.split(/\n(?=<<)/);
  return { result: JSON.parse(record!), signal: signal?.trim() };
}

test('a search gives a dataset, whose rows can be read, extended and enriched', async () => {
  const leads = 'tindral-leads/leads-query.mjs';
  const made = await run(leads, 'generate', '--query', 'fintech companies', '--count', '4');
  const table = ['--table-id', made.result.table_id];
  expect((await run(leads, 'rows', ...table)).result).toMatchObject({ total: 4 });
  await run(leads, 'find-more', ...table, '--count', '3');
  const status = await run(leads, 'status', ...table);
  expect(status.result).toMatchObject({ found: 7, status: 'completed' });
  expect(status.signal).toMatch(/^<<tindral:lead_progress:\{[^{}]*"status":"completed"\}>>$/);

  const column = ['--column-name', 'Office dog'];
  const filled = await run('tindral-enrich/enrich-query.mjs', 'enrich', ...table, ...column);
  expect(filled.result).toMatchObject({ column_name: 'Office dog', rows_queued: 7 });
  const done = await run('tindral-enrich/enrich-query.mjs', 'status', ...table, ...column);
  expect(done.result).toMatchObject({ enriched: 7, total: 7, status: 'completed' });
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
  expect((await run(accounts, 'search', '--query', 'moreau')).result).toMatchObject({
    accounts: [{ id, name: 'Ada Moreau', contact: 'ada@example.com' }],
  });
  await run(accounts, 'log', '--id', id, '--event', 'phone_call', '--notes', 'Call back in May');
  const { account, activities } = (await run(accounts, 'show', '--id', id)).result;
  expect(account.identifiers).toHaveLength(2);
  expect(activities[0]).toMatchObject({ activity_data: { notes: 'Call back in May' } });
});

test('a campaign is drafted and filled, and starts only for as many people as was agreed', async () => {
  const campaigns = 'tindral-campaigns/campaigns-query.mjs';
  const text = ['--subject', 'Hi', '--message', 'Hi {{first_name}},\n\n1 < 2'];
  const limits = ['--per-day', '20', '--hours', '10:00-16:00'];
  const { id } = (await run(campaigns, 'draft', '--name', 'Try', ...text, ...limits)).result;
  const leads = 'tindral-leads/leads-query.mjs';
  const { datasets } = (await run(leads, 'tables', '--query', 'RevOps leaders')).result;
  const people = ['--table-id', datasets[0].id, '--address-column', 'Email'];
  const enrolled = await run(
    campaigns,
    'enroll',
    '--id',
    id,
    ...people,
    '--map',
    'first_name=Name',
  );
  expect(enrolled.result).toMatchObject({ enrolled_count: 24, skipped_count: 1 });
  const shown = (await run(campaigns, 'show', '--id', id)).result;
  expect(shown.campaign).toMatchObject({
    email_body: '<p>Hi {{first_name}},</p><p>1 &lt; 2</p>',
    daily_limit: 20,
    send_window_end: '16:00',
    timezone: Intl.DateTimeFormat().resolvedOptions().timeZone,
  });

  const start = (...agreed: string[]) => run(campaigns, 'start', '--id', id, ...agreed);
  await expect(start()).rejects.toThrow('24 people would get a message');
  await expect(start('--people', '23')).rejects.toThrow('24 people would get a message');
  expect((await run(campaigns, 'list')).result.campaigns[0]).toMatchObject({ status: 'draft' });
  expect((await start('--people', '24')).signal).toMatch(
    /^<<tindral:campaigns_progress:\{[^{}]*\}>>$/,
  );
  await expect(run(campaigns, 'enroll', '--id', id, ...people)).rejects.toThrow('Pause it');
  expect((await run(campaigns, 'pause', '--id', id)).result).toEqual({
    paused: true,
    emails_sent: 0,
    not_contacted: 24,
  });
});

test('the calendar tells of a day, and takes events in local time', async () => {
  const calendar = 'tindral-meetings/calendar-query.mjs';
  const tomorrow = new Date();
  tomorrow.setDate(tomorrow.getDate() + 1);
  const date = tomorrow.toLocaleDateString('en-CA');
  const lunch = ['--title', 'Lunch with Ada', '--start', `${date}T12:30`, '--minutes', '45'];
  await run(calendar, 'add', ...lunch);
  const { result } = await run(calendar, 'events', '--date', date);
  expect(result.events).toContainEqual({ date, time: '12:30–13:15', title: 'Lunch with Ada' });
  await expect(run(calendar, 'add', '--title', 'x', '--start', 'noon')).rejects.toThrow(
    '--start must look like',
  );
});

test('a search finds who said it', async () => {
  const meetings = 'tindral-meetings/meetings-query.mjs';
  const { result } = await run(meetings, 'search', '--query', 'Oakline price');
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
  expect((await run(meetings, 'search', '--query', 'unicorn')).result.meetings).toEqual([]);
});

test('the briefing tells who was in touch and who waits', async () => {
  const { result } = await run('tindral-morning-briefing/briefing-query.mjs', 'today');
  const names = (people: { name: string }[]) => people.map(({ name }) => name);
  expect(names(result.news)).toContain('Tomas Verhoeven');
  expect(names(result.waiting)).toContain('Marcus Oyelaran');
  expect(names(result.news)).not.toContain('Marcus Oyelaran');
});

test('LinkedIn messages go out with a receipt, and tell how far a round of them is', async () => {
  const linkedIn = 'tindral-linkedin-outreach/linkedin-query.mjs';
  const to = ['--url', 'https://www.linkedin.com/in/ada-example', '--message', 'Hello'];
  const sent = await run(linkedIn, 'send-message', ...to, '--number', '2', '--of', '4');
  expect(sent.result).toMatchObject({ message_id: expect.any(String) });
  expect(sent.signal).toMatch(/^<<tindral:linkedin_progress:\{"sent":2,"total":4,[^{}]*\}>>$/);
  const invited = await run(linkedIn, 'send-connection', ...to);
  expect(invited).toMatchObject({ result: { invitation_id: expect.any(String) } });
  const long = ['--message', 'x'.repeat(301)];
  await expect(run(linkedIn, 'send-connection', ...to.slice(0, 2), ...long)).rejects.toThrow('300');
  const wrong = run(linkedIn, 'send-message', '--url', 'https://evil.example/in/x', ...to.slice(2));
  await expect(wrong).rejects.toThrow('address of a LinkedIn profile');
});

test.each([
  [['generate'], '--query is missing'],
  [['generate', '--query', 'x', '--count', '900'], 'from 1 to 500'],
  [['rows', '--table-id', '00000000-0000-4000-8000-000000000000'], 'Dataset not found'],
])('says what is wrong with %j', async (args, why) => {
  await expect(run('tindral-leads/leads-query.mjs', ...args)).rejects.toThrow(why);
});
