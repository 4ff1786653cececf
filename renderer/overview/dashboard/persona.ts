import { useQuery } from '@tanstack/react-query';
import type { IcpProfile, OnboardingPrefs, UserProfile } from '../../../bridge/user';
import { loadProfile } from '../../app/answers';

/** Who the user is, and whom they look for. What nobody has told is missing. */
export interface Persona {
  name?: string;
  /** Job titles, separated by commas. */
  titles?: string;
  targetVerticals?: readonly string[];
  customerType?: string;
  /** A description of the customers in the user's own words. */
  icpFreeText?: string;
}

/**
 * The persona as the answers of the set-up and the backend tell it; the empty one until then. What
 * was known stays until somebody knows better.
 */
export function usePersona(): Persona {
  return useQuery({ queryKey: ['persona'], queryFn: loadPersona }).data ?? {};
}

async function loadPersona(): Promise<Persona> {
  const { user } = window.api;
  const [{ profiles }, { prefs }] = await Promise.all([
    user.getIcpProfiles().catch(() => ({ profiles: [] })),
    user.getOnboardingPrefs().catch(() => ({ prefs: null })),
  ]);
  if (prefs) return assemblePersona(prefs, profiles[0]);
  // The file comes with the first change on this machine.
  const profile = await loadProfile();
  return assemblePersona(profile ? answersIn(profile) : {}, profiles[0]);
}

type Answers = Pick<
  OnboardingPrefs,
  'name' | 'findPeopleType' | 'icpTitles' | 'icpVerticals' | 'icpFreeText'
>;

function answersIn({ display_name, onboarding_data }: UserProfile): Answers {
  const { goal_followups, icp } = onboarding_data ?? {};
  return {
    name: display_name,
    findPeopleType: goal_followups?.find_people?.type,
    icpTitles: icp?.titles,
    icpVerticals: icp?.target_verticals,
    icpFreeText: icp?.free_text,
  };
}

/** What the backend knows of the ideal customer goes before the answers, as far as it knows any. */
export function assemblePersona(answers: Answers, icp: IcpProfile = {}): Persona {
  return {
    name: given(answers.name),
    titles: given(icp.titles) ?? given(answers.icpTitles),
    targetVerticals: filled(icp.target_verticals) ?? filled(answers.icpVerticals),
    customerType: given(icp.customer_type) ?? filled(answers.findPeopleType)?.join(', '),
    icpFreeText: given(answers.icpFreeText),
  };
}

const given = (text: string | null | undefined) => text?.trim() || undefined;
const filled = (list: readonly string[] | null | undefined) => (list?.length ? list : undefined);
