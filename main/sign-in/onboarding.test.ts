import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { dialog } from 'electron';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { newFolder } from '../../bridge/shared/folder-fixture';
import { DEMO_USER, type Services, startServices } from '../../standins/services';
import { giveAgentTo } from '../agent/give-agent';
import { getAgentWorkspaceDir } from '../agent/state-dir';
import { createApiClient } from '../backend/api-client';
import { type AuthService, createAuthService } from './auth-service';
import { registerSignInChannels } from './channels';
import { profileIsWritten, saveOnboardingData, updateOnboardingPrefs } from './onboarding';
import { loadOwnPrefs, persistLocalPreferences } from './onboarding-prefs';
import { changeable } from './user-channels';
import { inTurn, markTabSeen, readProfile } from './user-profile';

const handlers = new Map<string, () => unknown>();
vi.mock('../shell/channels', async (load) => ({
  ...(await load<object>()),
  // The map is touched only when a channel is registered, so it does no harm that vitest lifts the
  // mock above the map's declaration.
  handle: (channel: string, handler: () => unknown) => handlers.set(channel, handler),
}));

let home: string;
let services: Services;
let requests: string[];
let auth: AuthService;
const readPrefs = () =>
  JSON.parse(readFileSync(join(getAgentWorkspaceDir(), 'onboarding-prefs.json'), 'utf8'));

beforeEach(async () => {
  home = newFolder('home');
  vi.stubEnv('HOME', home);
  requests = [];
  services = await startServices({ log: (line) => requests.push(line) });
  createApiClient(services.apiUrl);
  // A store that keeps nothing: the sign-in lives in memory alone, and no encryption has to be
  // available.
  const store = {
    persistSession: () => {},
    getStoredSession: () => null,
    clearStoredSession: () => {},
  };
  auth = createAuthService(services.supabaseUrl, services.anonKey, { store });
});
afterEach(async () => {
  await services.close();
  vi.unstubAllEnvs();
});

async function signInDemo() {
  // Signing in is not enough: saveOnboardingData keeps answers in the agent's folder only while
  // the agent belongs to that user.
  await giveAgentTo((await auth.login(DEMO_USER.email, DEMO_USER.password)).user!);
}

/** Signs in somebody who has no profile yet. */
async function signInNew(email: string) {
  await auth.signup(email, 'long enough');
  // The code is read from the services' log. The last match counts, because a test may sign up
  // several users and older codes stay in the list.
  const code = /code is (\d{6})/.exec(requests.findLast((line) => line.includes('code is'))!)![1]!;
  await giveAgentTo((await auth.verifyOtp(email, code)).user!);
}

/** The stored row, once the changes that are under way have been written. */
async function storedProfile() {
  const user = await auth.getUser();
  // updateOnboardingPrefs does not wait for its profile sync, so a direct read could overtake the
  // write.
  return inTurn(() => readProfile(auth, user!.id));
}

test("the wizard's answers finish a new user's profile", async () => {
  await signInNew('ada@example.com');
  expect(await storedProfile()).toMatchObject({ profile: null, notFound: true });
  expect(await saveOnboardingData({ name: 'Ada', goals: ['research'] })).toEqual({ success: true });

  const { profile } = await storedProfile();
  expect(profile).toMatchObject({
    display_name: 'Ada',
    primary_goal: 'research',
    onboarding_completed: true,
    terms_accepted_at: null,
    onboarding_data: {
      preferences: { autonomy_level: 'balanced' },
      goals: ['research'],
      selected_skills: null,
      goal_followups: { outreach: { channels: null, goal: null } },
      icp: { titles: null },
    },
  });
  expect(readPrefs()).toMatchObject({
    name: 'Ada',
    role: null,
    primaryGoal: 'research',
    autonomyLevel: 'balanced',
    selectedSkills: [],
    savedAt: expect.any(String),
  });

  // With two goals and no primary one given, primaryGoal becomes null and replaces the stored
  // 'research'. The name is left out of the payload, so 'Ada' stays.
  await saveOnboardingData({ goals: ['research', 'outreach'], termsAccepted: true });
  expect((await storedProfile()).profile).toMatchObject({
    display_name: 'Ada',
    primary_goal: null,
    terms_accepted_at: expect.any(String),
  });
});

test('a change leaves the rest of the profile as it is', async () => {
  await signInDemo();
  const before = (await storedProfile()).profile!;
  const userId = before.user_id;
  // Both calls change the same tabs_seen object. If both read the row before either wrote, the
  // later write would drop the other's tab.
  await Promise.all([markTabSeen(auth, userId, 'geo'), markTabSeen(auth, userId, 'skills')]);
  // Outreach settings merge key by key: the limit of 20 has to survive the next call, which names
  // only workingHoursOnly.
  await updateOnboardingPrefs({ outreach_settings: { emailDailyLimit: 20 } });
  await updateOnboardingPrefs({ outreach_settings: { workingHoursOnly: true } });
  // Null is an answer and clears the role; only undefined counts as not given.
  await updateOnboardingPrefs({ autonomyLevel: 'independent', role: null });
  expect((await storedProfile()).profile).toEqual({
    ...before,
    role: null,
    onboarding_data: {
      ...before.onboarding_data,
      preferences: { autonomy_level: 'independent' },
      tabs_seen: { geo: true, skills: true },
      outreach_settings: { emailDailyLimit: 20, workingHoursOnly: true },
    },
  });
  // This machine had no answers yet: the profile gave those that did not change.
  expect(readPrefs()).toMatchObject({ name: before.display_name, autonomyLevel: 'independent' });
  // The settings are split off before the file is written, since only the profile keeps them.
  expect(readPrefs()).not.toHaveProperty('outreach_settings');
});

test('limits that the profile does not take are not saved', async () => {
  await signInDemo();
  services.faults.add({ kind: 'server-error', path: '/api/v1/users/profile', count: 1 });
  const change = () => updateOnboardingPrefs({ outreach_settings: { emailDailyLimit: 20 } });
  // A change of outreach settings waits for the profile, so the one failing request reaches the
  // caller. The same call succeeds once the fault is used up.
  await expect(change()).rejects.toThrow();
  await change();
  expect((await storedProfile()).profile?.onboarding_data?.outreach_settings).toEqual({
    emailDailyLimit: 20,
  });
  // They are saved also while the agent is still somebody else's.
  await giveAgentTo({ id: 'ben', email: 'ben@example.com' });
  await change();
});

test('an answer that the profile has missed reaches it with the next one', async () => {
  await signInDemo();
  services.faults.add({ kind: 'server-error', path: '/api/v1/users/profile', count: 1 });
  // This resolves although the backend fails: the sync only logs the error, and both keys stay
  // listed as unsent in the local file.
  await updateOnboardingPrefs({ role: 'Founder', companyWebsite: null });
  expect((await storedProfile()).profile).toMatchObject({
    role: expect.not.stringMatching('Founder'),
    company_website: expect.any(String),
  });
  // Sends role and companyWebsite along with the new answer, then empties the unsent list.
  await updateOnboardingPrefs({ autonomyLevel: 'independent' });
  expect((await storedProfile()).profile).toMatchObject({ role: 'Founder', company_website: null });
  // Once there, it gives way to what another machine says.
  await auth.upsertUserProfile({ role: 'Consultant' }, (await auth.getUser())!.id);
  // Only the name is sent now. Were role still listed as unsent, 'Founder' would overwrite
  // 'Consultant'.
  await updateOnboardingPrefs({ name: 'Maya' });
  expect((await storedProfile()).profile?.role).toBe('Consultant');
});

test('a change takes nothing from the profile that this machine does not know', async () => {
  await signInDemo();
  await updateOnboardingPrefs({ autonomyLevel: 'ask-first' });
  // The file is rewritten from the merged profile, not from the payload, which says nothing of
  // autonomy.
  await saveOnboardingData({ name: 'Maya' });
  expect(readPrefs()).toMatchObject({ autonomyLevel: 'ask-first' });
  const before = (await storedProfile()).profile!;
  expect(before.onboarding_data?.icp?.titles).toBeTruthy();
  // An older version kept the wizard's answers alone, and defaults for the others.
  persistLocalPreferences({ name: 'Maya' }, before.user_id);
  // Only the role may be sent. Sending the whole file would put its defaults over the stored icp
  // titles.
  await updateOnboardingPrefs({ role: null });
  expect((await storedProfile()).profile).toEqual({ ...before, role: null });
});

test('whoever waits for what is being saved learns whether it was, in time', async () => {
  await signInDemo();
  const path = '/api/v1/users/profile';
  // With outreach settings the write is registered before the call first waits, so
  // profileIsWritten sees it at once. Other answers may need a profile read first.
  const change = () => {
    const settings = { outreach_settings: { emailDailyLimit: 20 } };
    // Nobody awaits this call, so its failure is caught here to keep it from surfacing as an
    // unhandled rejection.
    updateOnboardingPrefs(settings).catch(() => {});
  };
  // With nothing under way there is nothing that could have failed, so even a limit of 0 gives
  // true.
  expect(await profileIsWritten(0)).toBe(true);
  services.faults.add({ kind: 'slow', path, delayMs: 300, count: 2 });
  change();
  expect(await profileIsWritten(5_000)).toBe(true);
  change();
  // The write takes at least 300 ms and the limit is 10, so the wait ends without an answer, which
  // counts as not written.
  expect(await profileIsWritten(10)).toBe(false);
  // Waits out the slow write, so that the next fault meets the new change.
  await storedProfile();
  services.faults.add({ kind: 'server-error', path, count: 1 });
  change();
  expect(await profileIsWritten(5_000)).toBe(false);
  // A write leaves the set once it has ended, even by failing, so the earlier failure is not
  // reported twice.
  expect(await profileIsWritten(0)).toBe(true);
});

test('what is being saved at a sign-out still is; what fails is told', async () => {
  registerSignInChannels();
  const tell = vi.spyOn(dialog, 'showMessageBox').mockResolvedValue({} as never);
  const path = '/api/v1/users/profile';
  const signOutAfter = async (role: string) => {
    await signInDemo();
    // Returns while the sync is still under way, so the sign-out below begins before the profile
    // has the role.
    await updateOnboardingPrefs({ role });
    await handlers.get('auth:logout')!();
  };
  services.faults.add({ kind: 'slow', path, delayMs: 300, count: 1 });
  await signOutAfter('Founder');
  expect(tell).not.toHaveBeenCalled();
  await signInDemo();
  expect((await storedProfile()).profile?.role).toBe('Founder');
  services.faults.add({ kind: 'server-error', path, count: 1 });
  await signOutAfter('Consultant');
  expect(tell).toHaveBeenCalledOnce();
});

test("another user's answers stay theirs", async () => {
  await signInDemo();
  await updateOnboardingPrefs({ name: 'Maya' });
  await storedProfile();
  // The agent with its files may be handed over only later.
  expect(loadOwnPrefs('ada')).toBeNull();
  await signInNew('ada@example.com');
  const ada = await auth.getUser();
  expect(loadOwnPrefs(ada!.id)).toBeNull();
  await updateOnboardingPrefs({ role: 'Founder' });
  expect((await storedProfile()).profile).toMatchObject({ display_name: null, role: 'Founder' });
  expect(readPrefs()).toMatchObject({ name: null, role: 'Founder', userId: ada!.id });
});

test('first changes that overlap are all kept on this machine', async () => {
  await signInDemo();
  // Neither call finds a local file, so both read the profile first. Each looks at the file again
  // afterwards; otherwise the second would write over the first one's answer.
  await Promise.all([
    updateOnboardingPrefs({ name: 'Maya' }),
    updateOnboardingPrefs({ role: 'Founder' }),
  ]);
  await storedProfile();
  expect(readPrefs()).toMatchObject({ name: 'Maya', role: 'Founder' });
});

test('a change worked out for one user is not written into the profile of the next', async () => {
  await signInDemo();
  const { id } = (await auth.getUser())!;
  await signInNew('ada@example.com');
  await saveOnboardingData({ name: 'Ada', goals: ['research'] });
  const before = await storedProfile();
  expect(await markTabSeen(auth, id, 'geo')).toMatchObject({ success: false });
  expect(await storedProfile()).toEqual(before);

  await signInDemo();
  // Table reads take half a second until the faults are cleared, so the three changes are still
  // under way when the next user signs in.
  services.faults.add({ kind: 'slow', path: '/rest/v1/*', delayMs: 500 });
  const begun = [
    updateOnboardingPrefs({ outreach_settings: { emailDailyLimit: 54321 } }),
    updateOnboardingPrefs({ role: 'Theirs' }),
    saveOnboardingData({ name: 'Theirs' }),
  ];
  await signInNew('ben@example.com');
  services.faults.clear();
  // Changes cut off by the switch may fail; what matters is that none lands in the new user's row.
  await Promise.allSettled(begun);
  expect(await storedProfile()).toMatchObject({ notFound: true });

  // Their profile may have been the last to know them.
  vi.spyOn(auth, 'upsertUserProfile').mockImplementationOnce(async () => {
    // Switches users after the profile has taken the answers but before they are kept for the
    // agent, which by then is somebody else's.
    await signInNew('cleo@example.com');
    return { success: true };
  });
  await saveOnboardingData({ name: 'Theirs' });
  const files = readdirSync(getAgentWorkspaceDir());
  // Proves that persona files exist, so the loop below can't pass by finding an empty folder.
  expect(files).toContain('USER.md');
  for (const file of files) {
    expect(readFileSync(join(getAgentWorkspaceDir(), file), 'utf8')).not.toMatch(/Theirs|54321/);
  }
});

test('nothing is written over a profile that can not be read', async () => {
  await signInDemo();
  const before = await storedProfile();
  // A failed read must not pass for a missing profile, or the wizard's answers would be merged
  // into nothing and replace the row.
  services.faults.add({ kind: 'server-error', path: '/rest/v1/*', count: 1 });
  const saved = await saveOnboardingData({ name: 'Somebody' });
  expect(saved).toMatchObject({ success: false });
  services.faults.add({ kind: 'server-error', path: '/rest/v1/*', count: 1 });
  await signInNew('ada@example.com');
  // A new user has no local answers, so the profile has to be read first, and that failure reaches
  // the caller.
  await expect(updateOnboardingPrefs({ role: 'Founder' })).rejects.toThrow();
  await signInDemo();
  expect(await storedProfile()).toEqual(before);
  const full = { success: false, error: 'Disk full' };
  // Here the failure is returned rather than thrown, and has to come back unchanged.
  vi.spyOn(auth, 'upsertUserProfile').mockResolvedValueOnce(full);
  expect(await saveOnboardingData({ name: 'Somebody' })).toEqual(full);
});

test('the page changes only the columns that are its own, to values that fit', () => {
  // One entry for each ground: a name that is too long, a column that isn't the page's, and a text
  // that is no date.
  const dropped = {
    display_name: 'x'.repeat(256),
    onboarding_completed: true,
    terms_accepted_at: 'soon',
  };
  expect(changeable(dropped)).toEqual({});
  const kept = { demo_tour_completed_at: null, display_name: 'Ada' };
  expect(changeable(kept)).toEqual(kept);
});
