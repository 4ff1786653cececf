import type { OnboardingPrefs } from '../../../bridge/user';
import { buildAutonomyDirective } from './autonomy';
import { item } from './user';

export type PersonaPrefs = Pick<
  OnboardingPrefs,
  'name' | 'role' | 'primaryGoal' | 'companyWebsite' | 'autonomyLevel'
>;

const ONBOARDING_START = '<!-- onboarding:start -->';
const ONBOARDING_END = '<!-- onboarding:end -->';

/** Puts the user's preferences of today into SOUL.md: in their marked place, or at its end. */
export function withOnboardingSection(soul: string, prefs: PersonaPrefs) {
  const block = `${ONBOARDING_START}\n${buildOnboardingSection(prefs)}${ONBOARDING_END}`;
  const start = soul.lastIndexOf(ONBOARDING_START);
  const end = soul.indexOf(ONBOARDING_END, start);
  if (start < 0 || end < 0) {
    const separator = soul.endsWith('\n') ? '\n' : '\n\n';
    return { text: `${soul}${separator}${block}\n`, appended: true };
  }
  const rest = soul.slice(end + ONBOARDING_END.length);
  return { text: soul.slice(0, start) + block + rest, appended: false };
}

export function buildOnboardingSection(prefs: PersonaPrefs): string {
  const website = prefs.companyWebsite?.replace(/[<>"'`]/g, '').trim();
  const lines = [
    '## User Context',
    ...item('Name', prefs.name?.trim() || 'Not provided'),
    ...item('Role', prefs.role?.trim()),
    ...item('Company Website', website),
    ...item('Primary Goal', prefs.primaryGoal?.trim()),
    '',
    '## Working Style',
    buildAutonomyDirective(prefs.autonomyLevel),
  ];
  return `${lines.join('\n')}\n`;
}
