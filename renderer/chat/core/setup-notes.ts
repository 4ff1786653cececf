import { parseJson } from '../../../bridge/shared/json';
import type { OnboardingPayload } from '../../../bridge/user';
import { remember } from '../../app/local-notes';
import { keysOf } from './storage/kept-texts';
import type { KeyValueStore } from './surroundings';

const OWNER = 'tindral_setup_user';
const UNSAVED = 'tindral_wizard_unsaved_';

/** What this machine remembers of the set-up of whoever uses it: marks, answers, waiting lists. */
const OF_ONE_USER =
  /^tindral_(setup_completed|terms_accepted|demo_tour_completed|permissions_setup_completed|onboarding_.+|feature_access|wizard_(?!step$|unsaved_).+)$/;

/** Lets go of all that an earlier user of this machine has left there. */
export function claimNotes(storage: KeyValueStore, userId: string): void {
  if (storage.getItem(OWNER) === userId) return;
  for (const key of keysOf(storage)) if (OF_ONE_USER.test(key)) storage.removeItem(key);
  remember(OWNER, userId, storage);
}

/** A user's answers that their profile has not taken yet. */
export function readUnsaved(storage: KeyValueStore, userId: string): OnboardingPayload | undefined {
  return (parseJson(storage.getItem(UNSAVED + userId)) ?? undefined) as
    | OnboardingPayload
    | undefined;
}

export function noteUnsaved(
  storage: KeyValueStore,
  userId: string,
  answers: OnboardingPayload | undefined,
): void {
  remember(UNSAVED + userId, answers && JSON.stringify(answers), storage);
}
