import type { CronStatus, NewRoutine, Routine, RoutineUpdates } from '../../bridge/routines';
import type { Skill } from '../../bridge/skills';
import type { SafeSend } from '../shell/channels';
import type { GatewayJobs } from './gateway-jobs';
import { newRoutine, type RoutineStore, routineChanges } from './routine-store';
import { wasMissedToday } from './schedule';
import { readSentence } from './sentence';

interface CronServiceDeps {
  store: RoutineStore;
  jobs: GatewayJobs;
  send: SafeSend;
  listSkills(): Skill[];
  /** The skills that the user chose while setting up. */
  getSelectedSkills(): Promise<string[]>;
}

/** The user's routines: makes, changes and removes them, and keeps the gateway's jobs in step. */
export class CronService {
  private isRunning = false;

  constructor(private readonly deps: CronServiceDeps) {}

  /** The routines are another user's now: with the next connection all begins anew. */
  reload(): void {
    this.deps.store.reload();
    this.stop();
  }

  getStatus(): CronStatus {
    const routines = this.deps.store.list();
    const [next] = routines
      .flatMap(({ name, nextRun }) => (nextRun ? [{ name, time: nextRun }] : []))
      .sort((a, b) => a.time.getTime() - b.time.getTime());
    return {
      running: this.isRunning,
      routineCount: routines.length,
      enabledCount: routines.filter(({ enabled }) => enabled).length,
      nextRoutine: next ?? null,
    };
  }

  /** To be called whenever the gateway is within reach. */
  async start(): Promise<void> {
    const { jobs, send } = this.deps;
    this.tellMissed();
    if (!this.isRunning) {
      this.isRunning = true;
      console.log('[Cron] Starting cron service...');
      send('cron:started');
      await this.initFromOnboarding();
      this.renewPrompts();
    }
    await jobs.syncAllToGateway();
  }

  /**
   * Tells what should have run today and was not heard of: the application was closed, the computer
   * slept, the agent failed, or the gateway was at it before anybody listened.
   */
  tellMissed(): void {
    const missed = this.deps.store.list().filter((routine) => wasMissedToday(routine));
    if (missed.length === 0) return;
    console.log('[IPC] Missed routines detected:', missed.map(({ name }) => name).join(', '));
    this.deps.send('cron:missed-routines', { routines: missed });
  }

  /** The gateway keeps its jobs, and goes on running them. */
  stop(): void {
    if (!this.isRunning) return;
    this.isRunning = false;
    console.log('[Cron] Stopped cron service');
    this.deps.send('cron:stopped');
  }

  /** Makes the first routines: of each skill with a schedule that the user chose while setting up. */
  async initFromOnboarding(): Promise<void> {
    const { store, listSkills, getSelectedSkills } = this.deps;
    if (store.isBegun) return;
    try {
      const selected = await getSelectedSkills();
      if (selected.length === 0) return;
      for (const skill of listSkills())
        if (selected.includes(skill.id)) this.createRoutineFromSkill(skill);
    } catch (error) {
      console.error('[Cron] The chosen skills got no routines:', error);
    }
  }

  /** An update may have brought built-in skills whose old instructions lead nowhere any more. */
  private renewPrompts(): void {
    for (const { id, author, prompt } of this.deps.listSkills()) {
      if (author !== 'tindral') continue;
      for (const routine of this.routinesOf(id))
        if (!routine.hasOwnPrompt && routine.prompt !== prompt)
          this.deps.store.change(routine.id, { prompt });
    }
  }

  /** The skill's routine, new or existing; nothing for a skill without a schedule. */
  createRoutineFromSkill({ id, name, description, prompt, schedule }: Skill): Routine | undefined {
    if (!schedule) return undefined;
    const existing = this.routinesOf(id)[0];
    if (existing) {
      void this.deps.jobs.syncRoutineToGateway(existing.id);
      return existing;
    }
    const { enabledByDefault: enabled, ...when } = schedule;
    const fields = { name, description, prompt, schedule: when, enabled, skillId: id };
    return this.add(`skill-${id}`, fields, true);
  }

  removeRoutineForSkill(skillId: string): boolean {
    const { store } = this.deps;
    const routines = this.routinesOf(skillId);
    store.saveOrUndo(() => {
      for (const { id } of routines) store.delete(id);
    });
    for (const routine of routines) this.forget(routine);
    return routines.length > 0;
  }

  createRoutine(config: NewRoutine): Routine {
    const { skillId, prompt } = config;
    const isFromSkill = this.deps
      .listSkills()
      .some((skill) => skill.id === skillId && skill.prompt === prompt);
    return this.add('custom', config, false, !isFromSkill);
  }

  /** Nothing when the sentence names no time that there is. */
  createFromNaturalLanguage(sentence: string): Routine | undefined {
    const config = readSentence(sentence);
    if (config && newRoutine.safeParse(config).success) return this.createRoutine(config);
    console.warn('[Cron] Could not parse schedule from:', sentence);
    return undefined;
  }

  setEnabled(id: string, enabled: boolean): Routine | undefined {
    return this.updateRoutine(id, { enabled });
  }

  updateRoutine(id: string, updates: RoutineUpdates): Routine | undefined {
    const { store, jobs, send } = this.deps;
    const routine = store.get(id);
    if (!routine) return undefined;
    const { enabled = routine.enabled } = updates;
    const schedule = { ...routine.schedule, ...updates.schedule };
    const isFixed = routine.isBuiltIn && routine.skillId !== undefined;
    const changes = routineChanges.parse(isFixed ? { enabled } : { ...updates, enabled, schedule });
    const isDueAnew = (enabled && !routine.enabled) || (!isFixed && updates.schedule);
    const dueSince = isDueAnew ? new Date() : routine.dueSince;
    const { prompt = routine.prompt } = changes;
    const hasOwnPrompt = routine.hasOwnPrompt || prompt !== routine.prompt;
    const updated = store.saveOrUndo(() =>
      store.change(id, { ...changes, dueSince, hasOwnPrompt }),
    );
    void jobs.syncRoutineToGateway(id);
    if (updated) send('cron:routine-updated', updated);
    return updated;
  }

  /** Fails for a routine that belongs to a skill: it goes when the skill is unsaved. */
  deleteRoutine(id: string): void {
    const routine = this.deps.store.get(id);
    if (!routine) throw new Error('Routine not found');
    if (routine.skillId)
      throw new Error('Cannot delete a skill-derived routine directly. Unsave the skill instead.');
    const { store } = this.deps;
    store.saveOrUndo(() => store.delete(id));
    this.forget(routine);
  }

  private routinesOf(skillId: string): Routine[] {
    return this.deps.store.list().filter((routine) => routine.skillId === skillId);
  }

  private add(kind: string, config: NewRoutine, isBuiltIn: boolean, hasOwnPrompt = false): Routine {
    const { store, jobs, send } = this.deps;
    const created = {
      id: `${kind}-${crypto.randomUUID()}`,
      ...newRoutine.parse(config),
      lastRun: null,
      createdAt: new Date(),
      isBuiltIn,
      hasOwnPrompt,
      runCount: 0,
    };
    const routine = store.saveOrUndo(() => store.add(created));
    if (this.isRunning) void jobs.syncRoutineToGateway(routine.id);
    send('cron:routine-created', routine);
    return routine;
  }

  private forget(routine: Routine): void {
    const { jobs, send } = this.deps;
    void jobs.removeRoutineFromGateway(routine);
    send('cron:routine-deleted', { id: routine.id });
  }
}
