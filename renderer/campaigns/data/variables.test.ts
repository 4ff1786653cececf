/*
 * Checks merge fields from the text they stand in to the people who have no value for them. Fields
 * are first extracted, previewed and searched for malformed ones, then gathered from a campaign
 * together with its template. The later tests hold those names against recipients, against the
 * sentence shown before a start, and against the columns of a table. The template and the campaign
 * below are shared and never changed; a test that needs another campaign spreads it into a new
 * one.
 */
import { expect, test } from 'vitest';
import { validateEnrollmentVariables } from './column-warnings';
import { explainStart, reachOf } from './reach';
import { readCampaign, readRecipientPage, readTemplates } from './records';
import {
  campaignVariables,
  extractVariables,
  findUnrecognised,
  missingOf,
  renderPreview,
} from './variables';

const [template] = readTemplates({
  templates: [{ id: 't', channel: 'email', subject: 'For {{company}}', body: '<p>{{city}}</p>' }],
});
/**
 * Subject and body are empty, so both are taken from the template with the same id.
 */
const campaign = {
  channel: 'email' as const,
  email_template_id: 't',
  email_subject: '',
  email_body: '',
};

test('merge fields are well-formed names, each told once, none of them a surprise', () => {
  // A name is made of letters, digits and underscores, so the blank, the hyphen and the empty
  // braces rule out three of these.
  const text = '{{a}} {{B_1}} {{a}} {{first name}} {{x-y}} {{constructor}} {{}}';
  expect(extractVariables(text)).toEqual(['a', 'B_1', 'constructor']);
  // The samples are in a Map, where "constructor" finds nothing inherited and falls back to its
  // name in brackets. First_Name finds its sample in lower case.
  expect(
    renderPreview('{{constructor}} {{First_Name}}', ['constructor', 'First_Name'], new Map()),
  ).toBe('[constructor] Nora');
  // In a replacement string "$&" would stand for the matched text; the value has to come out as
  // typed.
  expect(renderPreview('{{a}}', ['a'], new Map([['a', '$& <b>']]))).toBe('$& <b>');
});

test('what only looks like a merge field is found, also when half of it is bold', () => {
  // Well-formed fields are removed before the tags are. The other way round, the half-bold field
  // would turn into a proper {{a}} and go unnoticed.
  expect(findUnrecognised('{{a}} <p>{{<b>a</b>}} {{first name}}</p>')).toEqual([
    '{{a}}',
    '{{first name}}',
  ]);
  expect(findUnrecognised('<p>{{a}}</p>')).toEqual([]);
});

test('a campaign takes from its template what it lacks, and LinkedIn has no subject', () => {
  // The body is read before the subject, hence city before company.
  expect(campaignVariables(campaign, [template!])).toEqual(['city', 'company']);
  const own = { ...campaign, email_subject: '{{title}}' };
  expect(campaignVariables(own, [template!])).toEqual(['city', 'title']);
  expect(campaignVariables({ ...own, channel: 'linkedin' }, [])).toEqual([]);
});

// "n/a" has no @, so the address is reported as primary and not again among the variables. A title
// also answers for job_title but not for role, and "constructor" must not be found as an inherited
// property of metadata.
test.each([
  [{ email: 'a@b.c', name: 'Ada' }, ['first_name', 'sender_name'], undefined, []],
  [{ email: 'n/a' }, ['email', 'last_name'], 'email', ['last_name']],
  [
    { email: 'a@b.c', metadata: { company: 'Acme', city: '' } },
    ['company', 'city'],
    undefined,
    ['city'],
  ],
  [
    { email: 'a@b.c', title: 'CEO' },
    ['job_title', 'role', 'constructor'],
    undefined,
    ['role', 'constructor'],
  ],
])('%j lacks for %j the address %s and the values %j', (person, variables, primary, missing) => {
  const { recipients } = readRecipientPage({ recipients: [{ id: 'r', ...person }] });
  expect(missingOf(campaign, variables, recipients[0]!)).toEqual({ primary, variables: missing });
});

test('the sentence beside "Activate" counts whom a campaign reaches, and names what isn’t ready', () => {
  const draft = readCampaign({ id: 'c', channel: 'email', daily_limit: 1 })!;
  const person = (name: string, email: string, title = 'CEO') => ({ id: name, name, email, title });
  const say = (people: object[], unrecognised: string[] = []) => {
    const { recipients } = readRecipientPage({ recipients: people });
    return explainStart(draft, reachOf(draft, ['title'], recipients), unrecognised);
  };
  const ada = person('Ada', 'a@b.c');
  expect(say([])).toMatch(/^Enroll recipients first/);
  // Cy has no address and isn't among the 2 people. Ben can be reached but has no title, which
  // makes him the 1 with something missing.
  expect(say([ada, person('Ben', 'b@b.c', ''), person('Cy', 'n/a')], ['{{a b}}'])).toBe(
    '“Activate” sends real emails to 2 people, 1 a day. No email address, and so no message: Cy. Something is missing for 1 of them, marked below. Not recognised, and sent as it stands: {{a b}}.',
  );
  // Three are named and the rest counted: 5 − 3 = 2 others.
  const five = ['V', 'W', 'X', 'Y', 'Z'].map((name) => person(name, ''));
  expect(say(five)).toBe(
    'Nobody can be reached yet. No email address, and so no message: V, W, X, and 2 others.',
  );
});

// Columns match despite blanks and capitals, or by another name, as "Given Name" does for
// first_name. The sender's name needs no column.
test.each([
  ['{{first_name}} {{role}}', [' Given Name', 'Title'], 'email', []],
  ['{{sender_name}}', [], 'email', []],
  ['no fields', [], 'linkedin', []],
  [
    '{{First_Name}}',
    ['first name'],
    'email',
    ['No column matches "{{First_Name}}". Recipients will show a blank value.'],
  ],
  [
    '{{city}}',
    ['town'],
    'email',
    [
      'No column for "{{city}}" (expected: city, location, metro). Recipients will show a blank value.',
    ],
  ],
  [
    '{{name}}',
    ['Name'],
    'linkedin',
    ['No LinkedIn URL column found. Recipients without a URL will be skipped.'],
  ],
] as const)('"%s" with the columns %j by %s warns: %j', (body, columns, channel, messages) => {
  const warnings = validateEnrollmentVariables('', body, [...columns], channel);
  expect(warnings.map(({ message }) => message)).toEqual(messages);
});
