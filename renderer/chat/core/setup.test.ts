import { expect, test } from 'vitest';
import type { BridgeApi } from '../../../bridge';
import { Setup } from './setup';
import { FakeMain, FakeStorage } from './test-window';

type Answer = Awaited<ReturnType<BridgeApi['user']['getProfile']>>;

const profile = (fields: object) => ({ success: true, profile: fields }) as Answer;
const failure = (more?: object): Answer => ({
  success: false,
  profile: null,
  error: 'HTTP 500',
  ...more,
});

test.each<[string, string[], Answer, { isComplete: boolean; isNewUser: boolean }]>([
  [
    'an unfinished profile asks for setup again',
    ['tindral_setup_completed'],
    profile({ onboarding_completed: false }),
    { isComplete: false, isNewUser: true },
  ],
  [
    'a finished one needs none on a new machine',
    [],
    profile({ onboarding_completed: true }),
    { isComplete: true, isNewUser: false },
  ],
  [
    'a forced wizard stays',
    ['tindral_force_wizard', 'tindral_setup_completed'],
    profile({ onboarding_completed: true }),
    { isComplete: false, isNewUser: false },
  ],
  [
    'no profile means a new user',
    ['tindral_setup_completed'],
    failure({ notFound: true }),
    { isComplete: false, isNewUser: true },
  ],
  [
    'a profile that can’t be read changes nothing',
    ['tindral_setup_completed'],
    failure(),
    { isComplete: true, isNewUser: false },
  ],
])('%s', async (_, keys, answer, expected) => {
  const storage = new FakeStorage();
  for (const key of keys) storage.setItem(key, 'true');
  const main = new FakeMain();
  main.answers.getProfile = async () => answer;
  const setup = new Setup(main.api, storage);
  await setup.readProfile();
  expect(setup.state.value).toEqual(expected);
});

test('what the profile remembers is known to this machine', async () => {
  const storage = new FakeStorage();
  storage.setItem('tindral_terms_accepted', 'true');
  const main = new FakeMain();
  main.answers.getProfile = async () =>
    profile({
      onboarding_completed: true,
      demo_tour_completed_at: '2030-01-01',
      terms_accepted_at: null,
      onboarding_data: { tabs_seen: { skills: true, geo: false, secret: true } },
    });
  await new Setup(main.api, storage).readProfile();
  expect([...storage.entries.keys()].sort()).toEqual([
    'tindral_demo_tour_completed',
    'tindral_onboarding_skills_seen',
    'tindral_setup_completed',
  ]);
});
