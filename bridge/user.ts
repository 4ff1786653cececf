import { request, sig } from './define';
import type { Done, Outcome } from './results';

type Text = string | null;
type List = string[] | null;

/** The tabs whose introduction is shown once. */
export const TABS = ['skills', 'accounts', 'geo', 'meetings', 'routines', 'campaigns'];

/** The answers a user gave while setting up, as the profile keeps them. */
export interface OnboardingData {
  preferences?: { autonomy_level?: string };
  linkedin_url?: Text;
  goals?: List;
  goal_followups?: {
    find_people?: { type: List; goal: Text };
    outreach?: { channels: List; goal: Text };
    research?: { topics: List; goal: Text };
    organize?: { needs: List; goal: Text };
  };
  selected_skills?: List;
  icp?: {
    use_case: Text;
    titles: Text;
    target_verticals: List;
    company_sizes: List;
    signals: List;
    free_text: Text;
  };
  tabs_seen?: Record<string, boolean>;
  outreach_settings?: Record<string, unknown>;
  company?: { description?: string; value_proposition?: string };
}

export interface UserProfile {
  user_id: string;
  display_name: Text;
  company_website: Text;
  role: Text;
  primary_goal: Text;
  referral_source: Text;
  onboarding_completed: boolean;
  terms_accepted_at: Text;
  demo_tour_completed_at: Text;
  permissions_setup_completed_at: Text;
  onboarding_data: OnboardingData | null;
}

/** One ideal customer, as the backend describes them. */
export interface IcpProfile {
  name?: string;
  target_customers?: string;
  titles?: string;
  customer_type?: string;
  selling_motion?: string;
  company_sizes?: string[];
  target_verticals?: string[];
  target_region?: string[];
  locations?: string[];
  funding_stages?: unknown;
  solution_products?: unknown;
}

export interface CompleteProfile {
  profile?: UserProfile;
  icp_profiles?: IcpProfile[];
}

/** The setup wizard's answers. Any of them may be missing. */
export interface OnboardingPayload {
  name?: Text;
  linkedinUrl?: Text;
  role?: Text;
  companyWebsite?: Text;
  primaryGoal?: Text;
  goals?: List;
  autonomyLevel?: Text;
  referralSource?: Text;
  termsAccepted?: boolean;
  selectedSkills?: List;
  findPeopleType?: List;
  findPeopleGoal?: Text;
  outreachChannels?: List;
  outreachGoal?: Text;
  researchTopics?: List;
  researchGoal?: Text;
  organizeNeeds?: List;
  organizeGoal?: Text;
  icpUseCase?: Text;
  icpTitles?: Text;
  icpVerticals?: List;
  icpCompanySizes?: List;
  icpSignals?: List;
  icpFreeText?: Text;
}

/** The same answers as the agent's workspace keeps them on disk. */
export type OnboardingPrefs = Omit<OnboardingPayload, 'termsAccepted'> & {
  savedAt?: string;
  /** Whose answers these are; files of older versions don't say. */
  userId?: string;
  /** The answers that the profile has yet to take. */
  unsent?: string[];
};

export const user = {
  getProfile: request(
    'user:getProfile',
    sig<
      () =>
        | { success: true; profile: UserProfile }
        /** `notFound`: the user has no profile yet, which is no failure to read it. */
        | { success: false; profile: null; error: string; notFound?: boolean }
    >(),
  ),
  saveOnboardingData: request(
    'user:saveOnboardingData',
    sig<(payload: OnboardingPayload) => Done>(),
  ),
  applyOnboardingPrefs: request('user:applyOnboardingPrefs', sig<() => Done>()),
  getOnboardingPrefs: request(
    'user:getOnboardingPrefs',
    sig<() => Outcome<{ prefs: OnboardingPrefs | null }> & { prefs: OnboardingPrefs | null }>(),
  ),
  updateOnboardingPrefs: request(
    'user:updateOnboardingPrefs',
    sig<
      (patch: Partial<OnboardingPrefs> & { outreach_settings?: Record<string, unknown> }) => Done
    >(),
  ),
  updateProfile: request('user:updateProfile', sig<(data: Partial<UserProfile>) => Done>()),
  setTabSeen: request('user:setTabSeen', sig<(tabId: string) => Done>()),
  getIcpProfiles: request(
    'user:getIcpProfiles',
    sig<() => Outcome<{ profiles: IcpProfile[] }> & { profiles: IcpProfile[] }>(),
  ),
};
