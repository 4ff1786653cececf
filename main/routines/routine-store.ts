import { readFileSync, renameSync } from 'node:fs';
import { z } from 'zod';
import type { Routine } from '../../bridge/routines';
import { clockOf } from '../../bridge/shared/schedule';
import { damagedName, writeJsonFile } from '../shell/write-file';
import { calculateNextRun } from './schedule';

const SCHEMA_VERSION = 1;
const NO_DAY = 'There is no such day of the week';

const schedule = z
  .object(
    {
      type: z.enum(['daily', 'weekly', 'interval'], 'A routine runs daily, weekly or at intervals'),
      time: z.string().optional(),
      dayOfWeek: z.int().min(0, NO_DAY).max(6, NO_DAY).optional(),
      intervalMinutes: z.int().positive().optional(),
    },
    'A routine needs a schedule',
  )
  .refine((given) => {
    const { hour, minute } = clockOf(given) ?? { hour: 0, minute: 0 };
    return hour >= 0 && hour < 24 && minute >= 0 && minute < 60;
  }, 'There is no such time of day');

const fields = z.object({
  name: z.string().min(1, 'A routine needs a name'),
  description: z.string(),
  prompt: z.string().min(1, 'A routine needs something to do'),
  schedule,
  enabled: z.boolean(),
  skillId: z.string().min(1).optional(),
});

/** What a routine is made of, whoever says it: the user, a skill or the stored file. */
export const newRoutine = fields.extend({
  description: z.string().default(''),
  enabled: z.boolean().default(true),
});
export const routineChanges = fields.omit({ skillId: true }).partial();

const time = z.string().min(1).pipe(z.coerce.date());
const storedRoutine = fields.extend({
  id: z.string().min(1),
  description: z.string().catch(''),
  enabled: z.boolean().catch(true),
  skillId: z.string().min(1).optional().catch(undefined),
  lastRun: time.nullable().catch(null),
  createdAt: time.catch(() => new Date()),
  dueSince: time.optional().catch(undefined),
  isBuiltIn: z.boolean().optional().catch(undefined),
  hasOwnPrompt: z.boolean().optional().catch(undefined),
  runCount: z.number().transform(Math.floor).catch(0),
  gatewayJobId: z.string().min(1).optional().catch(undefined),
});

type Kept = Omit<Routine, 'nextRun'>;

/** The routines, in the order of their creation, each change written to their file at once. */
export class RoutineStore {
  /** What became of reading the file. */
  file: 'missing' | 'read' | 'unreadable';
  /** Whether the user has had routines before: then their own choice counts, even that of none. */
  isBegun: boolean;
  private routines = new Map<string, Kept>();
  /** Why the file is older than what is in memory. The next save tries again. */
  private failure: unknown;
  /** The file holds something that is not in memory: it must not be lost with the next save. */
  private hasUnread = false;

  constructor(private readonly path: string) {
    this.file = this.load();
    this.isBegun = this.file === 'read';
  }

  /** The file has become another user's. */
  reload(): void {
    this.routines.clear();
    this.hasUnread = false;
    this.file = this.load();
    this.isBegun = this.file === 'read';
  }

  list(): Routine[] {
    return [...this.routines.values()].map(withNextRun);
  }

  get(id: string): Routine | undefined {
    const routine = this.routines.get(id);
    return routine && withNextRun(routine);
  }

  add(routine: Kept): Routine {
    this.routines.set(routine.id, routine);
    this.save();
    return withNextRun(routine);
  }

  /** Nothing when the routine is gone. */
  change(id: string, changes: Partial<Omit<Kept, 'id'>>): Routine | undefined {
    const routine = this.routines.get(id);
    return routine && this.add({ ...routine, ...changes });
  }

  delete(id: string): void {
    this.routines.delete(id);
    this.save();
  }

  /** What the user has asked for is written down, or undone and refused: it would be gone tomorrow. */
  saveOrUndo<Result>(change: () => Result): Result {
    const before = new Map(this.routines);
    const result = change();
    if (!this.failure) return result;
    this.routines = before;
    throw this.failure;
  }

  private load(): RoutineStore['file'] {
    let content: { v?: unknown; routines?: unknown };
    try {
      content = JSON.parse(readFileSync(this.path, 'utf8')) ?? {};
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code === 'ENOENT') return 'missing';
      console.warn('[Cron] Corrupted cron-routines.json, starting without it:', error);
      this.hasUnread = true;
      return 'unreadable';
    }
    if (content.v !== SCHEMA_VERSION) {
      console.warn('[Cron] Unknown schema version, ignoring file');
      this.hasUnread = true;
      return 'unreadable';
    }
    for (const entry of Array.isArray(content.routines) ? content.routines : []) {
      const { data } = storedRoutine.safeParse(entry);
      if (data) {
        this.routines.set(data.id, { ...data, isBuiltIn: data.isBuiltIn ?? Boolean(data.skillId) });
      } else {
        console.warn('[Cron] Skipping invalid routine entry:', entry?.id);
        this.hasUnread = true;
      }
    }
    return 'read';
  }

  private save(): void {
    this.isBegun = true;
    try {
      if (this.hasUnread) {
        const copy = damagedName(this.path);
        renameSync(this.path, copy);
        console.warn(`[Cron] What could not be read was kept as ${copy}`);
        this.hasUnread = false;
      }
      writeJsonFile(this.path, { v: SCHEMA_VERSION, routines: this.list() });
      this.failure = undefined;
    } catch (error) {
      this.failure = error;
      console.error('[Cron] Failed to save routines:', error);
    }
  }
}

function withNextRun(routine: Kept): Routine {
  return { ...routine, nextRun: routine.enabled ? calculateNextRun(routine.schedule) : null };
}
