import { titleOfGoal } from '../../../bridge/shared/goals';
import type { OnboardingPrefs } from '../../../bridge/user';
import { buildAutonomyDirective } from './autonomy';
import { item } from './user';

export function buildOnboardingSection(prefs: OnboardingPrefs): string {
  const website = prefs.companyWebsite?.replace(/[<>"'`]/g, '').trim();
  const lines = [
    '## User Context',
    ...item('Name', prefs.name?.trim() || 'Not provided'),
    ...item('Role', prefs.role?.trim()),
    ...item('Company Website', website),
    ...item('Primary Goal', titleOfGoal(prefs.primaryGoal?.trim() ?? '')),
    '',
    '## Working Style',
    buildAutonomyDirective(prefs.autonomyLevel),
  ];
  return `${lines.join('\n')}\n`;
}
