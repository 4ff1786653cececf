import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { beforeEach, expect, test } from 'vitest';
import { newFolder } from '../../../bridge/shared/folder-fixture';
import type { CompleteProfile } from '../../../bridge/user';
import { buildAutonomyDirective } from './autonomy';
import { applyOnboardingPrefs, applyOutreachSettings, initializeBootstrap } from './persona-files';

let dir: string;
beforeEach(() => {
  dir = newFolder('persona');
});
const read = (name: string) => readFileSync(join(dir, name), 'utf8');

const user = { id: '1', email: 'ada@example.com', firstName: 'Ada$&', lastName: '' };
const data = {
  profile: {
    role: 'Founder',
    primary_goal: 'More demos',
    onboarding_data: { preferences: { autonomy_level: 'independent' } },
  },
  icp_profiles: [
    { name: 'Clinics', titles: 'CTO', company_sizes: [], locations: ['Oslo', 'Bergen'] },
  ],
} as unknown as CompleteProfile;

test('the persona files are written once for the same user, and again when anything changes', async () => {
  expect(initializeBootstrap(dir, user, data)).toBe(true);
  expect(initializeBootstrap(dir, user, data)).toBe(false);
  expect(read('USER.md')).toBe(`# About the User

- **Name:** Ada$&
- **Role:** Founder

## Working Style
- **Autonomy Preference:** independent
- **Primary Goal:** More demos

## Ideal Customer Profiles

### Clinics
- **Target Titles:** CTO
- **Locations:** Oslo, Bergen
`);
  const soul = read('SOUL.md');
  expect(soul).toContain('helping Ada$& find');
  expect(soul).toContain('**Autonomy Level: Act Independently**');
  for (const name of ['SOUL.md', 'BOOTSTRAP.md']) expect(read(name)).not.toMatch(/\{\{|undefined/);

  expect(initializeBootstrap(dir, { ...user, email: 'new@example.com' }, data)).toBe(true);
});

test('the agent knows its user by one name, the one they chose last', () => {
  const names = () =>
    ['USER.md', 'SOUL.md', 'BOOTSTRAP.md'].map((name) => [
      ...new Set(read(name).match(/Ada|Maya|Grace|Name:\*\* User|the user find|know there/gm)),
    ]);
  const nameless = { id: '1', email: 'ada@example.com' };
  initializeBootstrap(dir, nameless, {});
  expect(names()).toEqual([['Name:** User'], ['the user find'], ['know there']]);
  applyOnboardingPrefs(dir, { name: 'Grace H.' });
  expect(names()).toEqual([['Grace'], ['Grace'], ['Grace']]);
  expect(read('SOUL.md')).toContain('helping Grace find');

  const profile = { display_name: 'Ada' } as CompleteProfile['profile'];
  initializeBootstrap(dir, { ...nameless, firstName: 'Maya' }, { profile });
  applyOnboardingPrefs(dir, { role: 'Founder' });
  expect(names()).toEqual([['Ada'], ['Ada'], ['Ada']]);
});

test.each([
  [' INDEPENDENT ', 'Act Independently'],
  ['ask-first', 'Ask Before Acting (STRICT)'],
  ['you drive, I watch', 'Ask Before Acting (STRICT)'],
  ['Just handle things', 'Act Independently'],
  ['toString', 'Balanced'],
  [null, 'Balanced'],
])('autonomy level %j means %s', (level, headline) => {
  expect(buildAutonomyDirective(level)).toContain(`**Autonomy Level: ${headline}**\n\n`);
});

test('the notes hold one rule on how far the agent may go, and keep it when they are written anew', async () => {
  const rules = () => `${read('SOUL.md')}${read('USER.md')}`.match(/Autonomy (Level|Pref).*/g);
  const asked = [
    'Autonomy Level: Ask Before Acting (STRICT)**',
    'Autonomy Preference:** ask-first',
  ];
  initializeBootstrap(dir, user, data);
  const prefs = { autonomyLevel: 'ask-first', role: 'Sales', primaryGoal: null };
  writeFileSync(join(dir, 'onboarding-prefs.json'), JSON.stringify({ ...prefs, userId: user.id }));
  applyOnboardingPrefs(dir, prefs);
  expect(rules()).toEqual(asked);
  expect(read('USER.md')).toContain('- **Role:** Sales\n');
  expect(read('USER.md')).not.toContain('Primary Goal');

  initializeBootstrap(dir, user, data, true);
  expect(rules()).toEqual(asked);
  initializeBootstrap(dir, { ...user, id: 'somebody else' }, data, true);
  expect(rules()).toContain('Autonomy Level: Act Independently**');
});

test('the agent knows the chosen goals by title, with what was told of them', () => {
  const goals = ['find-people', 'organize'];
  const onboarding_data = { goals, goal_followups: { organize: { needs: null, goal: 'Order' } } };
  initializeBootstrap(dir, user, { profile: { ...data.profile!, onboarding_data } });
  expect(read('USER.md')).toContain('- **Stay Organized:** Order\n');
  const told = { findPeopleType: ['Leads', 'Partners'], findPeopleGoal: '50 a month' };
  applyOnboardingPrefs(dir, { goals, ...told, primaryGoal: 'find-people' });
  expect(read('USER.md').match(/## Goals\n[^<]*/g)).toEqual([
    '## Goals\n- **Find People:** Leads; Partners; 50 a month\n- **Stay Organized:** no details given\n',
  ]);
  expect(read('SOUL.md')).toContain('- **Primary Goal:** Find People\n');
});

test('preferences have one place in SOUL.md, wherever its markers were left', () => {
  const block = /<!-- onboarding:start -->\n(.*?)<!-- onboarding:end -->/gs;
  applyOnboardingPrefs(dir, { name: 'nobody reads this' });

  writeFileSync(join(dir, 'SOUL.md'), '<!-- onboarding:end -->\nkeep <!-- onboarding:start -->');
  applyOnboardingPrefs(dir, { name: ' ', companyWebsite: ' <acme.com>' });
  applyOnboardingPrefs(dir, { name: 'Ada', companyWebsite: ' <acme.com>' });
  const text = read('SOUL.md');
  expect(text).toMatch(/^<!-- onboarding:end -->\nkeep /);
  expect(text.match(/\*\*Name:\*\* (.*)/g)).toEqual(['**Name:** Ada']);
  expect(text).toContain('- **Company Website:** acme.com\n');
  expect(text.match(block)).toHaveLength(1);
});

test('the agent knows the limits of its outreach, and only those of today', async () => {
  initializeBootstrap(dir, user, data);
  applyOutreachSettings(dir, { emailDailyLimit: 100, workingHoursOnly: true });
  expect(read('USER.md')).toContain('- **Hours:** outreach only from 09:00 to 17:00\n');
  applyOutreachSettings(dir, { emailDailyLimit: 150, workingHoursOnly: false });
  expect(read('USER.md').match(/## Outreach Limits\n[^<]*/g)).toEqual([
    '## Outreach Limits\n- **E-mails a Day:** at most 150\n',
  ]);
});
