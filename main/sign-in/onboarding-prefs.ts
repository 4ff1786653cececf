/*
 * Keeps the onboarding answers as a JSON file in the agent's workspace and reads them back for
 * their user. Writing picks the workspace by user id, while reading uses the current agent's
 * workspace and passes the id along.
 */
import { join } from 'node:path';
import { messageOf } from '../../bridge/shared/message-of';
import type { OnboardingPayload, OnboardingPrefs } from '../../bridge/user';
import { getWorkspaceOf } from '../agent/persona/agent-owner';
import { loadOnboardingPrefs } from '../agent/persona/persona-files';
import { getAgentWorkspaceDir } from '../agent/state-dir';
import { writeJsonFile } from '../shell/write-file';
import { toPrefs } from './onboarding-answers';

/** The answers kept on this machine, unless they are another user's. */
export const loadOwnPrefs = (userId: string | null | undefined): OnboardingPrefs | null =>
  loadOnboardingPrefs(getAgentWorkspaceDir(), userId ?? undefined);

export function writePrefs(prefs: OnboardingPrefs, userId: string): string {
  const path = join(getWorkspaceOf(userId), 'onboarding-prefs.json');
  writeJsonFile(path, prefs);
  return path;
}

/** Keeps the wizard's answers for the agent. Never fails its caller. */
export function persistLocalPreferences(payload: OnboardingPayload, userId: string): void {
  // Finding the workspace is inside the try as well, so a failure there is logged just like a
  // failed write.
  try {
    const path = writePrefs(toPrefs(payload, userId), userId);
    console.log('[UserIPC] Persisted onboarding prefs to', path);
  } catch (error) {
    console.warn('[UserIPC] Failed to persist local prefs (non-fatal):', messageOf(error));
  }
}
