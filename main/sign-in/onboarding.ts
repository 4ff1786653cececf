import { isDeepStrictEqual } from 'node:util';
import type { Done } from '../../bridge/results';
import { FAILURES } from '../../bridge/shared/failures';
import { messageOf } from '../../bridge/shared/message-of';
import { within } from '../../bridge/shared/within';
import type {
  OnboardingData,
  OnboardingPayload,
  OnboardingPrefs,
  UserProfile,
} from '../../bridge/user';
import { getWorkspaceOf, isAgentOf } from '../agent/persona/agent-owner';
import { applyOnboardingPrefs, applyOutreachSettings } from '../agent/persona/persona-files';
import { getAgentWorkspaceDir } from '../agent/state-dir';
import { getApiClient, type TindralApiClient } from '../backend/api-client';
import { Subscribers } from '../shell/subscribers';
import { type AuthService, getAuthService } from './auth-service';
import { answersOfProfile, mergeIntoProfile, toPrefs } from './onboarding-answers';
import { loadOwnPrefs, persistLocalPreferences, writePrefs } from './onboarding-prefs';
import { inTurn, readStoredProfile } from './user-profile';

const answersSaved = new Subscribers<[]>('Answers saved');

/** Calls back each time the setup wizard's answers have been kept on this machine. */
export function onAnswersSaved(callback: () => void): void {
  answersSaved.add(callback);
}

/** Saves the setup wizard's answers: in the user's profile, for the agent and in its persona. */
export async function saveOnboardingData(given: OnboardingPayload): Promise<Done> {
  const payload = withPrimaryGoal(given);
  const api = getApiClient();
  const auth = getAuthService();
  if (!api || !auth) return { success: false, error: 'Services not initialized' };
  const userId = auth.getUserId();
  if (!userId) return { success: false, error: FAILURES.noSignIn };
  let answers: OnboardingPrefs = payload;
  try {
    const saved = await inTurn(async () => {
      const profile = finishedProfile(await readStoredProfile(auth, userId), payload);
      answers = answersOfProfile(profile);
      return auth.upsertUserProfile(profile, userId);
    });
    if (!saved.success) {
      console.error('[UserIPC] Supabase profile upsert failed:', saved.error);
      return saved;
    }
    console.log('[UserIPC] Supabase profile updated with onboarding_completed: true');
  } catch (error) {
    console.error('[UserIPC] saveOnboardingData error:', messageOf(error));
    keepForAgent(answers, userId);
    return { success: false, error: messageOf(error) };
  }
  void api.sendWelcomeEmail().then(({ success }) => {
    if (success) console.log('[UserIPC] Welcome email sent');
  });
  keepForAgent(answers, userId);
  return { success: true };
}

/** Whoever has only one goal needs not say which comes first. */
function withPrimaryGoal(payload: OnboardingPayload): OnboardingPayload {
  const { goals } = payload;
  const onlyGoal = goals && (goals.length === 1 ? goals[0] : null);
  return { ...payload, primaryGoal: payload.primaryGoal ?? onlyGoal };
}

function finishedProfile(
  stored: UserProfile | null,
  payload: OnboardingPayload,
): Partial<UserProfile> {
  return {
    ...mergeIntoProfile(stored, payload),
    onboarding_completed: true,
    ...(payload.termsAccepted === true && { terms_accepted_at: new Date().toISOString() }),
  };
}

/** Neither the file nor the persona can fail the wizard. */
function keepForAgent(answers: OnboardingPrefs, userId: string): void {
  // It may have become the next user's; theirs finds the answers in the profile.
  if (!isAgentOf(userId)) return;
  persistLocalPreferences(answers, userId);
  answersSaved.tell();
  try {
    applyOnboardingPrefs(getAgentWorkspaceDir(), answers);
    console.log('[UserIPC] SOUL.md updated from onboarding prefs');
  } catch (error) {
    console.warn('[UserIPC] SOUL.md update failed (non-fatal):', messageOf(error));
  }
}

type PrefsPatch = Partial<OnboardingPrefs> & { outreach_settings?: Record<string, unknown> };

/** Changes some of the answers, here at once and in the profile as soon as the backend takes it. */
export async function updateOnboardingPrefs(patch: PrefsPatch): Promise<void> {
  const auth = getAuthService();
  const api = getApiClient();
  if (!auth || !api) throw new Error('Services not initialized');
  const userId = auth.getUserId();
  if (!userId) throw new Error(FAILURES.noSignIn);
  const { outreach_settings, ...changes } = patch;
  if (outreach_settings) {
    // Only the profile keeps them: what it has not taken is not saved.
    const written = await writeToProfile(auth, api, userId, { outreach_settings });
    if (isAgentOf(userId))
      applyOutreachSettings(getAgentWorkspaceDir(), written.outreach_settings ?? {});
    if (Object.keys(changes).length === 0) return;
  }
  let profileAnswers: OnboardingPrefs | undefined;
  if (!loadOwnPrefs(userId)) {
    // The first change on this machine, or after another user's: the profile knows the rest. Without
    // it the file would say that there is no rest.
    profileAnswers = answersOfProfile(await readStoredProfile(auth, userId));
  }
  // Read only now: another change may have written the file meanwhile.
  const answers = loadOwnPrefs(userId) ?? profileAnswers;
  const given = Object.entries(changes).filter(([, value]) => value !== undefined);
  // The profile may have missed earlier changes. What else this machine keeps may be older than there.
  const unsent = [...new Set([...(answers?.unsent ?? []), ...given.map(([key]) => key)])];
  const prefs = { ...toPrefs({ ...answers, ...Object.fromEntries(given) }, userId), unsent };
  const path = writePrefs(prefs, userId);
  console.log('[UserIPC] updateOnboardingPrefs: wrote', path);
  void syncProfile(auth, api, userId, prefs);
  applyOnboardingPrefs(getWorkspaceOf(userId), prefs);
  console.log('[UserIPC] updateOnboardingPrefs: SOUL.md regenerated');
}

async function syncProfile(
  auth: AuthService,
  api: TindralApiClient,
  userId: string,
  prefs: OnboardingPrefs & { unsent: string[] },
): Promise<void> {
  const changes = Object.entries(prefs).filter(([key]) => prefs.unsent.includes(key));
  try {
    await writeToProfile(auth, api, userId, Object.fromEntries(changes));
    // A later change sends all of these once more.
    if (isDeepStrictEqual(loadOwnPrefs(userId), prefs))
      writePrefs({ ...prefs, unsent: undefined }, userId);
    console.log('[UserIPC] updateOnboardingPrefs: backend profile synced');
  } catch (error) {
    const message = messageOf(error);
    console.warn('[UserIPC] updateOnboardingPrefs: backend sync failed (non-fatal):', message);
  }
}

const underWay = new Set<Promise<unknown>>();

/** Whether all that is being written to the profile now has reached it within the limit. */
export async function profileIsWritten(limitMs: number): Promise<boolean> {
  const ends = await within(Promise.allSettled(underWay), limitMs);
  return ends?.every(({ status }) => status === 'fulfilled') ?? false;
}

/** Writes the given answers over the stored profile; answers with the record as it is then. */
function writeToProfile(
  auth: AuthService,
  api: TindralApiClient,
  userId: string,
  patch: PrefsPatch,
): Promise<OnboardingData> {
  const writing = inTurn(async () => {
    const stored = await readStoredProfile(auth, userId);
    const { referral_source: _, ...columns } = mergeIntoProfile(stored, patch);
    if (patch.outreach_settings) {
      const before = columns.onboarding_data.outreach_settings;
      columns.onboarding_data.outreach_settings = { ...before, ...patch.outreach_settings };
    }
    await api.updateUserProfile(columns);
    return columns.onboarding_data;
  });
  underWay.add(writing);
  const forget = () => underWay.delete(writing);
  writing.then(forget, forget);
  return writing;
}
