/** What runs on a schedule: its list, and the records behind it for other screens. */

export { RoutinesTab } from './routines-tab';
export { useRoutines } from './use-routines';
