import type { OnboardingPayload } from '../../../bridge/user';
import type { KeyValueStore } from './surroundings';

const OWNER = 'tindral_setup_user';
const UNSAVED = 'tindral_wizard_unsaved_';

/** What this machine remembers of the set-up of whoever uses it: marks, answers, waiting lists. */
const OF_ONE_USER =
  /^tindral_(setup_completed|terms_accepted|demo_tour_completed|permissions_setup_completed|onboarding_.+|feature_access|wizard_(?!step$|unsaved_).+)$/;

/** Lets go of all that an earlier user of this machine has left there. */
export function claimNotes(storage: KeyValueStore, userId: string): void {
  if (storage.getItem(OWNER) === userId) return;
  const keys = Array.from({ length: storage.length }, (_, index) => storage.key(index) ?? '');
  for (const key of keys) if (OF_ONE_USER.test(key)) storage.removeItem(key);
  note(storage, OWNER, userId);
}

/** Sets a mark, or takes it away. A full storage is no reason to stop. */
export function note(storage: KeyValueStore, key: string, value: string | undefined): void {
  try {
    if (value === undefined) storage.removeItem(key);
    else storage.setItem(key, value);
  } catch (error) {
    console.warn(`[App] Could not note ${key}:`, error);
  }
}

/** A user's answers that their profile has not taken yet. */
export function readUnsaved(storage: KeyValueStore, userId: string): OnboardingPayload | undefined {
  try {
    return JSON.parse(storage.getItem(UNSAVED + userId) ?? 'null') ?? undefined;
  } catch {
    return undefined;
  }
}

export function noteUnsaved(
  storage: KeyValueStore,
  userId: string,
  answers: OnboardingPayload | undefined,
): void {
  note(storage, UNSAVED + userId, answers && JSON.stringify(answers));
}
