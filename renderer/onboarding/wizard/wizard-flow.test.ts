/*
 * Drives WizardFlow without any rendering, with a fake clock and a storage made from a Map, and
 * checks the payload and the URL check alongside. Most tests call begin, act on the flow and read
 * its state anew through see and step. Time moves only when a test advances the clock, so the
 * limits can be checked to the millisecond.
 */
import { expect, test } from 'vitest';
import { FakeClock } from '../../../bridge/shared/clock-fixture';
import { NO_ANSWERS, toPayload } from './answers';
import { canContinue, isValidUrl, STEPS, WizardFlow } from './wizard-flow';

/**
 * The options are spread last, so a test's isNewUser replaces the default of true. The flow is
 * already started on return, which means stored values must be passed in and not set afterwards.
 */
function begin(options: { isNewUser?: boolean; firstName?: string; stored?: object } = {}) {
  const stored = new Map<string, string>(Object.entries(options.stored ?? {}));
  const storage = {
    getItem: (key: string) => stored.get(key) ?? null,
    setItem: (key: string, value: string) => void stored.set(key, value),
    removeItem: (key: string) => void stored.delete(key),
  };
  const clock = new FakeClock();
  const flow = new WizardFlow({ clock, storage, isNewUser: true, ...options });
  flow.start();
  // A function, because each change may put a new state in place; a value taken once would go
  // stale.
  const see = () => flow.state.value;
  return { flow, clock, stored, see, step: () => STEPS[see().position]!.id };
}

test('the welcome gives way to its form, which asks one thing after the other', async () => {
  const { flow, clock, see, step } = begin();
  // The form is due at exactly 2,400 ms: one millisecond earlier the splash is still morphing.
  await clock.advance(2_399);
  expect(see().phase).toBe('morphing');
  await clock.advance(1);
  expect(see()).toMatchObject({ phase: 'form', welcomeLevel: 0 });
  // A blank name reveals nothing, while a single character, such as a Chinese one, is a full name
  // and opens the next question.
  flow.change({ name: ' ' });
  expect(see().welcomeLevel).toBe(0);
  flow.change({ name: '明' });
  expect(see().welcomeLevel).toBe(1);
  // Emptying the name doesn't take back what was revealed; the level still climbs to 2 with time.
  flow.change({ name: '' });
  await clock.advance(1_000);
  expect(see().welcomeLevel).toBe(2);
  // Refused, as the terms aren't accepted yet.
  flow.next();
  expect(step()).toBe('welcome');
  flow.acceptTerms(true);
  expect(canContinue(see())).toBe(true);
  flow.next();
  expect(step()).toBe('about-you');
  flow.back();
  // Going back leads to the form and not to the splash, with the acceptance kept.
  expect(see()).toMatchObject({ phase: 'form', welcomeLevel: 2, termsAccepted: true });
});

test('whoever doesn’t want the welcome has the form at once, with the name of the account', async () => {
  const { flow, clock, see } = begin({ firstName: 'Ada' });
  flow.skipSplash();
  await clock.advance(150);
  expect(see()).toMatchObject({ phase: 'form', welcomeLevel: 1, answers: { name: 'Ada' } });
  // Goes well past the splash's usual 2,400 ms, to show that nothing left over from it changes the
  // phase later.
  await clock.advance(5_000);
  expect(see().phase).toBe('form');
});

test('a role and a website are needed; the rest can be skipped', () => {
  const { flow, see, step } = begin({ stored: { tindral_wizard_step: '1' } });
  // Tries to go on and expects to stay on the step, with the reason in missing.
  const nextIsRefusedFor = (missing: string) => {
    flow.next();
    expect([step(), see().missing]).toEqual(['about-you', missing]);
  };
  nextIsRefusedFor('role');
  flow.change({ role: 'Sales' });
  expect(see()).toMatchObject({ missing: null, aboutLevel: 1 });
  flow.change({ companyWebsite: ' ' });
  nextIsRefusedFor('website');
  flow.change({ companyWebsite: 'larkfield' });
  nextIsRefusedFor('valid-website');
  flow.change({ companyWebsite: 'larkfield.example' });
  flow.next();
  expect(step()).toBe('goals');
  // Goals may be skipped, and connecting accounts may be passed with nothing connected. Skipping
  // the last step ends the wizard, yet position stays at 4, the last index.
  flow.skip();
  flow.next();
  expect(step()).toBe('system-permissions');
  flow.skip();
  expect(see()).toMatchObject({ isCelebrating: true, position: 4 });
});

const KNOWN = { tindral_terms_accepted: 'true', tindral_wizard_name: 'Ada' };

// Each row gives the options, the first step and the storage keys left after the start. Steps
// count from 0, so '3' is the fourth; it is used up on reading, while '7', beyond the end, is
// ignored and left. Known name and terms let only a user who isn't new pass the welcome.
test.each([
  [{ stored: { tindral_wizard_step: '3' } }, 'connect-accounts', []],
  [{ stored: { tindral_wizard_step: '7' } }, 'welcome', ['tindral_wizard_step']],
  [{ stored: KNOWN, isNewUser: false }, 'about-you', Object.keys(KNOWN)],
  [{ stored: KNOWN, isNewUser: true }, 'welcome', Object.keys(KNOWN)],
])('with %j the wizard begins at "%s"', (options, first, left) => {
  const { step, stored } = begin(options);
  expect(step()).toBe(first);
  expect([...stored.keys()]).toEqual(left);
});

// Case, outer spaces and a missing scheme are forgiven; a host without a dot, a bare scheme or a
// space within is not.
test.each([
  ['larkfield.example', true],
  [' HTTPS://larkfield.example/about ', true],
  ['larkfield', false],
  ['https://', false],
  ['lark field.example', false],
])('"%s" as a website: %s', (text, isValid) => {
  expect(isValidUrl(text)).toBe(isValid);
});

test('what was left open is sent as null, and a name that is missing takes none away', () => {
  const answers = { ...NO_ANSWERS, role: 'Sales', goals: ['research' as const] };
  const payload = toPayload(answers, true);
  expect(payload).toMatchObject({
    role: 'Sales',
    companyWebsite: null,
    goals: ['research'],
    findPeopleType: null,
    termsAccepted: true,
    selectedSkills: ['tindral-morning-briefing', 'tindral-campaigns'],
  });
  // Checked apart because toMatchObject ignores additional keys: name has to be absent, not null
  // like the other open answers.
  expect(payload).not.toHaveProperty('name');
});
