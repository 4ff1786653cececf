import { titleOfGoal } from '../../../bridge/shared/goals';
import { loadProfile } from '../../app/answers';
import { remember } from '../../app/local-notes';

/** What the user has told the agent about themselves, and how far it may go alone. */
export interface AgentPreferences {
  name: string;
  role: string;
  primaryGoal: string;
  autonomyLevel: string;
  companyWebsite: string;
}

export const AUTONOMY_OPTIONS = [
  {
    value: 'ask-first',
    label: 'Ask before acting',
    description: 'Always confirm before taking action',
  },
  {
    value: 'mostly-guided',
    label: 'Mostly guided',
    description: 'Confirm for important actions only',
  },
  { value: 'balanced', label: 'Balanced', description: 'Mix of autonomous and guided' },
  { value: 'independent', label: 'Act independently', description: 'Take action without asking' },
];

const ROLES = ['Founder', 'Sales', 'Marketing', 'Engineering', 'Product', 'Other'];

/** A role that was stored in other words stays one to choose. */
export function roleOptions(stored: string): { value: string; label: string }[] {
  const roles = stored && !ROLES.includes(stored) ? [stored, ...ROLES] : ROLES;
  return [
    { value: '', label: 'Select a role…' },
    ...roles.map((role) => ({ value: role, label: role })),
  ];
}

/** From this machine's file, or the profile where there is none yet. Fails when neither can tell. */
export async function loadPreferences(firstName = ''): Promise<AgentPreferences> {
  const { prefs } = await window.api.user.getOnboardingPrefs();
  if (prefs) return fill(prefs);
  const profile = await loadProfile();
  return fill({
    name: profile?.display_name || firstName,
    role: profile?.role,
    primaryGoal: profile?.primary_goal,
    autonomyLevel: profile?.onboarding_data?.preferences?.autonomy_level,
    companyWebsite: profile?.company_website,
  });
}

function fill(stored: { [Name in keyof AgentPreferences]?: string | null }): AgentPreferences {
  const goal = stored.primaryGoal ?? '';
  return {
    name: stored.name ?? '',
    role: stored.role ?? '',
    primaryGoal: titleOfGoal(goal),
    autonomyLevel: stored.autonomyLevel ?? 'balanced',
    companyWebsite: stored.companyWebsite ?? '',
  };
}

/** Hands over only what has changed: other answers may be newer than what is on show. */
export async function savePreferences(changes: Partial<AgentPreferences>): Promise<void> {
  const patch = Object.fromEntries(
    Object.entries(changes).map(([name, text]) => [name, text.trim() || null]),
  );
  const answer = await window.api.user.updateOnboardingPrefs(patch);
  if (!answer.success) throw new Error(answer.error || 'Save failed. Please try again.');
  for (const [name, text] of Object.entries(changes)) {
    if (text) remember(NOTES[name as keyof AgentPreferences], text);
  }
}

/** Home reads these where neither file nor profile can tell. */
const NOTES: Record<keyof AgentPreferences, string> = {
  name: 'tindral_wizard_name',
  role: 'tindral_wizard_role',
  primaryGoal: 'tindral_wizard_goal',
  autonomyLevel: 'tindral_wizard_autonomy',
  companyWebsite: 'tindral_wizard_company_website',
};
