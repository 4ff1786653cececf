/*
 * Runs Setup against a fake main process, a storage and a clock that moves only when told, then
 * checks the stage it reaches and the keys it leaves behind. A test lays out storage, lets start()
 * build and listen, waits for pending promises with settled() or clock.advance(), and then looks.
 * Storage outlives a single start(), so passing the same one twice plays a restart, and passing
 * another user id plays a change of user.
 */
import { expect, test, vi } from 'vitest';
import type { BridgeApi } from '../../../bridge';
import { FakeClock, settled } from '../../../bridge/shared/clock-fixture';
import { Setup } from './setup';
import { FakeMain, FakeStorage } from './window-fixture';

type Answer = Awaited<ReturnType<BridgeApi['user']['getProfile']>>;

const profile = (fields: object) => ({ success: true, profile: fields }) as Answer;
/**
 * Only notFound makes somebody new. The same failure without it, as in UNREADABLE, says nothing
 * about the user and must not lead to the wizard.
 */
const NEW: Answer = { success: false, profile: null, error: 'No row', notFound: true };
const UNREADABLE: Answer = { success: false, profile: null, error: 'HTTP 500' };

/** The machine of somebody who has used it before, with these marks. */
function machineOf(userId: string, keys: Record<string, string> = {}) {
  const storage = new FakeStorage();
  storage.setItem('tindral_setup_user', userId);
  for (const [key, value] of Object.entries(keys)) storage.setItem(key, value);
  return storage;
}

function start(storage: FakeStorage, answer: Answer, userId = 'ada') {
  const main = new FakeMain();
  // Has to be set before listen(), which asks for the profile at once.
  main.answers.getProfile = async () => answer;
  const clock = new FakeClock();
  const setup = new Setup(main.api, storage, clock, userId);
  // What the constructor concluded from the marks alone, before any profile was asked for.
  const first = setup.state.value.stage;
  const stop = setup.listen();
  return { setup, main, clock, first, stop };
}

const DONE = { tindral_setup_completed: 'true' };
/**
 * Keeps the completed mark, so that its row shows the force winning over both that mark and a
 * finished profile.
 */
const FORCED = { ...DONE, tindral_force_wizard: '1' };

// Columns: title, marks in storage, the profile's answer, the stage before it is read and the
// stage after.
test.each<[string, Record<string, string>, Answer, string, string]>([
  [
    'a finished profile needs no wizard on a new machine',
    {},
    profile({ onboarding_completed: true }),
    'reading',
    'complete',
  ],
  [
    'an unfinished one asks again',
    DONE,
    profile({ onboarding_completed: false }),
    'complete',
    'wizard',
  ],
  ['somebody without a profile is new', {}, NEW, 'reading', 'wizard'],
  ['a profile that can’t be read makes nobody new', {}, UNREADABLE, 'reading', 'unreadable'],
  ['nor does it stop whom this machine knows', DONE, UNREADABLE, 'complete', 'complete'],
  [
    'a forced wizard comes to everybody',
    FORCED,
    profile({ onboarding_completed: true }),
    'reading',
    'wizard',
  ],
])('%s', async (_, keys, answer, first, then) => {
  const { setup, first: found } = start(machineOf('ada', keys), answer);
  expect(found).toBe(first);
  await settled();
  expect(setup.state.value.stage).toBe(then);
});

test('a profile is read again until that works; a user who waits long is told', async () => {
  const { setup, main, clock } = start(new FakeStorage(), UNREADABLE);
  // The first read has failed by now, and the next try is not due before 2_000 ms.
  await clock.advance(1_000);
  // Never settles, so only the notice about a late read can end the 'reading' stage.
  main.answers.getProfile = () => new Promise(() => {});
  setup.retry();
  expect(setup.state.value.stage).toBe('reading');
  // The 15 seconds count from listen(), not from retry(): 1_000 + 14_000 reaches them.
  await clock.advance(14_000);
  expect(setup.state.value.stage).toBe('unreadable');
  main.answers.getProfile = async () => profile({ onboarding_completed: true });
  setup.retry();
  await settled();
  expect(setup.state.value).toEqual({ stage: 'complete', isNewUser: false });
});

test('what the profile remembers is known to this machine', async () => {
  const storage = machineOf('ada', { tindral_terms_accepted: 'true' });
  // A null date takes the terms mark away again. Of the tabs, only those that are listed in TABS
  // and exactly true get a key, so geo and secret leave none.
  start(
    storage,
    profile({
      onboarding_completed: true,
      demo_tour_completed_at: '2030-01-01',
      terms_accepted_at: null,
      onboarding_data: { tabs_seen: { skills: true, geo: false, secret: true } },
    }),
  );
  await settled();
  expect([...storage.entries.keys()].sort()).toEqual([
    'tindral_demo_tour_completed',
    'tindral_onboarding_skills_seen',
    'tindral_setup_completed',
    'tindral_setup_user',
  ]);
});

test('answers that could not be saved are kept, sent again, and nobody is asked twice', async () => {
  const storage = new FakeStorage();
  const day = start(storage, NEW);
  await settled();
  const save = vi.fn().mockResolvedValue({ success: false, error: 'HTTP 500' });
  day.main.answers.saveOnboardingData = save;
  expect(await day.setup.save({ name: 'Ada' })).toBe(false);
  day.setup.complete();
  // The first retry comes after 2_000 * 2 ** 0 ms. The profile is already known, so it only sends
  // the answers again.
  await day.clock.advance(2_000);
  expect(save).toHaveBeenCalledTimes(2);
  day.stop();

  // The profile still knows nobody, but the answers kept in storage count as having answered, so
  // the wizard stays away.
  const next = start(storage, NEW);
  const sent = vi.fn().mockResolvedValue({ success: true });
  next.main.answers.saveOnboardingData = sent;
  await settled();
  expect(next.setup.state.value.stage).toBe('complete');
  expect(sent).toHaveBeenCalledExactlyOnceWith({ name: 'Ada' });
  expect([...storage.entries.keys()].some((key) => key.includes('unsaved'))).toBe(false);
});

test('answers that were left here don’t replace those that the profile has got since', async () => {
  const storage = machineOf('ada', { tindral_wizard_unsaved_ada: '{"name":"Old"}' });
  const { main } = start(storage, profile({ onboarding_completed: true }));
  const save = vi.fn().mockResolvedValue({ success: true });
  main.answers.saveOnboardingData = save;
  // The finished profile drops the kept answers before the sending step looks for them.
  await settled();
  expect(save).not.toHaveBeenCalled();
  expect(storage.entries.has('tindral_wizard_unsaved_ada')).toBe(false);
});

test('the next user of the machine finds nothing of the last, who loses nothing', async () => {
  const storage = machineOf('ada', {
    ...DONE,
    tindral_wizard_name: 'Ada',
    tindral_feature_access: '{}',
    tindral_onboarding_geo_seen: 'true',
    tindral_wizard_unsaved_ada: '{"name":"Ada"}',
    tindral_wizard_step: '3',
    theme: 'dark',
  });
  // Another id than the stored owner clears ada's marks. Her unsaved answers stay under a key that
  // ends in her id, where ben's start doesn't look.
  const { main, setup } = start(storage, NEW, 'ben');
  const save = vi.fn();
  main.answers.saveOnboardingData = save;
  await settled();
  expect(save).not.toHaveBeenCalled();
  expect(setup.state.value.stage).toBe('wizard');
  expect([...storage.entries.keys()].sort()).toEqual([
    'theme',
    'tindral_setup_user',
    'tindral_wizard_step',
    'tindral_wizard_unsaved_ada',
  ]);
});
