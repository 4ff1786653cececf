/*
 * Holds the choices and follow-up questions that the wizard's steps draw. The types tie each
 * follow-up to answers of the right kind, so a wrong key fails to compile instead of writing a
 * text where a list belongs.
 */
import { LayoutGrid, Lightbulb, type LucideIcon, Search, Send } from 'lucide-react';
import { GOAL_TITLES } from '../../../bridge/shared/goals';
import type { GoalId, OnboardingAnswers } from './answers';

/**
 * Each string is both the label and the value held in the answers, so rewording one also changes
 * what is saved.
 */
export const ROLES = [
  'Founder',
  'Sales',
  'Marketing',
  'Recruiting',
  'Operations',
  'Consulting',
  'Investing',
  'Other',
];

export const REFERRAL_OPTIONS = [
  'LinkedIn',
  'Twitter / X',
  'Friend or colleague',
  'Accelerator / Startup community',
  'Google search',
  'Newsletter',
  'Other',
];

interface Goal {
  id: GoalId;
  title: string;
  desc: string;
  icon: LucideIcon;
}

/**
 * A goal without an entry in GOAL_TITLES shows its id as the title.
 */
const goal = (id: GoalId, desc: string, icon: LucideIcon): Goal => ({
  id,
  title: GOAL_TITLES[id] ?? id,
  desc,
  icon,
});

export const GOALS_DATA: readonly Goal[] = [
  goal('find-people', 'Search for leads, talent, or partners', Search),
  goal('outreach', 'Email campaigns and LinkedIn messages', Send),
  goal('research', 'Company intel and market analysis', Lightbulb),
  goal('organize', 'Pipeline, follow-ups, and scheduling', LayoutGrid),
];

/**
 * Maps each answer to its own name if its type fits Value and to never if not; indexing with all
 * the keys then leaves a union of the names that fit. KeysOf<string> has companyWebsite but not
 * role, which may be null.
 */
type KeysOf<Value> = {
  [Key in keyof OnboardingAnswers]: OnboardingAnswers[Key] extends Value ? Key : never;
}[keyof OnboardingAnswers];

/** What is asked about a goal, and which answers hold it. */
interface FollowUp {
  chipsLabel: string;
  chips: readonly string[];
  /**
   * GoalId[] also counts as string[], so 'goals' has to be taken out by hand; otherwise a
   * follow-up could overwrite the chosen goals with chip texts.
   */
  dataChipKey: Exclude<KeysOf<string[]>, 'goals'>;
  textLabel: string;
  textPlaceholder: string;
  dataTextKey: KeysOf<string>;
}

/**
 * Being a Record over GoalId, this must have an entry for each goal, so the lookup by the first
 * chosen goal can't come back empty. The chips are stored as worded here.
 */
export const GOAL_FOLLOWUPS: Record<GoalId, FollowUp> = {
  'find-people': {
    chipsLabel: 'What kind of people?',
    chips: ['Leads', 'Talent', 'Partners', 'Investors'],
    dataChipKey: 'findPeopleType',
    textLabel: 'What would an incredible result look like?',
    textPlaceholder: 'e.g. 50 qualified leads in my pipeline this month',
    dataTextKey: 'findPeopleGoal',
  },
  outreach: {
    chipsLabel: 'What channels?',
    chips: ['Cold email', 'LinkedIn DMs', 'Follow-ups', 'Newsletters'],
    dataChipKey: 'outreachChannels',
    textLabel: "What's your outreach goal?",
    textPlaceholder: 'e.g. Book 20 meetings this month',
    dataTextKey: 'outreachGoal',
  },
  research: {
    chipsLabel: 'What are you researching?',
    chips: ['Companies', 'Markets', 'Competitors', 'People'],
    dataChipKey: 'researchTopics',
    textLabel: 'What are you trying to learn?',
    textPlaceholder: 'e.g. Which competitors are gaining traction in my space',
    dataTextKey: 'researchGoal',
  },
  organize: {
    chipsLabel: 'What do you need to organize?',
    chips: ['Pipeline tracking', 'Follow-up reminders', 'Meeting prep', 'Task management'],
    dataChipKey: 'organizeNeeds',
    textLabel: "What's your biggest workflow challenge?",
    textPlaceholder: 'e.g. I lose track of follow-ups after initial contact',
    dataTextKey: 'organizeGoal',
  },
};
