/** What the setup wizard offers as goals. Profiles and preferences hold the id. */
export const GOAL_TITLES: Record<string, string> = {
  'find-people': 'Find People',
  outreach: 'Run Outreach',
  research: 'Do Research',
  organize: 'Stay Organized',
};
