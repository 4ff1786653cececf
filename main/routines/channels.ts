import { powerMonitor } from 'electron';
import { ZodError } from 'zod';
import type { Outcome } from '../../bridge/results';
import type { NewRoutine, Routine } from '../../bridge/routines';
import { messageOf } from '../../bridge/shared/message-of';
import { getChatTurns } from '../agent/channels';
import { getGatewayClient } from '../agent/gateway/gateway-client';
import { followGateway } from '../agent/gateway/gateway-process';
import { onAgentHandedOver } from '../agent/persona/agent-owner';
import { getRoutinesFile } from '../agent/state-dir';
import { handle, safeSend } from '../shell/channels';
import { getAuthService } from '../sign-in/auth-service';
import { onAnswersSaved } from '../sign-in/onboarding';
import { loadOwnPrefs } from '../sign-in/onboarding-prefs';
import { getSkill, listSkills, onSkillDeleted } from '../skills';
import { CronService } from './cron-service';
import { GatewayJobs } from './gateway-jobs';
import { followRuns } from './gateway-reports';
import { deliverOutput, type Output } from './routine-output';
import { RoutineRuns } from './routine-runs';
import { RoutineStore } from './routine-store';

const MAX_NAME = 500;
const MAX_DESCRIPTION = 2_000;
const MAX_PROMPT = 10_000;

/** Brings the routines to life and within the page's reach. */
export function registerRoutineChannels(): void {
  const client = getGatewayClient();
  const store = new RoutineStore(getRoutinesFile());
  const jobs = new GatewayJobs(client, store);
  const deliver = (output: Output) => deliverOutput(output, safeSend);
  const runs = new RoutineRuns({
    store,
    jobs,
    send: safeSend,
    isConnected: () => client.isConnected(),
    newRunId: () => client.generateRunId(),
    askAgent: (conversation, prompt, runId) => getChatTurns().ask(conversation, prompt, runId),
    deliver,
  });
  const service = new CronService({
    store,
    jobs,
    send: safeSend,
    listSkills,
    getSelectedSkills: async () => {
      const user = await getAuthService()?.getUser();
      return loadOwnPrefs(user?.id)?.selectedSkills ?? [];
    },
  });

  followRuns(client, { store, runs, deliver });
  followGateway({ onEnd: () => runs.endAll() });
  onAgentHandedOver(() => {
    runs.forget();
    service.reload();
  });
  client.on('connected', () => void service.start());
  powerMonitor.on('resume', () => service.tellMissed());
  onAnswersSaved(() => void service.initFromOnboarding());
  onSkillDeleted((skillId) => service.removeRoutineForSkill(skillId));
  registerReading(store, runs, service);
  registerChanges(service);
  registerSkillRoutines(service);
}

function registerReading(store: RoutineStore, runs: RoutineRuns, service: CronService): void {
  handle('cron:list', () => store.list());
  handle('cron:get', (id) => store.get(id));
  handle('cron:status', () => service.getStatus());
  handle('cron:history', (limit) => runs.getRunHistory(limit));
  handle('cron:run-now', (id) => answer(async () => ({ result: await runs.runRoutine(id) })));
}

function registerChanges(service: CronService): void {
  handle('cron:create-from-nl', (input) =>
    answer(() => {
      if (typeof input !== 'string' || input.length > MAX_PROMPT)
        throw new Error('Input too long (max 10,000 characters)');
      const routine = service.createFromNaturalLanguage(input);
      if (!routine) throw new Error('Could not parse schedule from input');
      return { routine };
    }),
  );
  handle('cron:create', (config) =>
    answer(() => ({ routine: service.createRoutine(withinLimits(config)) })),
  );
  handle('cron:update', (id, updates) =>
    answer(() => found(service.updateRoutine(id, withinLimits(updates)))),
  );
  handle('cron:set-enabled', (id, enabled) => answer(() => found(service.setEnabled(id, enabled))));
  handle('cron:delete', (id) => answer(() => service.deleteRoutine(id)));
  handle('cron:start', () =>
    answer(() => {
      if (service.getStatus().running) service.tellMissed();
      else void service.start();
      return { status: service.getStatus() };
    }),
  );
  handle('cron:stop', () => answer(() => service.stop()));
}

function registerSkillRoutines(service: CronService): void {
  handle('cron:sync-skill-save', (skillId) =>
    answer(() => {
      const skill = getSkill(skillId);
      const routine = skill && service.createRoutineFromSkill(skill);
      return { ...(routine && { routine }) };
    }),
  );
  handle('cron:sync-skill-unsave', (skillId) =>
    answer(() => void service.removeRoutineForSkill(skillId)),
  );
}

function withinLimits<Fields extends Partial<Omit<NewRoutine, 'schedule'>>>(
  fields: Fields,
): Fields {
  const { name = '', description = '', prompt = '' } = fields;
  const isTooLong =
    name.length > MAX_NAME || description.length > MAX_DESCRIPTION || prompt.length > MAX_PROMPT;
  if (isTooLong) throw new Error('Input fields exceed maximum length');
  return fields;
}

function found(routine: Routine | undefined): { routine: Routine } {
  if (!routine) throw new Error('Routine not found');
  return { routine };
}

async function answer<Fields>(work: () => Fields | Promise<Fields>): Promise<Outcome<Fields>> {
  try {
    return { success: true, ...(await work()) };
  } catch (error) {
    const reason = error instanceof ZodError ? error.issues[0]?.message : undefined;
    const message = reason ?? messageOf(error);
    console.warn('[Cron] Refused:', message);
    return { success: false, error: message };
  }
}
