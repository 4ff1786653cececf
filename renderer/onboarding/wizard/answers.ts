import type { OnboardingPayload } from '../../../bridge/user';

export type GoalId = 'find-people' | 'outreach' | 'research' | 'organize';

/** What the wizard asks. Texts are held as typed. */
export interface OnboardingAnswers {
  name: string;
  linkedinUrl: string;
  role: string | null;
  companyWebsite: string;
  /** In the order in which they were chosen. */
  goals: GoalId[];
  referralSource: string | null;
  findPeopleType: string[];
  findPeopleGoal: string;
  outreachChannels: string[];
  outreachGoal: string;
  researchTopics: string[];
  researchGoal: string;
  organizeNeeds: string[];
  organizeGoal: string;
}

export const NO_ANSWERS: OnboardingAnswers = {
  name: '',
  linkedinUrl: '',
  role: null,
  companyWebsite: '',
  goals: [],
  referralSource: null,
  findPeopleType: [],
  findPeopleGoal: '',
  outreachChannels: [],
  outreachGoal: '',
  researchTopics: [],
  researchGoal: '',
  organizeNeeds: [],
  organizeGoal: '',
};

/** The skills that everybody begins with. */
export const DEFAULT_SKILL_IDS = ['tindral-morning-briefing', 'tindral-campaigns'];

/** The answers as the profile takes them: what was left open is null, a name is never taken away. */
export function toPayload(answers: OnboardingAnswers, termsAccepted: boolean): OnboardingPayload {
  const { name, ...rest } = Object.fromEntries(
    Object.entries(answers).map(([key, value]) => [key, value?.length ? value : null]),
  );
  return {
    ...(name && { name }),
    ...rest,
    termsAccepted,
    selectedSkills: DEFAULT_SKILL_IDS,
  };
}

/** Under which names this machine keeps them for the home screen. */
const NOTES: Record<keyof OnboardingAnswers, string> = {
  name: 'tindral_wizard_name',
  linkedinUrl: 'tindral_wizard_linkedin_url',
  role: 'tindral_wizard_role',
  companyWebsite: 'tindral_wizard_company_website',
  goals: 'tindral_wizard_goals',
  referralSource: 'tindral_wizard_referral_source',
  findPeopleType: 'tindral_wizard_find_people_type',
  findPeopleGoal: 'tindral_wizard_find_people_goal',
  outreachChannels: 'tindral_wizard_outreach_channels',
  outreachGoal: 'tindral_wizard_outreach_goal',
  researchTopics: 'tindral_wizard_research_topics',
  researchGoal: 'tindral_wizard_research_goal',
  organizeNeeds: 'tindral_wizard_organize_needs',
  organizeGoal: 'tindral_wizard_organize_goal',
};

export function noteAnswers(answers: OnboardingAnswers, storage: Storage = localStorage): void {
  try {
    for (const [key, name] of Object.entries(NOTES)) {
      const value = answers[key as keyof OnboardingAnswers];
      if (value?.length) {
        storage.setItem(name, typeof value === 'string' ? value : JSON.stringify(value));
      }
    }
  } catch (error) {
    console.warn('[SetupWizard] Could not note the answers:', error);
  }
}
