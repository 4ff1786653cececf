import { useEffect, useSyncExternalStore } from 'react';
import { type SkillsState, skillsStore } from './skills-store';

/** The skills there are. Whoever needs them first has them read. */
export function useSkills(isNeeded = true): SkillsState {
  useEffect(() => {
    if (isNeeded) void skillsStore.ready();
  }, [isNeeded]);
  return useSyncExternalStore(skillsStore.subscribe, skillsStore.getState);
}
