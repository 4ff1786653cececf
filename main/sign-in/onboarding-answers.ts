/*
 * Translates between the wizard's flat answers and the nested profile, and makes the preferences
 * file's content from the same answers. The places table drives all of it: the functions walk its
 * keys, and read and write follow each path into the profile. A new answer therefore needs an
 * entry there to be stored, read back or written to the file.
 */
import type {
  OnboardingData,
  OnboardingPayload,
  OnboardingPrefs,
  UserProfile,
} from '../../bridge/user';

type Answers = Omit<OnboardingPayload, 'termsAccepted'>;
type AnswerKey = keyof Answers;
type Json = Record<string, unknown>;

/** Where the profile keeps each answer. The order is that of the preferences file. */
const places: Record<AnswerKey, readonly string[]> = {
  name: ['display_name'],
  linkedinUrl: ['onboarding_data', 'linkedin_url'],
  role: ['role'],
  primaryGoal: ['primary_goal'],
  goals: ['onboarding_data', 'goals'],
  autonomyLevel: ['onboarding_data', 'preferences', 'autonomy_level'],
  companyWebsite: ['company_website'],
  referralSource: ['referral_source'],
  selectedSkills: ['onboarding_data', 'selected_skills'],
  findPeopleType: ['onboarding_data', 'goal_followups', 'find_people', 'type'],
  findPeopleGoal: ['onboarding_data', 'goal_followups', 'find_people', 'goal'],
  outreachChannels: ['onboarding_data', 'goal_followups', 'outreach', 'channels'],
  outreachGoal: ['onboarding_data', 'goal_followups', 'outreach', 'goal'],
  researchTopics: ['onboarding_data', 'goal_followups', 'research', 'topics'],
  researchGoal: ['onboarding_data', 'goal_followups', 'research', 'goal'],
  organizeNeeds: ['onboarding_data', 'goal_followups', 'organize', 'needs'],
  organizeGoal: ['onboarding_data', 'goal_followups', 'organize', 'goal'],
  icpUseCase: ['onboarding_data', 'icp', 'use_case'],
  icpTitles: ['onboarding_data', 'icp', 'titles'],
  icpVerticals: ['onboarding_data', 'icp', 'target_verticals'],
  icpCompanySizes: ['onboarding_data', 'icp', 'company_sizes'],
  icpSignals: ['onboarding_data', 'icp', 'signals'],
  icpFreeText: ['onboarding_data', 'icp', 'free_text'],
};
const keys = Object.keys(places) as AnswerKey[];

type ProfileAnswers = Pick<
  UserProfile,
  'display_name' | 'company_website' | 'role' | 'primary_goal' | 'referral_source'
> & { onboarding_data: OnboardingData };

/**
 * The profile's columns with these answers written over the stored ones. What the answers don't
 * speak of stays: marks of seen panels, the company, outreach settings.
 */
export function mergeIntoProfile(
  stored: Partial<UserProfile> | null,
  answers: Answers,
): ProfileAnswers {
  // Cloned because write changes nested objects in place, which would otherwise alter the caller's
  // stored profile.
  const merged: Json = { onboarding_data: structuredClone(stored?.onboarding_data ?? {}) };
  for (const key of keys) {
    const place = places[key];
    // Undefined means not answered and keeps the stored value, while null clears it. With a stored
    // role of "founder", an answer of null writes null, and a missing answer writes "founder"
    // again. A cleared autonomyLevel becomes "balanced".
    const value = answers[key] === undefined ? read(stored, place) : answers[key];
    write(merged, place, value ?? (key === 'autonomyLevel' ? 'balanced' : null));
  }
  return merged as unknown as ProfileAnswers;
}

/**
 * Gaps become null with no defaults filled in, so an unset autonomyLevel stays recognisable here,
 * unlike in toPrefs.
 */
export function answersOfProfile(profile: Partial<UserProfile> | null): Answers {
  return Object.fromEntries(keys.map((key) => [key, read(profile, places[key]) ?? null]));
}

/** The preferences file's content: every answer, and nothing else, with its defaults. */
export function toPrefs(answers: Answers, userId: string): OnboardingPrefs {
  // Picking by key leaves out extra fields of a wider object, such as termsAccepted in a full
  // payload.
  const all = Object.fromEntries(keys.map((key) => [key, answers[key] ?? null]));
  return {
    ...all,
    autonomyLevel: answers.autonomyLevel ?? 'balanced',
    selectedSkills: answers.selectedSkills ?? [],
    savedAt: new Date().toISOString(),
    userId,
  };
}

/**
 * Yields undefined as soon as a step on the path is missing or null, so a profile without icp can
 * be asked for its titles.
 */
function read(value: unknown, place: readonly string[]): unknown {
  return place.reduce((at, key) => (at as Json | null | undefined)?.[key], value);
}

function write(target: Json, [key = '', ...rest]: readonly string[], value: unknown): void {
  if (rest.length === 0) target[key] = value;
  else {
    // Replaces a stored null as well as a missing object; the deeper write would throw on either.
    target[key] ??= {};
    write(target[key] as Json, rest, value);
  }
}
