import { listener, request, sig, signal } from './define';

// Routines arrive with their own feature; until then their records are opaque here.
type Routine = unknown;
type RoutineRun = { routine: Routine; result: unknown };

export const cron = {
  list: request('cron:list', sig<() => Routine[]>()),
  get: request('cron:get', sig<(id: string) => Routine | undefined>()),
  getStatus: request('cron:status', sig<() => unknown>()),
  createFromNL: request('cron:create-from-nl', sig<(input: string) => unknown>()),
  create: request('cron:create', sig<(config: unknown) => unknown>()),
  update: request('cron:update', sig<(id: string, updates: unknown) => unknown>()),
  setEnabled: request('cron:set-enabled', sig<(id: string, enabled: boolean) => unknown>()),
  syncSkillSave: request('cron:sync-skill-save', sig<(skillId: string) => unknown>()),
  syncSkillUnsave: request('cron:sync-skill-unsave', sig<(skillId: string) => unknown>()),
  delete: request('cron:delete', sig<(id: string) => unknown>()),
  runNow: request('cron:run-now', sig<(id: string) => unknown>()),
  getHistory: request('cron:history', sig<(limit?: number) => unknown[]>()),
  start: request('cron:start', sig<() => unknown>()),
  stop: request('cron:stop', sig<() => unknown>()),
  onStarted: signal('cron:started'),
  onStopped: signal('cron:stopped'),
  onRoutineStart: listener('cron:routine-start', sig<(run: RoutineRun) => void>()),
  onRoutineComplete: listener('cron:routine-complete', sig<(run: RoutineRun) => void>()),
  onRoutineCreated: listener('cron:routine-created', sig<(routine: Routine) => void>()),
  onRoutineUpdated: listener('cron:routine-updated', sig<(routine: Routine) => void>()),
  onRoutineDeleted: listener('cron:routine-deleted', sig<(routine: { id: string }) => void>()),
  onMissedRoutines: listener(
    'cron:missed-routines',
    sig<(missed: { routines: Routine[] }) => void>(),
  ),
};
