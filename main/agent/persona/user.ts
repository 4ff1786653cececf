import { titleOfGoal } from '../../../bridge/shared/goals';
import type { IcpProfile, OnboardingPrefs, UserProfile } from '../../../bridge/user';

const NO_NAME = 'User';

/** USER.md: who the user is and whom they sell to. */
export function generateUserMd(
  name: string,
  profile: UserProfile | undefined,
  icpProfiles: IcpProfile[],
): string {
  const { company, preferences } = profile?.onboarding_data ?? {};
  const autonomy = preferences?.autonomy_level;
  const lines = [
    '# About the User',
    '',
    ...item('Name', name || NO_NAME),
    ...item('Role', profile?.role || 'User'),
    ...item('Company', company?.description),
    ...item('Value Proposition', company?.value_proposition),
    ...item('Website', profile?.company_website),
    ...(autonomy ? ['', '## Working Style', ...item('Autonomy Preference', autonomy)] : []),
    ...item('Primary Goal', titleOfGoal(profile?.primary_goal ?? '')),
    ...(icpProfiles.length > 0 ? ['', '## Ideal Customer Profiles'] : []),
    ...icpProfiles.flatMap(describeIcp),
  ];
  return `${lines.join('\n')}\n`;
}

/** USER.md with the answers of today where it tells those that it was made from. */
export function withAnswers(userMd: string, answers: OnboardingPrefs): string {
  const values: [label: string, value: string | null | undefined][] = [
    // Whoever takes their name back keeps the one that they are known by.
    ['Name', answers.name?.trim() || undefined],
    ['Role', answers.role],
    ['Website', answers.companyWebsite],
    ['Autonomy Preference', answers.autonomyLevel],
    ['Primary Goal', answers.primaryGoal && titleOfGoal(answers.primaryGoal)],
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

/** The name that USER.md gives its user. */
export function nameIn(userMd: string): string | undefined {
  const name = /^- \*\*Name:\*\* (.*)$/m.exec(userMd)?.[1];
  return name === NO_NAME ? undefined : name;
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
