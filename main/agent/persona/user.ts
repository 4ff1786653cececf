import type { AuthUser } from '../../../bridge/sign-in';
import type { IcpProfile, OnboardingPrefs, UserProfile } from '../../../bridge/user';

/** USER.md: who the user is and whom they sell to. */
export function generateUserMd(
  user: AuthUser,
  profile: UserProfile | undefined,
  icpProfiles: IcpProfile[],
): string {
  const { company, preferences } = profile?.onboarding_data ?? {};
  const autonomy = preferences?.autonomy_level;
  const lines = [
    '# About the User',
    '',
    ...item('Name', [user.firstName, user.lastName].filter(Boolean).join(' ') || 'User'),
    ...item('Role', profile?.role || 'User'),
    ...item('Company', company?.description),
    ...item('Value Proposition', company?.value_proposition),
    ...item('Website', profile?.company_website),
    ...(autonomy ? ['', '## Working Style', ...item('Autonomy Preference', autonomy)] : []),
    ...item('Primary Goal', profile?.primary_goal),
    ...(icpProfiles.length > 0 ? ['', '## Ideal Customer Profiles'] : []),
    ...icpProfiles.flatMap(describeIcp),
  ];
  return `${lines.join('\n')}\n`;
}

/** USER.md with the answers of today where it tells those that it was made from. */
export function withAnswers(userMd: string, answers: OnboardingPrefs): string {
  const values: [label: string, value: string | null | undefined][] = [
    ['Role', answers.role],
    ['Website', answers.companyWebsite],
    ['Autonomy Preference', answers.autonomyLevel],
    ['Primary Goal', answers.primaryGoal],
  ];
  return values
    .filter(([, value]) => value !== undefined)
    .reduce((text, [label, value]) => {
      const line = new RegExp(`^- \\*\\*${label}:\\*\\* .*\\n`, 'm');
      return text.replace(line, () =>
        item(label, value)
          .map((row) => `${row}\n`)
          .join(''),
      );
    }, userMd);
}

function describeIcp(icp: IcpProfile): string[] {
  return [
    '',
    `### ${icp.name}`,
    ...item('Target Customers', icp.target_customers),
    ...item('Target Titles', icp.titles),
    ...item('Customer Type', icp.customer_type),
    ...item('Selling Motion', icp.selling_motion),
    ...item('Company Sizes', icp.company_sizes?.join(', ')),
    ...item('Industries', icp.target_verticals?.join(', ')),
    ...item('Regions', icp.target_region?.join(', ')),
    ...item('Locations', icp.locations?.join(', ')),
  ];
}

/** A list item, or nothing when there is no value. */
export function item(label: string, value: string | null | undefined): string[] {
  return value ? [`- **${label}:** ${value}`] : [];
}
