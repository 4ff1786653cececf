import { titleOfGoal } from '../../../bridge/shared/goals';
import type { OnboardingPrefs } from '../../../bridge/user';
import { item } from './user';

/** What the user wants to reach, as they have told it in the set-up. */
export function buildGoalsSection(answers: OnboardingPrefs): string {
  const told: Record<string, (string[] | string | null | undefined)[]> = {
    'find-people': [answers.findPeopleType, answers.findPeopleGoal],
    outreach: [answers.outreachChannels, answers.outreachGoal],
    research: [answers.researchTopics, answers.researchGoal],
    organize: [answers.organizeNeeds, answers.organizeGoal],
  };
  const lines = (answers.goals ?? []).flatMap((goal) => {
    const details = (told[goal] ?? []).flat().filter((text) => text?.trim());
    return item(titleOfGoal(goal), details.join('; ') || 'no details given');
  });
  return lines.length > 0 ? `## Goals\n${lines.join('\n')}\n` : '';
}
