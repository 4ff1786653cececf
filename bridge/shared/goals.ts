/** What the setup wizard offers as goals. Profiles and preferences hold the id. */
export const GOAL_TITLES: Record<string, string> = {
  'find-people': 'Find People',
  outreach: 'Run Outreach',
  research: 'Do Research',
  organize: 'Stay Organized',
};

/** A goal by its title. In Settings the user may have put it into words of their own. */
export const titleOfGoal = (goal: string): string => GOAL_TITLES[goal] ?? goal;
