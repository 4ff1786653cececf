/*
 * Answers the page's requests about the signed-in user: the profile, the onboarding answers and
 * the ICP profiles. Where a handler needs the auth service or the API client it asks for it at
 * each call, so registering may come before either exists, and a missing one is answered as a
 * failure. Replies that carry data are built in the handler's own try block, so a failure still
 * has its data field, null or empty. Changes made here go through `answer`, which names the
 * channel in the log. Writes to the profile row take turns through `inTurn`.
 */
import type { Done } from '../../bridge/results';
import { FAILURES } from '../../bridge/shared/failures';
import { messageOf } from '../../bridge/shared/message-of';
import { TABS, type UserProfile } from '../../bridge/user';
import { applyOnboardingPrefs } from '../agent/persona/persona-files';
import { getAgentWorkspaceDir } from '../agent/state-dir';
import { getApiClient } from '../backend/api-client';
import { handle } from '../shell/channels';
import { outcomeOf } from '../shell/outcome';
import { getAuthService } from './auth-service';
import { saveOnboardingData, updateOnboardingPrefs } from './onboarding';
import { loadOwnPrefs } from './onboarding-prefs';
import { inTurn, markTabSeen, readProfile } from './user-profile';

const NO_SERVICE = 'Auth service not initialized';

export function registerUserChannels(): void {
  handle('user:getProfile', async () => {
    // `as const` keeps `success` the literal false, so the type of a reply tells a failure from a
    // success.
    const failure = (error: string) => ({ success: false, profile: null, error }) as const;
    try {
      const auth = getAuthService();
      if (!auth) return failure(NO_SERVICE);
      const user = await auth.getUser();
      if (!user?.id) return failure(FAILURES.noSignIn);
      const read = await readProfile(auth, user.id);
      if (read.profile) return { success: true, profile: read.profile };
      // A failed read is returned, not thrown. `notFound` goes along so that the page can tell a
      // user who has no row yet from a read that went wrong; the other failures of this handler
      // don't carry it.
      console.error('[UserIPC] getProfile Supabase error:', read.error);
      return { ...failure(read.error), notFound: read.notFound };
    } catch (error) {
      console.error('[UserIPC] getProfile error:', messageOf(error));
      return failure(messageOf(error));
    }
  });

  handle('user:updateProfile', (data) =>
    answer('updateProfile', async () => {
      const auth = getAuthService();
      if (!auth) return refused(NO_SERVICE);
      // The id is taken before the wait, so a change stays with the user who was signed in when
      // the page asked. The turn itself keeps this write from landing between the read and the
      // write of a `markTabSeen`.
      const userId = auth.getUserId();
      return inTurn(() => auth.upsertUserProfile(changeable(data), userId));
    }),
  );

  handle('user:setTabSeen', (tab) =>
    answer('setTabSeen', async () => {
      const auth = getAuthService();
      if (!auth) return refused(NO_SERVICE);
      // The tab becomes a key in the stored `tabs_seen`, so a name outside `TABS` must not get
      // that far.
      if (!TABS.includes(tab)) return refused(`Invalid tab: ${tab}`);
      const userId = auth.getUserId();
      if (!userId) return refused(FAILURES.noSignIn);
      // It takes its own turn. Wrapped in another `inTurn` here, it would wait for the very change
      // that waits for it, and neither would end.
      return markTabSeen(auth, userId, tab);
    }),
  );

  handle('user:saveOnboardingData', saveOnboardingData);

  handle('user:updateOnboardingPrefs', (patch) =>
    answer('updateOnboardingPrefs', async () => {
      await updateOnboardingPrefs(patch);
      return { success: true };
    }),
  );

  handle('user:getOnboardingPrefs', async () => {
    try {
      // Without a service the id is undefined and the read is still tried. Whatever it yields
      // counts as a success here, whereas `user:applyOnboardingPrefs` refuses when there are no
      // prefs.
      return { success: true, prefs: loadOwnPrefs(getAuthService()?.getUserId()) };
    } catch (error) {
      console.error('[UserIPC] getOnboardingPrefs error:', messageOf(error));
      return { success: false, prefs: null, error: messageOf(error) };
    }
  });

  handle('user:applyOnboardingPrefs', () =>
    answer('applyOnboardingPrefs', async () => {
      const prefs = loadOwnPrefs(getAuthService()?.getUserId());
      if (!prefs) return refused('No onboarding-prefs.json found');
      applyOnboardingPrefs(getAgentWorkspaceDir(), prefs);
      console.log('[UserIPC] SOUL.md re-applied from onboarding prefs');
      return { success: true };
    }),
  );

  handle('user:getIcpProfiles', async () => {
    try {
      const client = getApiClient();
      if (!client) return { success: false, profiles: [], error: 'API client not initialized' };
      const { icp_profiles } = await client.getUserProfileComplete();
      // The page gets a list even when the backend's reply leaves the field out or null.
      return { success: true, profiles: icp_profiles ?? [] };
    } catch (error) {
      console.error('[UserIPC] getIcpProfiles error:', messageOf(error));
      return { success: false, profiles: [], error: messageOf(error) };
    }
  });
}

function answer(channel: string, work: () => Promise<Done>): Promise<Done> {
  return outcomeOf(work, (reason) => console.error(`[UserIPC] ${channel} error:`, reason));
}

/** An expected refusal: it is answered, but is no matter for the log. */
const refused = (error: string): Done => ({ success: false, error });

/** The few columns that the page may change by itself, each with a value that fits. */
export function changeable(data: Partial<UserProfile>): Partial<UserProfile> {
  // Null passes, so a time can be cleared. A string has to be one that `Date.parse` can read:
  // "soon" is dropped.
  const isTime = (value: unknown) =>
    value === null || (typeof value === 'string' && !Number.isNaN(Date.parse(value)));
  // The limit counts UTF-16 units, so an emoji may take two or more of the 255.
  const isName = (value: unknown) =>
    value === null || (typeof value === 'string' && value.length <= 255);
  const columns: Partial<Record<keyof UserProfile, (value: unknown) => boolean>> = {
    demo_tour_completed_at: isTime,
    terms_accepted_at: isTime,
    permissions_setup_completed_at: isTime,
    display_name: isName,
  };
  // The walk goes over the permitted columns, not over the data, so a foreign key can't slip
  // through. A column that was not sent reads as undefined, fits no check and stays out of the
  // write instead of blanking what is stored. `{ display_name: 'A', terms_accepted_at: 'x',
  // user_id: '1' }` comes out as `{ display_name: 'A' }`.
  return Object.fromEntries(
    Object.entries(columns)
      .filter(([column, fits]) => fits(data[column as keyof UserProfile]))
      .map(([column]) => [column, data[column as keyof UserProfile]]),
  );
}
