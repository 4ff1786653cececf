/*
 * Tests campaigns from the outside: each test creates what it needs through API calls, starts the
 * campaign and then reads the result from the mailbox pages, the statistics or the accounts. A
 * refused call rejects with the message of the refusal, which is what the tests for failures
 * compare. The order within a test matters, since later steps build on the state that earlier ones
 * left.
 */
import { expect, test } from 'vitest';
import { freshServices } from './services-fixture';

/**
 * With both delays at zero, a test can read the messages right after starting a campaign, without
 * waiting.
 */
const { call, now: services } = freshServices({ leadFillMs: 0, mailPaceMs: 0 });

const mailbox = async (path = '') => (await fetch(`${services().webUrl}/mailbox${path}`)).text();
/**
 * Finds message ids by the 36 characters of a UUID in the links, in the order of the page.
 */
const idsIn = (page: string) => [...page.matchAll(/\/mailbox\/([\w-]{36})/g)].map(([, id]) => id);

/**
 * The default body ends in a placeholder that has no value, so tests of the page also show that it
 * leaves nothing behind. Fields in `about` come last and replace the defaults.
 */
async function newCampaign(about: object = {}): Promise<string> {
  const content = {
    email_subject: '{{company}} & us',
    email_body: '<p>Hi {{first_name}} of {{company}},</p><p>{{sender_name}}{{nothing}}</p>',
  };
  return (
    await call('POST', '/campaigns/', { name: 'Try', channel: 'email', ...content, ...about })
  ).id;
}

/**
 * Takes the first match, so the name must be specific enough to put the wanted dataset first.
 */
const datasetNamed = async (name: string) =>
  (await call('GET', `/lead-tables-v2/datasets?q=${encodeURIComponent(name)}`)).datasets[0].id;

test('people of a dataset are enrolled once, and each gets the message with their own values', async () => {
  const id = await newCampaign({
    email_body: '<p>Hi {{first_name}} {{last_name}} of {{company}},</p><p>{{sender_name}}</p>',
  });
  // Both name fields are mapped to the same column, which holds whole names. Extra fields replace
  // the defaults, as the wrong column name below does.
  const enrol = async (more: object = {}) =>
    call('POST', `/campaigns/${id}/recipients/enroll-from-dataset`, {
      lead_table_id: await datasetNamed('RevOps leaders in Europe'),
      email_column: 'Email',
      variable_mapping: { first_name: 'Name', last_name: 'Name', company: 'Company' },
      max_per_company: 1,
      ...more,
    });
  await expect(enrol({ email_column: 'E-mail' })).rejects.toThrow('no column named "E-mail"');
  // One of the 25 rows is skipped, but not because of the limit of one person per company, which
  // has its own count.
  expect(await enrol()).toEqual({
    enrolled_count: 24,
    skipped_count: 1,
    company_skipped_count: 0,
  });
  // Enrolling the same dataset again adds nobody.
  expect(await enrol()).toMatchObject({ enrolled_count: 0 });
  // The page holds only the second person, while the total still counts all 24.
  const { recipients, total } = await call('GET', `/campaigns/${id}/recipients?limit=1&offset=1`);
  expect(total).toBe(24);
  expect(recipients).toMatchObject([
    { name: 'Ben Bishop', company: 'Bluefinpath', status: 'enrolled' },
  ]);
  // Enrolling alone sends nothing.
  expect(await mailbox()).not.toContain('Bluefinpath');

  await call('POST', `/campaigns/${id}/execute`, {});
  const stats = await call('GET', `/campaigns/${id}/stats`);
  // The 23 sent and the one failed make up the 24 recipients.
  expect(stats).toMatchObject({ total_recipients: 24, emails_sent: 23 });
  expect(stats.recipient_status.failed).toBe(1);
  const [message] = idsIn(await mailbox('?to=ben.bishop'));
  const page = await mailbox(`/${message}`);
  expect(page).toContain('Bluefinpath &#38; us</h1>');
  // The whole name appears once, although first and last name both came from the column "Name".
  // Joining the two columns as they stand would give "Ben Bishop Ben Bishop".
  expect(page).toContain('<p>Hi Ben Bishop of Bluefinpath,</p><p>Maya Lindqvist</p>');
  // The campaign keeps the default schedule, which has no weekend days, so only these five can
  // appear.
  expect(page).toMatch(/on the campaign’s schedule (Mon|Tue|Wed|Thu|Fri), /);
});

// The five people differ in what is known of them: no whole name, a name that merely repeats the
// last name, a full name, and a first name added later. The greeting must use the last name in
// each case, also one of several words such as "van der Berg".
test('who is typed in is called by the last name given, which alone is no whole name', async () => {
  const id = await newCampaign({ email_body: '<p>Dear Ms {{last_name}}!</p>' });
  const path = `/campaigns/${id}/recipients`;
  const add = (email: string, last_name: string, name?: string) =>
    call('POST', path, { email, name, metadata: { last_name } });
  await add('a@x.example', 'Byron');
  await add('b@x.example', 'Byron', 'Byron');
  await add('c@x.example', 'van der Berg', 'van der Berg');
  await add('d@x.example', 'van der Berg', 'Ida van der Berg');
  const { id: mended } = await add('e@x.example', 'van der Berg');
  const person = await call('PATCH', `${path}/${mended}`, { metadata: { first_name: 'Ida' } });
  // The added first name is joined with the last name already stored, so the patch must not drop
  // earlier metadata.
  expect(person.name).toBe('Ida van der Berg');
  await call('POST', `/campaigns/${id}/execute`, {});
  const said = async (who: string) => {
    const page = await mailbox(`/${idsIn(await mailbox(`?to=${who}@x.example`))[0]}`);
    return /Dear Ms (.*?)!/.exec(page)?.[1];
  };
  // Spreading the string gives one letter per address, in the order in which the people were
  // added.
  expect(await Promise.all([...'abcde'].map(said))).toEqual([
    'Byron',
    'Byron',
    'van der Berg',
    'van der Berg',
    'van der Berg',
  ]);
});

test('what a recipient opens and answers stands on their account', async () => {
  const id = await newCampaign();
  const path = `/campaigns/${id}/recipients`;
  const ada = { email: 'ada@moreau.example', name: 'Ada Moreau', company: '<b>Moreau</b> & Co' };
  const person = await call('POST', path, ada);
  // Enrolling somebody again is refused while their first round is still open.
  await expect(call('POST', `${path}/${person.id}/re-enroll`)).rejects.toThrow('isn’t done yet');
  // Addresses are compared without regard to case, so this is the same person.
  await expect(call('POST', path, { email: 'ADA@moreau.example' })).rejects.toThrow('already');
  await call('POST', `/campaigns/${id}/execute`, {});
  const [message] = idsIn(await mailbox('?to=ada'));
  // Markup in a company's name must reach the page as text, not as tags.
  expect(await mailbox(`/${message}`)).toContain(
    'Hi Ada of &#60;b&#62;Moreau&#60;/b&#62; &#38; Co,',
  );

  // Sends the page's answer form with a chosen origin. A foreign origin gets 400 and must leave no
  // trace, as the timeline below holds a single received mail.
  const answer = (origin: string) =>
    fetch(`${services().webUrl}/mailbox/${message}`, {
      method: 'POST',
      headers: { origin },
      body: new URLSearchParams({ answer: 'Tuesday at ten?' }),
    });
  expect((await answer('https://evil.example')).status).toBe(400);
  expect((await answer(services().webUrl)).status).toBe(200);
  const { entities } = await call('GET', '/accounts/search?q=moreau');
  expect(entities).toHaveLength(1);
  const { activities } = await call('GET', `/accounts/entities/${entities[0].id}/timeline`);
  const told = activities.map((one: { activity_type: string }) => one.activity_type);
  // Sorted because the order of the entries is not under test.
  expect(told.sort()).toEqual(['email_opened', 'email_received', 'email_sent']);
  expect(JSON.stringify(activities)).toContain('"notes":"Tuesday at ten?"');
});

test('somebody whom a search has found stays one account, whichever way a campaign reaches them', async () => {
  // One row is enough: its address and name are then typed into a campaign by hand.
  const search = { search_query: 'VPs of sales', table_type: 'people', row_count: 1 };
  const { table_id } = await call('POST', '/lead-tables-v2/generate-enhanced-v2', search);
  const [{ data }] = (await call('GET', `/leads/tables/${table_id}`)).rows;
  const id = await newCampaign();
  await call('POST', `/campaigns/${id}/recipients`, { email: data.Email, name: data.Name });
  await call('POST', `/campaigns/${id}/execute`, {});
  const { entities } = await call('GET', `/accounts/search?q=${data.Email}`);
  // A single account with the search's table as its source shows that the campaign found the
  // existing one instead of adding a second.
  expect(entities).toMatchObject([{ display_name: data.Name, source_id: table_id }]);
});

test('nothing goes out without a start, people, a message or an account to send from', async () => {
  // Returns the pending assertion, so that each use can name its own message and must be awaited.
  const refusal = (id: string) => expect(call('POST', `/campaigns/${id}/execute`, {})).rejects;
  const id = await newCampaign();
  await refusal(id).toThrow('Enroll recipients first');
  // Tags without any text count as no message.
  const empty = await newCampaign({ email_body: '<p></p>' });
  for (const one of [id, empty]) {
    await call('POST', `/campaigns/${one}/recipients`, { email: 'ada@moreau.example' });
  }
  await refusal(empty).toThrow('no message');
  const unreachable = await newCampaign();
  await call('POST', `/campaigns/${unreachable}/recipients`, { email: 'n/a' });
  await refusal(unreachable).toThrow('has an address');
  const { connections } = await call('GET', '/gmail/connections');
  // Disconnecting comes last, since the refusals above are about other causes. The first campaign
  // now has people and a message, so the lacking account is all that stops it.
  await call('DELETE', `/gmail/disconnect/${connections[0].id}`);
  await refusal(id).toThrow('Connect Gmail');
  expect(await mailbox('?to=ada')).toContain('Nothing has been sent');
});

test('a stranger on LinkedIn gets an invitation, with no more than it can hold', async () => {
  const id = await newCampaign({ channel: 'linkedin', email_body: 'x'.repeat(400) });
  const linkedin_url = 'https://www.linkedin.com/in/stranger-example';
  await call('POST', `/campaigns/${id}/recipients`, { linkedin_url });
  await call('POST', `/campaigns/${id}/execute`, {});
  const page = await mailbox(`/${idsIn(await mailbox('?to=stranger'))[0]}`);
  expect(page).toContain('LinkedIn invitation');
  // The 400 characters are cut to 300. Asking for at least nine in a row passes over the single
  // "x" in words such as "example".
  expect(/x{9,}/.exec(page)![0]).toHaveLength(300);
});

test('a test mail holds the values given, and reaches no account', async () => {
  const id = await newCampaign();
  const { message } = await call('POST', `/campaigns/${id}/test-send`, {
    recipient_email: 'me@fernhollow.example',
    variable_values: { company: 'Fernhollow' },
  });
  // The answer's message contains the link to the mail, which is read from there.
  const page = await (await fetch(/http\S+/.exec(message)![0])).text();
  expect(page).toContain('<dd>me@fernhollow.example</dd>');
  const nowhere = call('POST', `/campaigns/${id}/test-send`, { recipient_email: 'me' });
  await expect(nowhere).rejects.toThrow('must be an e-mail address');
  // No first name was given, so its place stays empty and two spaces remain.
  expect(page).toContain('<p>Hi  of Fernhollow,</p><p>Maya Lindqvist</p>');
  expect((await call('GET', '/accounts/search?q=me@fernhollow')).entities).toEqual([]);
  expect((await call('GET', `/campaigns/${id}/stats`)).emails_sent).toBe(0);
});

// Each case changes only the fields shown and leaves the rest at the defaults. An empty end is
// thus refused against the default start of 09:00.
test.each([
  [{ send_window_start: '17:00', send_window_end: '09:00' }, 'must end after'],
  [{ send_window_end: '' }, 'must end after'],
  [{ daily_limit: 0 }, 'daily limit'],
  [{ send_days: [] }, 'at least one day'],
  [{ timezone: 'Mars/Base' }, 'time zone'],
])('the schedule %j is refused', async (schedule, why) => {
  const id = await newCampaign();
  await expect(call('PATCH', `/campaigns/${id}`, schedule)).rejects.toThrow(why);
});

test('a template stays as long as a campaign needs it', async () => {
  const body = { name: 'Hello', subject: 'Hi', body: '<p>Hi</p>', channel: 'email' };
  const template = await call('POST', '/email-templates/', body);
  const campaign = await newCampaign({ email_template_id: template.id });
  const path = `/email-templates/${template.id}`;
  // While the campaign exists, its template can neither be deleted nor moved to another channel.
  // Deleting the campaign frees it, and the last call is itself the check, as a refusal would
  // throw.
  await expect(call('DELETE', path)).rejects.toThrow('"Try" still uses');
  await expect(call('PUT', path, { ...body, channel: 'linkedin' })).rejects.toThrow('still uses');
  await call('DELETE', `/campaigns/${campaign}`);
  await call('DELETE', path);
});
