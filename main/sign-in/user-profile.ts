import type { Done } from '../../bridge/results';
import type { UserProfile } from '../../bridge/user';
import type { AuthService } from './auth-service';

type ProfileRead =
  { profile: UserProfile; error?: undefined } | { profile: null; error: string; notFound: boolean };

/** The code with which the table service says that there is no such row. */
const NO_ROW = 'PGRST116';

export async function readProfile(auth: AuthService, userId: string): Promise<ProfileRead> {
  const { data, error } = await auth
    .getSupabase()
    .from('user_profiles')
    .select('*')
    .eq('user_id', userId)
    .single();
  if (error) return { profile: null, error: error.message, notFound: error.code === NO_ROW };
  return { profile: data as UserProfile };
}

/** The stored row, or null when there is none yet. Fails when it can't be read. */
export async function readStoredProfile(
  auth: AuthService,
  userId: string,
): Promise<UserProfile | null> {
  const read = await readProfile(auth, userId);
  if (!read.profile && !read.notFound) throw new Error(read.error);
  return read.profile;
}

/** Adds one mark to the stored record and leaves the rest of it as it is. */
export function markTabSeen(auth: AuthService, userId: string, tab: string): Promise<Done> {
  return inTurn(async () => {
    const stored = (await readStoredProfile(auth, userId))?.onboarding_data;
    const tabs_seen = { ...stored?.tabs_seen, [tab]: true };
    return auth.upsertUserProfile({ onboarding_data: { ...stored, tabs_seen } }, userId);
  });
}

let last: Promise<unknown> = Promise.resolve();

/** Runs changes that read a profile, change it and write it back one after the other. */
export function inTurn<T>(change: () => Promise<T>): Promise<T> {
  const result = last.then(change);
  last = result.catch(() => {});
  return result;
}
