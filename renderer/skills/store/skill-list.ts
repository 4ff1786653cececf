import { millisecondsInDay, millisecondsInHour, millisecondsInMinute } from 'date-fns/constants';
import type { SkillCategory } from '../../../bridge/skills';
import { searchFor } from '../../app/words';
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

export function lastRun({ lastRunAt = '' }: KnownSkill): number {
  return Date.parse(lastRunAt) || 0;
}

/** "5m ago", or that it never ran. */
export function sinceRun({ lastRunAt }: KnownSkill): string {
  return lastRunAt ? relativeTime(lastRunAt) : 'Never run';
}

/** "5m ago", short enough for a card. */
export function relativeTime(date: string | undefined, now = Date.now()): string {
  if (!date) return 'Never';
  const age = now - Date.parse(date);
  if (Number.isNaN(age)) return 'Unknown';
  const units: [limit: number, unit: number, name: string][] = [
    [millisecondsInHour, millisecondsInMinute, 'm'],
    [millisecondsInDay, millisecondsInHour, 'h'],
    [7 * millisecondsInDay, millisecondsInDay, 'd'],
    [35 * millisecondsInDay, 7 * millisecondsInDay, 'w'],
    [Number.POSITIVE_INFINITY, 30 * millisecondsInDay, 'mo'],
  ];
  if (age < millisecondsInMinute) return 'Just now';
  const [, unit, name] = units.find(([limit]) => age < limit)!;
  return `${Math.floor(age / unit)}${name} ago`;
}
