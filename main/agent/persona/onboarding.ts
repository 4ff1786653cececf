import type { OnboardingPrefs } from '../../../bridge/user';
import { buildAutonomyDirective } from './autonomy';
import { item } from './user';

export type PersonaPrefs = Pick<
  OnboardingPrefs,
  'name' | 'role' | 'primaryGoal' | 'companyWebsite' | 'autonomyLevel'
>;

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
