import type { BridgeApi } from '../../bridge';
import type { Done } from '../../bridge/results';
import { BackendRefusal } from '../../bridge/shared/backend-refusal';
import type { UserProfile } from '../../bridge/user';

/** A failure that came over the bridge, as the error that it was. */
export function errorOf({ error, status }: { error?: string; status?: number }): Error {
  return status ? new BackendRefusal(status, error) : new Error(error || 'Request failed');
}

/** What the main process has refused becomes an error, for whoever handles those. */
export async function accepted<Answer extends Done>(asked: Answer | Promise<Answer>) {
  const answer = await asked;
  if (!answer.success) throw errorOf(answer);
  return answer as Extract<Answer, { success: true }>;
}

/** The user's profile; nothing when they have none. Fails when that can't be told. */
export async function loadProfile(
  user: Pick<BridgeApi['user'], 'getProfile'> = window.api.user,
): Promise<UserProfile | undefined> {
  const answer = await user.getProfile();
  if (!answer.success && !answer.notFound) throw new Error(answer.error);
  return answer.success ? answer.profile : undefined;
}
