// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest';
import { fakeBridge } from '../../app/page-fixture';
import { repairRequest } from '../detail/repair-form';
import { templateRequest } from '../templates/email-template-editor';
import { createRequest, type NewCampaign } from './create-request';
import { enrolmentRequest, individualRequest, mapperVariables } from './enrolment';
import { inOwnTime, limitsFrom } from './outreach-limits';
import { makeCampaign } from './queries';
import { readCampaign } from './records';
import { readDraft, scheduleOf } from './schedule';

/**
 * Only the id and the channel are given, so the tests below lean on what readCampaign puts in for
 * the rest: scheduleOf calls slice on both hours and reads the length of send_days, which
 * therefore must not be undefined.
 */
const email = readCampaign({ id: 'c', channel: 'email' })!;
const linkedIn = { ...email, channel: 'linkedin' as const };

test('enrolment sends the column of the address and of each field that is about the recipient', () => {
  // The address stands third here but comes out first, and sender_name drops out because it is
  // about the user, not the recipient.
  const variables = ['first_name', 'sender_name', 'email', 'company'];
  expect(mapperVariables(email, variables)).toEqual(['email', 'first_name', 'company']);
  const mapping = new Map([
    ['email', 'Work e-mail'],
    ['first_name', 'Name'],
    ['company', 'Company'],
  ]);
  // The column of the address has a key of its own and stays out of variable_mapping. The flag at
  // the end decides max_per_company: true gives 1, and false gives 999 in the case below.
  expect(enrolmentRequest(email, 'd', variables, mapping, true)).toEqual({
    lead_table_id: 'd',
    email_column: 'Work e-mail',
    variable_mapping: { first_name: 'Name', company: 'Company' },
    max_per_company: 1,
  });
  const profile = new Map([['linkedin_url', 'LinkedIn']]);
  // With sender_name as the one variable there is nothing to map. toEqual passes over undefined
  // properties, so variable_mapping may be absent or undefined here.
  expect(enrolmentRequest(linkedIn, 'd', ['sender_name'], profile, false)).toEqual({
    lead_table_id: 'd',
    linkedin_column: 'LinkedIn',
    max_per_company: 999,
  });
});

test('a person added by hand is sent without blanks, with what the message asks for beyond the form', () => {
  const values = new Map([
    ['email', ' a@b.c '],
    ['name', 'Ada'],
    ['company', ' '],
    ['last_name', 'Moreau '],
  ]);
  // The address is trimmed, and the blank company is dropped rather than sent as an empty string.
  // last_name has no place of its own in the request, so it goes into metadata; city was asked for
  // but never typed, and so is left out.
  expect(
    individualRequest(email, ['first_name', 'last_name', 'city', 'sender_name'], values),
  ).toEqual({
    email: 'a@b.c',
    name: 'Ada',
    metadata: { last_name: 'Moreau' },
  });
});

test('a repair sends what was missing and has been typed', () => {
  const values = new Map([
    ['email', ' a@b.c '],
    ['city', ' '],
    ['company', 'Acme'],
  ]);
  // The first argument names the missing variables, the second the missing address field. Company
  // has a value and goes into metadata, while city holds a single blank and counts as not typed.
  expect(repairRequest(['company', 'city'], 'email', values)).toEqual({
    email: 'a@b.c',
    metadata: { company: 'Acme' },
  });
  // An address was typed here too, but without a primary field it isn't asked for and must not be
  // sent. As city is blank, not even an empty metadata remains.
  expect(repairRequest(['city'], undefined, values)).toEqual({});
});

test('a campaign is made of a template or of its own text, in the form of its channel', () => {
  // Template and own text are both filled in, so that the mode alone decides which of them is
  // sent.
  const about: NewCampaign = {
    ...{ name: ' Try ', description: ' ', channel: 'email', mode: 'template' },
    ...{ templateId: 't', subject: ' Hi {{ a }}', body: '<p>{{ b }}</p>' },
  };
  expect(createRequest(about)).toEqual({ name: 'Try', channel: 'email', email_template_id: 't' });
  expect(createRequest({ ...about, mode: 'inline' })).toEqual({
    ...{ name: 'Try', channel: 'email', email_subject: 'Hi {{a}}', email_body: '<p>{{b}}</p>' },
  });
  // The subject " Hi {{ a }}" is still there from above, and has to vanish because the channel is
  // LinkedIn. A new campaign then carries an empty string, whereas a template carries null.
  const message = { ...about, mode: 'inline' as const, channel: 'linkedin' as const, body: 'a' };
  expect(createRequest(message)).toMatchObject({ email_subject: '', email_body: 'a' });
  expect(templateRequest('T', 'linkedin', 'hidden', 'a')).toMatchObject({ subject: null });
  expect(templateRequest('T', 'email', ' ', '{{ a }}')).toMatchObject({
    subject: null,
    body: '{{a}}',
  });
});

// Each row holds the settings, the channel and the limits expected. A limit of null or 0 counts as
// not set, and hours count only together with workingHoursOnly. A start at 10:00 without an end is
// completed with 17:00; a start at 18:00 would lie after that, so no window is sent at all.
test.each([
  [{}, 'email', {}],
  [{ emailDailyLimit: 20, linkedinDailyLimit: 5 }, 'email', { daily_limit: 20 }],
  [{ emailDailyLimit: 20, linkedinDailyLimit: 5 }, 'linkedin', { daily_limit: 5 }],
  [{ emailDailyLimit: null, workingHoursStart: '10:00' }, 'email', {}],
  [{ emailDailyLimit: 0 }, 'email', {}],
  [
    { workingHoursOnly: true, workingHoursStart: '10:00' },
    'email',
    { send_window_start: '10:00', send_window_end: '17:00' },
  ],
  [{ workingHoursOnly: true, workingHoursStart: '18:00' }, 'email', {}],
] as const)(
  'with %j in Settings, a new campaign by %s starts with %j',
  (settings, channel, limits) => {
    expect(limitsFrom(settings, channel)).toEqual(limits);
  },
);

test('a campaign is made once, with the limits in Settings where they can be had', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const asked: [string, unknown][] = [];
  const onboarding_data = { outreach_settings: { emailDailyLimit: 20 } };
  const getProfile = vi.fn(async () => ({ success: true, profile: { onboarding_data } }) as never);
  // Creating succeeds and any other method fails, so the campaign exists although the change that
  // follows it is refused.
  const apiProxy = async (method: string, _path: string, body: unknown) => {
    asked.push([method, body]);
    return method === 'POST'
      ? { success: true as const, data: { id: 'c', timezone: 'Nowhere' } }
      : { success: false as const, error: 'Busy' };
  };
  fakeBridge({ user: { getProfile }, tindral: { apiProxy } });
  const request: NewCampaign = {
    ...{ name: 'Try', description: '', channel: 'email', mode: 'template' },
    ...{ templateId: 't', subject: '', body: '' },
  };
  const tell = vi.fn();

  // Its time zone can't be set: that is told, and whoever tries again would have two.
  expect(await makeCampaign(request, tell)).toMatchObject({ id: 'c' });
  // toMatchObject also compares the length of arrays, so a second POST after the failed PATCH
  // would fail here.
  expect(asked).toMatchObject([
    ['POST', { daily_limit: 20 }],
    ['PATCH', { daily_limit: 20 }],
  ]);
  expect(tell).toHaveBeenCalledOnce();

  // The settings can't be read this once. The campaign is made all the same, and as toEqual is
  // exact, its request may carry no limit. Index 2 is the request right after the POST and PATCH
  // of the first run.
  getProfile.mockRejectedValueOnce(new Error('Offline'));
  expect(await makeCampaign(request, tell)).toMatchObject({ id: 'c' });
  expect(asked[2]).toEqual(['POST', { name: 'Try', channel: 'email', email_template_id: 't' }]);
});

test('the hours of a new campaign are in the time of the user', () => {
  const hours = { send_window_start: '10:00', send_window_end: '16:00' };
  const made = { ...email, ...hours, timezone: 'America/New_York', daily_limit: 15 };
  // The zone changes while the hours stay as they are: 10:00 in New York becomes 10:00 in Berlin,
  // not 16:00. The whole schedule comes back, not just the zone.
  expect(inOwnTime(made, hours, 'Europe/Berlin')).toEqual({
    ...scheduleOf(made),
    timezone: 'Europe/Berlin',
  });
  // Undefined means that the zone is right already and nothing has to be changed.
  expect(inOwnTime(made, hours, 'America/New_York')).toBeUndefined();
  expect(inOwnTime(made, {}, 'Europe/Berlin')).toMatchObject({ timezone: 'Europe/Berlin' });
  expect(inOwnTime(made, {}, 'Asia/Calcutta')).toMatchObject({ timezone: 'Asia/Kolkata' });
});

/**
 * scheduleOf cuts "09:00:00" to "09:00". The limit of 1000 is above the 500 that readDraft allows,
 * and passes only because it equals the one in this schedule.
 */
const before = scheduleOf({
  ...email,
  send_window_start: '09:00:00',
  daily_limit: 1000,
  timezone: 'Europe/Berlin',
});
/**
 * A draft holds its limit as text; Number("1000") equals the limit of the schedule before, so this
 * draft is valid until a row below changes it.
 */
const draft = { ...before, daily_limit: '1000' };

test('a schedule is sent as it is shown', () => {
  const schedule = {
    send_window_start: '09:00',
    send_window_end: '17:00',
    daily_limit: 1000,
    timezone: 'Europe/Berlin',
    send_days: ['Mon', 'Tue', 'Wed', 'Thu', 'Fri'],
  };
  expect(readDraft(draft, before)).toEqual({ schedule });
});

// Each row spoils one field of a valid draft. An empty end has to be caught before the hours are
// compared, since "09:00" >= "" is true and would give the wrong reason. A start equal to the end
// is refused as well. An empty limit becomes 0, "1e9" is a whole number but above 500, and "12.5"
// isn't whole.
test.each([
  [{ send_days: [] }, 'at least one day'],
  [{ send_window_end: '' }, 'when it ends'],
  [{ send_window_start: '17:00' }, 'end after it starts'],
  [{ daily_limit: '' }, 'from 1 to 500'],
  [{ daily_limit: '1e9' }, 'from 1 to 500'],
  [{ daily_limit: '12.5' }, 'from 1 to 500'],
])('a schedule with %j waits', (changes, why) => {
  expect(readDraft({ ...draft, ...changes }, before)).toMatchObject({
    problem: expect.stringContaining(why),
  });
});
