import { randomUUID } from 'node:crypto';
import { join } from 'node:path';
import { z } from 'zod';
import { Browser } from './browser';
import { readConfig } from './config';
import { type CronJob, CronJobs, cronPatch, jobsFile, newCronJob } from './cron-jobs';
import type { Faults } from './faults';
import { History } from './history';
import { type Emit, Sessions } from './sessions';
import { WhatsApp } from './whatsapp';

const sessionKey = z.string().min(1).max(120).default('main');
const chatSend = z.object({
  message: z.string(),
  sessionKey,
  idempotencyKey: z.string().min(1).default(randomUUID),
  attachments: z
    .array(z.object({ mimeType: z.string(), fileName: z.string().optional(), content: z.string() }))
    .default([]),
});

/** A job begins anew each time, but may say what has changed since. */
const JOB_EXCHANGES = 4;

interface AgentOptions {
  stateDir: string;
  /** The DevTools port of the agent's browser. */
  browserPort: number;
  faults: Faults;
  emit: Emit;
  log: (line: string) => void;
  print: (text: string) => void;
}

/** Everything that can be asked of the agent once the connection stands. */
export function createMethods({ stateDir, browserPort, faults, emit, log, print }: AgentOptions) {
  // In the workspace, which each user of the machine has for themselves: it holds their logins.
  const profile = join(stateDir, 'agents', 'main', 'agent', 'browser');
  const browser = new Browser({ port: browserPort, profile, log });
  const sessions = new Sessions(
    stateDir,
    new History(join(stateDir, 'agents', 'main', 'sessions')),
    browser,
    emit,
    log,
  );
  const offset = faults.clock ? Date.parse(faults.clock) - Date.now() : 0;
  const cron = new CronJobs(
    jobsFile(stateDir),
    () => Date.now() + offset,
    (job) => void runJob(job).catch((error) => log(`cron job failed: ${error}`)),
  );
  const whatsapp = new WhatsApp(stateDir, faults, print);

  /** A job's prompt goes to the main session; nobody waits there, so its answer is handed over as a preview. */
  async function runJob(job: CronJob) {
    const runId = `cron-${randomUUID()}`;
    const { text } = job.payload;
    const config = readConfig(stateDir);
    const begun = Date.now();
    emit('cron.fired', { jobId: job.id, jobName: job.name, runId, payload: { text } });
    const turn = { runId, sessionKey: 'main', text, images: [], config };
    const answer = await sessions.send({ ...turn, exchanges: JOB_EXCHANGES });
    if (!answer) return;
    // The tag that heads the prompt tells the application whose output this is.
    const tag = /^\[[^\]]+\]/.exec(text)?.[0] ?? '';
    emit('heartbeat', {
      status: 'skipped',
      reason: 'no-target',
      preview: `${tag} ${answer}`.trim(),
      ts: Date.now(),
      jobName: job.name,
      runId,
      durationMs: Date.now() - begun,
    });
  }

  /** A message may be sent again when its answer got lost; it is worked on once. */
  const taken = new Set<string>();

  const methods: Record<string, (params: unknown) => unknown> = {
    health: () => ({ status: 'ok' }),
    // Every run here is told in full, so there is nothing to switch.
    'sessions.patch': () => ({}),
    'chat.send': (params) => {
      const { message, sessionKey, idempotencyKey: runId, attachments } = chatSend.parse(params);
      if (!taken.has(runId)) {
        taken.add(runId);
        const config = readConfig(stateDir);
        const turn = { runId, sessionKey, text: message, images: attachments, config };
        void sessions.send(turn);
      }
      return { runId };
    },
    'chat.abort': (params) => {
      sessions.abort(z.object({ sessionKey }).parse(params).sessionKey);
      return {};
    },
    'channels.status': () => whatsapp.status(),
    'channels.logout': () => {
      whatsapp.logout();
      return {};
    },
    'web.login.start': (params) =>
      whatsapp.startLogin(z.object({ verbose: z.boolean().default(false) }).parse(params).verbose),
    'web.login.wait': (params) =>
      whatsapp.waitForLogin(z.object({ timeoutMs: z.number() }).parse(params).timeoutMs),
    'cron.list': (params) => ({
      jobs: cron.list(
        z.object({ includeDisabled: z.boolean().optional() }).parse(params ?? {}).includeDisabled,
      ),
    }),
    'cron.add': (params) => cron.add(newCronJob.parse(params)),
    'cron.update': (params) => {
      const { id, patch } = z.object({ id: z.string(), patch: cronPatch }).parse(params);
      return cron.update(id, patch);
    },
    'cron.remove': (params) => {
      cron.remove(z.object({ id: z.string() }).parse(params).id);
      return {};
    },
  };

  return {
    methods,
    stop: () => {
      cron.stop();
      sessions.abortAll();
      browser.close();
    },
  };
}
