import { useEffect } from 'react';
import { useValue } from '../../app/use-value';
import { type SkillsState, skillsStore } from './skills-store';

/** The skills there are. Whoever needs them first has them read. */
export function useSkills(isNeeded = true): SkillsState {
  useEffect(() => {
    if (isNeeded) void skillsStore.ready();
  }, [isNeeded]);
  return useValue(skillsStore.state);
}
