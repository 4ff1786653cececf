import type { BridgeApi } from '../../../bridge';
import { TABS, type UserProfile } from '../../../bridge/user';
import { Observable } from './observable';
import type { KeyValueStore } from './surroundings';

const SETUP_COMPLETED = 'tindral_setup_completed';
const OLD_SETUP_COMPLETED = 'tindral_onboarding_complete';
const FORCE_WIZARD = 'tindral_force_wizard';

export interface SetupState {
  isComplete: boolean;
  /** Unknown until the profile was read. */
  isNewUser?: boolean;
}

/** Whether the user still has to set the application up, as this machine and the profile know. */
export class Setup {
  readonly state: Observable<SetupState>;

  constructor(
    private readonly api: BridgeApi,
    private readonly storage: KeyValueStore,
  ) {
    this.state = new Observable<SetupState>({
      isComplete:
        !this.has(FORCE_WIZARD) && (this.has(SETUP_COMPLETED) || this.has(OLD_SETUP_COMPLETED)),
    });
  }

  /** The wizard has finished. */
  complete(): void {
    this.state.set({ ...this.state.value, isComplete: true });
  }

  async readProfile(): Promise<void> {
    if (this.state.value.isNewUser !== undefined) return;
    try {
      const answer = await this.api.user.getProfile();
      if (answer.success) this.follow(answer.profile);
      else if (answer.notFound) this.state.set({ isComplete: false, isNewUser: true });
      else this.leaveAsIs(answer.error);
    } catch (error) {
      this.leaveAsIs(error);
    }
  }

  /** A profile that can't be read says nothing about its user. */
  private leaveAsIs(error: unknown): void {
    console.warn('[App] New user check failed (non-fatal):', error);
    this.state.set({ ...this.state.value, isNewUser: false });
  }

  private follow(profile: UserProfile): void {
    this.mirror('tindral_demo_tour_completed', profile.demo_tour_completed_at);
    this.mirror('tindral_terms_accepted', profile.terms_accepted_at);
    this.mirror('tindral_permissions_setup_completed', profile.permissions_setup_completed_at);
    for (const tab of TABS) {
      if (profile.onboarding_data?.tabs_seen?.[tab] === true) {
        this.mirror(`tindral_onboarding_${tab}_seen`, true);
      }
    }
    const isDone = profile.onboarding_completed && !this.has(FORCE_WIZARD);
    if (isDone) this.mirror(SETUP_COMPLETED, true);
    this.state.set({ isComplete: isDone, isNewUser: !profile.onboarding_completed });
  }

  private mirror(key: string, value: unknown): void {
    try {
      if (value) this.storage.setItem(key, 'true');
      else this.storage.removeItem(key);
    } catch (error) {
      // A full storage says nothing about the user either; the profile is read again next time.
      console.warn(`[App] Could not note ${key}:`, error);
    }
  }

  private has(key: string): boolean {
    return this.storage.getItem(key) !== null;
  }
}
