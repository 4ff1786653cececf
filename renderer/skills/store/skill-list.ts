/*
 * Filters and sorts the skills for a list, and words the time since a skill last ran. A skill must
 * pass both the category and the search before the chosen comparison orders the rest into a new
 * array, which leaves the given one untouched.
 */
import type { SkillCategory } from '../../../bridge/skills';
import { daysSince, timeAgo } from '../../app/relative-time';
import { capitalizeFirst, searchFor } from '../../app/words';
import type { KnownSkill } from './skills-store';

export type SortOrder = 'default' | 'a-z' | 'recently-used' | 'most-used';

export interface SkillFilter {
  search: string;
  category: SkillCategory | 'All';
  sortOrder: SortOrder;
}

type Compare = (a: KnownSkill, b: KnownSkill) => number;

const byName: Compare = (a, b) => a.name.localeCompare(b.name);

const ORDERS: Record<SortOrder, Compare> = {
  // Featured skills come first, as true minus false is 1. In this and the two orders by use, a
  // difference of 0 falls through to the name.
  default: (a, b) => Number(b.featured) - Number(a.featured) || byName(a, b),
  'a-z': byName,
  'recently-used': (a, b) => lastRun(b) - lastRun(a) || byName(a, b),
  'most-used': (a, b) => b.runCount - a.runCount || byName(a, b),
};

/** The skills that fit, in the order wanted. */
export function filterSkills(
  skills: readonly KnownSkill[],
  { search, category, sortOrder }: SkillFilter,
): KnownSkill[] {
  const isFound = searchFor(search);
  return skills
    .filter((skill) => category === 'All' || skill.category === category)
    .filter((skill) => isFound(skill.name, skill.description))
    .toSorted(ORDERS[sortOrder]);
}

function lastRun({ lastRunAt = '' }: KnownSkill): number {
  // A missing or unreadable date parses to NaN, which would upset the sorting; as 0 it puts the
  // skill after those that ran.
  return Date.parse(lastRunAt) || 0;
}

/** "5m ago", "2w ago", "3mo ago", or that it never ran. */
export function sinceRun({ lastRunAt }: Pick<KnownSkill, 'lastRunAt'>): string {
  if (!lastRunAt) return 'Never run';
  return capitalizeFirst(timeAgo(lastRunAt, 7, weeksAgo)) || 'Unknown';
}

function weeksAgo(time: Date): string {
  const days = daysSince(time);
  // 34 days give "4w ago" and 35 give "1mo ago", so the months never start at 0.
  return days < 35 ? `${Math.floor(days / 7)}w ago` : `${Math.floor(days / 30)}mo ago`;
}
