import type { BridgeApi } from '../../../bridge';
import { messageOf } from '../../../bridge/shared/message-of';
import { type OnboardingPayload, TABS, type UserProfile } from '../../../bridge/user';
import { accepted, loadProfile } from '../../app/answers';
import { remember } from '../../app/local-notes';
import { Observable } from '../../app/observable';
import { claimNotes, noteUnsaved, readUnsaved } from './setup-notes';
import type { Clock, KeyValueStore } from './surroundings';

const SETUP_COMPLETED = 'tindral_setup_completed';
const OLD_SETUP_COMPLETED = 'tindral_onboarding_complete';
const FORCE_WIZARD = 'tindral_force_wizard';

/** What reading a profile may take before the user is told. */
const READ_IS_LATE_MS = 15_000;

export interface SetupState {
  /**
   * Only a user who is known to be new meets the wizard: until the profile tells, this machine's
   * memory counts, and without one there is nothing to show yet.
   */
  stage: 'reading' | 'unreadable' | 'wizard' | 'complete';
  /** Unknown until the profile was read. */
  isNewUser?: boolean;
}

/** Whether the user still has to set the application up, as this machine and the profile know. */
export class Setup {
  readonly state: Observable<SetupState>;
  private round = {};
  private cancelNext = () => {};

  constructor(
    private readonly api: BridgeApi,
    private readonly storage: KeyValueStore,
    private readonly clock: Clock,
    private readonly userId: string,
  ) {
    claimNotes(storage, userId);
    const isKnown =
      !this.has(FORCE_WIZARD) && (this.has(SETUP_COMPLETED) || this.has(OLD_SETUP_COMPLETED));
    this.state = new Observable<SetupState>({ stage: isKnown ? 'complete' : 'reading' });
  }

  /** Reads the profile, and sends it the answers that it lacks, until both have worked. */
  listen(): () => void {
    const cancelNotice = this.clock.after(READ_IS_LATE_MS, () => this.tellUnreadable());
    void this.catchUp();
    return () => {
      cancelNotice();
      this.rest();
    };
  }

  /** The user doesn't want to wait for the next try. */
  retry(): void {
    if (this.state.value.stage === 'unreadable') this.change({ stage: 'reading' });
    void this.catchUp();
  }

  /**
   * Sends the wizard's answers to the profile. They are kept here until it has taken them, and sent
   * again from time to time, also after a restart.
   */
  async save(answers: OnboardingPayload): Promise<boolean> {
    noteUnsaved(this.storage, this.userId, answers);
    this.rest();
    const isSaved = await this.sendUnsaved();
    if (!isSaved) this.catchUpLater(0);
    return isSaved;
  }

  /** The wizard has finished. */
  complete(): void {
    remember(SETUP_COMPLETED, 'true', this.storage);
    this.change({ stage: 'complete' });
  }

  private async catchUp(failures = 0): Promise<void> {
    this.rest();
    const { round } = this;
    const isDone = (await this.readProfile()) && (await this.sendUnsaved());
    if (!isDone && round === this.round) this.catchUpLater(failures);
  }

  private catchUpLater(failures: number): void {
    const delay = Math.min(2_000 * 2 ** failures, 60_000);
    this.cancelNext = this.clock.after(delay, () => void this.catchUp(failures + 1));
  }

  private rest(): void {
    this.round = {};
    this.cancelNext();
  }

  private async readProfile(): Promise<boolean> {
    if (this.state.value.isNewUser !== undefined) return true;
    try {
      this.follow(await loadProfile(this.api.user));
      return true;
    } catch (error) {
      // Says nothing about its user.
      console.warn('[App] New user check failed (non-fatal):', messageOf(error));
      this.tellUnreadable();
      return false;
    }
  }

  private async sendUnsaved(): Promise<boolean> {
    const answers = readUnsaved(this.storage, this.userId);
    if (!answers) return true;
    try {
      await accepted(this.api.user.saveOnboardingData(answers));
      noteUnsaved(this.storage, this.userId, undefined);
      return true;
    } catch (error) {
      console.error('[SetupWizard] onboarding save failed:', messageOf(error));
      return false;
    }
  }

  private follow(profile: UserProfile | undefined): void {
    const isNewUser = !profile?.onboarding_completed;
    // Set up since, perhaps on another machine: what was left here is older.
    if (!isNewUser) noteUnsaved(this.storage, this.userId, undefined);
    const hasAnswered = !isNewUser || readUnsaved(this.storage, this.userId) !== undefined;
    const isDone = hasAnswered && !this.has(FORCE_WIZARD);
    if (profile) this.remember(profile);
    if (isDone) this.mark(SETUP_COMPLETED, true);
    this.state.set({ stage: isDone ? 'complete' : 'wizard', isNewUser });
  }

  private remember(profile: UserProfile): void {
    this.mark('tindral_demo_tour_completed', profile.demo_tour_completed_at);
    this.mark('tindral_terms_accepted', profile.terms_accepted_at);
    this.mark('tindral_permissions_setup_completed', profile.permissions_setup_completed_at);
    for (const tab of TABS) {
      if (profile.onboarding_data?.tabs_seen?.[tab] === true) {
        this.mark(`tindral_onboarding_${tab}_seen`, true);
      }
    }
  }

  private tellUnreadable(): void {
    if (this.state.value.stage === 'reading') this.change({ stage: 'unreadable' });
  }

  private change(changes: Partial<SetupState>): void {
    this.state.set({ ...this.state.value, ...changes });
  }

  private mark(key: string, value: unknown): void {
    remember(key, value ? 'true' : undefined, this.storage);
  }

  private has(key: string): boolean {
    return this.storage.getItem(key) !== null;
  }
}
