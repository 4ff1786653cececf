/*
 * Drives the real store, jobs, runs and service against a fake gateway, with spies where the
 * window, the notifications and the agent would be. A test starts a gateway, launches the
 * application on it and connects; launching again on the same folder and gateway stands for a
 * restart, since the file and the jobs outlive the first launch. Reports come in two ways:
 * `gateway.say` sends them over the connection, so what follows has to be waited for, while
 * `client.emit` calls the listeners at once, so the next line can check the outcome. Where the
 * hour matters the clock is set by hand, and given back when the test is done.
 */
import { once } from 'node:events';
import { existsSync, mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { conversationOf } from '../../bridge/routines';
import { newFolder } from '../../bridge/shared/folder-fixture';
import type { Skill } from '../../bridge/skills';
import { FakeGateway } from '../../standins/gateway/fake-gateway-fixture';
import { GatewayClient } from '../agent/gateway/gateway-client';
import { CronService } from './cron-service';
import { GatewayJobs } from './gateway-jobs';
import { followRuns } from './gateway-reports';
import { deliverOutput, type Output } from './routine-output';
import { RoutineRuns } from './routine-runs';
import { RoutineStore } from './routine-store';

/**
 * Cast because it has just the fields needed here. Several tests step over its 08:00 by setting
 * the clock from 7:00 to 8:01.
 */
const briefing = {
  id: 'briefing',
  name: 'Morning Briefing',
  description: 'What today brings',
  prompt: 'Sum up my accounts.',
  author: 'tindral',
  schedule: { type: 'daily', time: '08:00' },
} as Skill;

/**
 * Assigned anew before each test: launches within one test share the stored file, those of
 * different tests do not.
 */
let folder: string;
beforeEach(() => {
  folder = newFolder('routines');
});

/**
 * Only what the tests read by type. The handlers below keep whatever else is sent, which is how
 * the last test can check a job's `schedule.expr`.
 */
interface Job {
  id: string;
  name: string;
  enabled: boolean;
  payload: { text: string };
}

/** A gateway that keeps its jobs while the application comes and goes. */
async function startGateway() {
  // A Map keeps the order of insertion, also when a job is replaced under its id, so tests may
  // compare names and ids as ordered lists.
  const jobs = new Map<string, Job>();
  let lastId = 0;
  const gateway = await FakeGateway.start({
    'cron.list': () => ({ jobs: [...jobs.values()] }),
    'cron.add': (job) => {
      // Counted up and not reused after a removal, so an old id cannot come to mean a newer job.
      const id = `job-${++lastId}`;
      jobs.set(id, { ...(job as unknown as Job), id });
      return { id };
    },
    'cron.update': ({ id, patch }) => {
      // The patch is laid over the job one level deep: a new payload replaces the old one whole.
      // An id that isn't there gets an entry made of the patch alone, so an update to a lost id
      // would show up as one job too many.
      jobs.set(id as string, { ...(jobs.get(id as string) as Job), ...(patch as object) });
      return {};
    },
    'cron.remove': ({ id }) => {
      jobs.delete(id as string);
      return {};
    },
  });
  onTestFinished(() => gateway.close());
  return { gateway, jobs, names: () => [...jobs.values()].map(({ name }) => name) };
}

/** One start of the application, as far as routines go. */
async function launch(gateway: FakeGateway, selected: string[] = []) {
  const client = new GatewayClient(gateway.url, () => folder);
  // The constructor reads the file, so a test that wants a damaged or older one has to write it
  // before it launches.
  const store = new RoutineStore(join(folder, 'cron-routines.json'));
  const send = vi.fn();
  const notify = vi.fn();
  // Success here means that the agent has taken the work on, not that it is done. A test that
  // needs the end of such a run has to emit it.
  const askAgent = vi.fn(async () => ({ success: true }) as const);
  const jobs = new GatewayJobs(client, store);
  const deliver = (output: Output) => deliverOutput(output, send, notify);
  const runs = new RoutineRuns({
    store,
    jobs,
    send,
    askAgent,
    deliver,
    isConnected: () => client.isConnected(),
    newRunId: () => client.generateRunId(),
  });
  const service = new CronService({
    store,
    jobs,
    send,
    listSkills: () => [briefing],
    getSelectedSkills: async () => selected,
  });
  // Follows the client before anything connects, so no early report is lost. It shares `deliver`
  // with the runs, so output with and without a routine ends in the same spies.
  followRuns(client, { store, runs, deliver });
  const sent = (channel: string) =>
    send.mock.calls.filter(([name]) => name === channel).map(([, payload]) => payload);
  // Can be called again after a disconnect, which is how the tests come back to the gateway within
  // one launch.
  const connect = async () => {
    await client.connect();
    await service.start();
  };
  // Vitest runs these hooks last first, so the client leaves before the gateway it is connected to
  // closes.
  onTestFinished(() => client.disconnect());
  return { client, store, jobs, runs, service, notify, askAgent, sent, connect };
}

test('what the user chose while setting up runs; what they removed never does again', async () => {
  const { gateway, jobs, names } = await startGateway();
  const first = await launch(gateway, ['briefing']);
  // Both at once, as neither may rely on the other being first. The full sync that follows must
  // find the job already there rather than add a second.
  await Promise.all([first.connect(), first.service.initFromOnboarding()]);
  await first.jobs.syncAllToGateway();
  expect(names()).toEqual(['Tindral Routine: Morning Briefing']);

  first.client.disconnect();
  first.service.removeRoutineForSkill('briefing');
  // The removal came while disconnected, so the gateway still has the job. It goes with the next
  // connection.
  expect(jobs.size).toBe(1);
  await first.connect();
  expect(jobs.size).toBe(0);
  // The wizard's answers may reach the profile only now.
  await first.service.initFromOnboarding();
  // The file now holds an empty list, which still loads as 'read' and so sets `isBegun`. That
  // tells a user who wants none from one who was not asked yet, though 'briefing' is still among
  // the selected skills.
  const second = await launch(gateway, ['briefing']);
  await second.connect();
  expect([second.store.list(), jobs.size]).toEqual([[], 0]);
});

test('a built-in skill that an update has changed runs as it is now, a prompt of one’s own stays', async () => {
  const { gateway, jobs } = await startGateway();
  const { service, store } = await launch(gateway);
  const { id } = service.createRoutineFromSkill(briefing)!;
  expect(service.createRoutineFromSkill(briefing)?.id).toBe(id);
  // Goes past the service and changes the prompt alone, so nothing marks it as the user's own.
  // This is how a routine looks whose skill has since got another prompt.
  store.change(id, { prompt: 'Run a program that is gone.' });
  const schedule = { type: 'daily' } as const;
  const scheduled = { name: 'Scheduled', prompt: briefing.prompt, skillId: 'briefing', schedule };
  const { id: scheduledId } = service.createRoutine(scheduled);
  store.change(scheduledId, { prompt: 'Run another that is gone.' });
  const own = { ...scheduled, name: 'Mine', prompt: 'Only the news.' };
  service.createRoutine(own);
  const { id: changedId } = service.createRoutine({ ...scheduled, name: 'Changed' });
  service.updateRoutine(changedId, { prompt: 'Only the deals.' });
  // An update without a prompt must not make the routine forget that its prompt is the user's.
  service.updateRoutine(changedId, { name: 'Deals' });
  // The first launch never connected, so all four jobs are made here, from what the file says and
  // in the order the routines were created.
  await (await launch(gateway)).connect();
  const texts = [...jobs.values()].map(({ payload }) => payload.text);
  expect(texts).toEqual([
    expect.stringContaining(briefing.prompt),
    expect.stringContaining(briefing.prompt),
    expect.stringContaining(own.prompt),
    expect.stringContaining('Only the deals.'),
  ]);
});

test('a routine deleted while its job is being made leaves none', async () => {
  const { gateway, jobs } = await startGateway();
  const { connect, service, jobs: sync } = await launch(gateway);
  await connect();
  const { id } = service.createRoutine({ name: 'A', prompt: 'x', schedule: { type: 'daily' } });
  // Bound before the spy takes its place; otherwise the mock would call itself without end.
  const keep = jobs.set.bind(jobs);
  // Deletes the routine while the gateway is still handling the request. The answer with the job's
  // id has not been sent yet, so the deletion cannot know which job to remove.
  vi.spyOn(jobs, 'set').mockImplementation((...job) => {
    service.deleteRoutine(id);
    return keep(...job);
  });
  await sync.syncRoutineToGateway(id);
  // Shows that a job really was made, so that the empty map means it was removed again and not
  // that it was never added.
  expect(jobs.set).toHaveBeenCalledOnce();
  expect(jobs.size).toBe(0);
});

test('jobs that are not ours stay, and ours too when nobody can read whose they are', async () => {
  const { gateway, jobs, names } = await startGateway();
  for (const name of ['Call Ada', 'Tindral Routine: A'])
    jobs.set(name, { id: name, name, enabled: true, payload: { text: '' } });
  // Half a JSON text makes the store 'unreadable' with no routines in memory. A job with the
  // application's prefix then cannot be told from a leftover, so it has to stay.
  writeFileSync(join(folder, 'cron-routines.json'), '{"half');
  await (await launch(gateway)).connect();
  expect(names()).toEqual(['Call Ada', 'Tindral Routine: A']);

  // A missing file is different: there are no routines, so the prefixed job belongs to none and
  // goes, while the other one stays.
  rmSync(join(folder, 'cron-routines.json'));
  await (await launch(gateway)).connect();
  expect(names()).toEqual(['Call Ada']);
});

test('routines keep one job each, also of one name, with lost ids or when no jobs can be listed', async () => {
  const { gateway, jobs } = await startGateway();
  const { connect, service, store, jobs: sync } = await launch(gateway);
  const schedule = { type: 'daily' } as const;
  // The same name with different prompts: matching jobs by name alone would give both routines the
  // same job.
  const twins = ['x', 'y'].map((prompt) =>
    service.createRoutine({ name: 'Twin', prompt, schedule }),
  );
  await connect();
  const jobIds = () => twins.map(({ id }) => store.get(id)?.gatewayJobId);
  expect(new Set(jobIds()).size).toBe(2);
  for (const { id } of twins) store.change(id, { gatewayJobId: 'lost' });
  await sync.syncAllToGateway();
  expect(jobIds()).toEqual([...jobs.keys()]);
  // Makes `cron.list` fail, as its handler reads the values. `size` and `keys` still work, so the
  // jobs can be counted afterwards. A sync that took the failure for an empty list would add two
  // more.
  vi.spyOn(jobs, 'values').mockImplementation(() => {
    throw new Error('busy');
  });
  await sync.syncAllToGateway();
  expect(jobs.size).toBe(2);
});

test('a run by the clock is told once, counted once, and the next one needs no introduction', async () => {
  const { gateway, jobs } = await startGateway();
  const { connect, service, store, runs, sent, notify, jobs: sync } = await launch(gateway);
  await connect();
  const routine = service.createRoutineFromSkill(briefing)!;
  await sync.syncAllToGateway();
  const [job] = jobs.values();
  expect(job?.payload.text).toContain('FIRST TIME');

  const run = { runId: 'cron-1', sessionKey: 'main' };
  const report = { jobId: job?.id, jobName: job?.name, runId: 'cron-1' };
  gateway.say('cron.fired', { ...report, payload: job?.payload });
  gateway.say('agent', { ...run, stream: 'assistant', data: { text: 'Three new leads' } });
  gateway.say('agent', { ...run, stream: 'lifecycle', data: { phase: 'end' } });
  const preview = `[SCHEDULED:${routine.id}] Three new leads`;
  // The output has already come by the agent's stream. This repeats it under the run's id, and the
  // next one has neither id nor job name: only the tag in its preview ties it to the routine.
  gateway.say('heartbeat', { status: 'skipped', ...report, preview });
  gateway.say('heartbeat', { status: 'skipped', preview });
  await vi.waitFor(() => expect(notify).toHaveBeenCalled());
  await sync.syncAllToGateway();

  const conversationId = conversationOf(routine.id);
  expect(sent('cron:conversation')).toEqual([{ id: conversationId, name: 'Morning Briefing' }]);
  expect(sent('agent:message')).toEqual([
    expect.objectContaining({
      content: 'Three new leads',
      sessionKey: conversationId,
      isProactive: true,
    }),
  ]);
  expect(notify).toHaveBeenCalledExactlyOnceWith({
    title: 'Morning Briefing',
    body: 'Three new leads',
    trigger: 'complete',
    onClick: expect.any(Function),
  });
  expect(runs.getRunHistory()).toEqual([expect.objectContaining({ success: true })]);
  expect(store.get(routine.id)?.runCount).toBe(1);
  // The count went from 0 to 1, which changes the prompt that `record` compares before and after,
  // so the job was given the text without the introduction.
  expect(jobs.get(job?.id ?? '')?.payload.text).toBe(
    `[SCHEDULED:${routine.id}]\n\nSum up my accounts.`,
  );
});

test('output alone is enough to know of a run; a failed one is told as failed', async () => {
  const { gateway } = await startGateway();
  const { connect, service, runs, sent, notify } = await launch(gateway);
  await connect();
  const routine = service.createRoutineFromSkill(briefing)!;
  const jobName = 'Tindral Routine: Morning Briefing';
  gateway.say('heartbeat', { status: 'skipped', preview: 'Good morning', jobName });
  gateway.say('cron.fired', { jobName, runId: 'cron-2' });
  const data = { phase: 'error', error: 'All models failed' };
  gateway.say('agent', { runId: 'cron-2', sessionKey: 'main', stream: 'lifecycle', data });
  const removed = 'Tindral Routine: Removed';
  gateway.say('heartbeat', { status: 'skipped', preview: 'Of a lost one', jobName: removed });
  gateway.say('heartbeat', { status: 'skipped', preview: 'Of a reminder', jobName: 'Call Ada' });
  await vi.waitFor(() => expect(notify).toHaveBeenCalledTimes(4));

  // Newest first. Four outputs were told but only two are here: the lost one and the reminder
  // belong to no routine, so no history entry is made for them.
  expect(runs.getRunHistory()).toEqual([
    expect.objectContaining({ success: false, error: 'All models failed' }),
    expect.objectContaining({ success: true, routineId: routine.id }),
  ]);
  expect(sent('agent:message').map(({ type, content }) => `${type}: ${content}`)).toEqual([
    'result: Good morning',
    'error: All models failed',
    'result: Of a lost one',
    'result: Of a reminder',
  ]);

  onTestFinished(() => void vi.useRealTimers());
  for (const preview of ['Good evening', 'Good night']) {
    // These reports name no run, so within 60 seconds of the last one they would count as its
    // echo. 61 seconds later each is a new run.
    vi.setSystemTime(Date.now() + 61_000);
    gateway.say('heartbeat', { status: 'skipped', preview, jobName });
    await vi.waitFor(() =>
      expect(sent('agent:message').at(-1)).toMatchObject({ content: preview }),
    );
  }
});

test('what ran while nobody listened is told as missed with the next connection', async () => {
  // Without fake timers this sets only the date: connections and waiting go on in real time.
  // Months count from 0, so this is 6 March, 7:00.
  vi.setSystemTime(new Date(2026, 2, 6, 7));
  onTestFinished(() => void vi.useRealTimers());
  const { gateway } = await startGateway();
  const { connect, client, service, sent } = await launch(gateway);
  await connect();
  service.createRoutineFromSkill(briefing);
  client.disconnect();
  vi.setSystemTime(new Date(2026, 2, 6, 8, 1));
  expect(sent('cron:missed-routines')).toEqual([]);
  await connect();
  expect(sent('cron:missed-routines')).toMatchObject([{ routines: [{ name: briefing.name }] }]);
});

test('a run by hand ends when the agent has ended, or at once when there is none', async () => {
  const { gateway } = await startGateway();
  const { connect, client, service, runs, store, askAgent, sent } = await launch(gateway);
  const { id } = service.createRoutineFromSkill(briefing)!;
  expect(await runs.runRoutine(id)).toMatchObject({
    success: false,
    error: 'Gateway not connected',
  });
  expect(store.get(id)?.runCount).toBe(0);

  await connect();
  expect(await runs.runRoutine(id)).toMatchObject({ success: true });
  const [conversation, prompt, runId] = askAgent.mock.lastCall as unknown as string[];
  expect([conversation, store.get(id)?.runCount]).toEqual([conversationOf(id), 1]);
  expect(prompt).toMatch(/^\[MANUAL_RUN:skill-briefing-.*FIRST TIME/s);
  // The one entry is the run that failed for want of a connection. The second was counted when the
  // agent took it on, but enters the history only with the result below.
  expect(runs.getRunHistory()).toHaveLength(1);
  client.emit('message', { type: 'result', content: 'Done', runId });
  expect(runs.getRunHistory()[0]).toMatchObject({ success: true });
  expect(sent('agent:message')).toEqual([]);
  await expect(runs.runRoutine('gone')).rejects.toThrow('Routine not found: gone');
});

test('the file keeps what can be read, and what cannot is put aside before it is replaced', () => {
  const path = join(folder, 'cron-routines.json');
  // The good entry leaves out several fields, which loading fills in. Of the other two, one has an
  // unknown type of schedule and one is no object: both are skipped and noted as unread.
  const good = { id: 'a', name: 'A', prompt: 'x', schedule: { type: 'daily', time: '8:00' } };
  const odd = { ...good, id: 'b', schedule: { type: 'monthly' } };
  const text = JSON.stringify({ v: 1, routines: [good, odd, null] });
  writeFileSync(path, text);
  const store = new RoutineStore(path);
  expect(store.list()).toEqual([
    expect.objectContaining({ ...good, enabled: true, runCount: 0, isBuiltIn: false }),
  ]);
  store.change('a', { lastRun: new Date(0) });
  const [aside] = readdirSync(folder).filter((name) => name.includes('damaged'));
  expect(readFileSync(join(folder, aside ?? ''), 'utf8')).toBe(text);
  expect(new RoutineStore(path).get('a')?.lastRun).toEqual(new Date(0));

  const ofLaterVersion = JSON.stringify({ v: 2, routines: [good] });
  writeFileSync(path, ofLaterVersion);
  // Nothing of version 2 was loaded, so there is no 'a' to delete, but deleting saves all the
  // same, and that first moves the unread file aside.
  new RoutineStore(path).delete('a');
  const texts = readdirSync(folder).map((name) => readFileSync(join(folder, name), 'utf8'));
  expect(texts).toContain(ofLaterVersion);
});

test('what a full disk has no room for is refused and undone', async () => {
  const { gateway } = await startGateway();
  const { service, store } = await launch(gateway);
  const schedule = { type: 'daily', time: '08:00' } as const;
  const { id } = service.createRoutine({ name: 'A', prompt: 'x', schedule });
  const before = store.list();
  // No file takes the place of a folder.
  const path = join(folder, 'cron-routines.json');
  rmSync(path);
  mkdirSync(path);
  expect(() => service.createRoutine({ name: 'B', prompt: 'x', schedule })).toThrow();
  expect(() => service.setEnabled(id, false)).toThrow();
  expect(() => service.deleteRoutine(id)).toThrow();
  expect(store.list()).toEqual(before);
  rmSync(path, { recursive: true });
  // The failed saves leave nothing behind that blocks later ones: with the folder gone this save
  // works and clears the failure.
  service.deleteRoutine(id);
  expect(new RoutineStore(path).list()).toEqual([]);
});

test('changes that make no routine are refused, and a skill decides over its own', async () => {
  const { gateway } = await startGateway();
  const { service, store } = await launch(gateway);
  const schedule = { type: 'daily', time: '08:00' } as const;
  expect(() => service.createRoutine({ name: '', prompt: 'x', schedule })).toThrow('needs a name');
  expect(service.createFromNaturalLanguage('every day at 25 look')).toBeUndefined();
  expect(existsSync(join(folder, 'cron-routines.json'))).toBe(false);

  const { id } = service.createRoutine({ name: 'A', prompt: 'x', description: 'd', schedule });
  // The time is merged into the schedule, whose type stays daily, while `id` and `runCount` are
  // not for the caller to change and are dropped.
  const updates = { schedule: { time: '09:30' }, id: 'other', runCount: 7 };
  expect(service.updateRoutine(id, updates)).toMatchObject({
    id,
    description: 'd',
    runCount: 0,
    schedule: { type: 'daily', time: '09:30' },
  });
  const own = service.createRoutineFromSkill(briefing)!;
  service.updateRoutine(own.id, { name: 'Mine', enabled: false });
  expect(store.get(own.id)).toMatchObject({ name: briefing.name, enabled: false, nextRun: null });
  expect(() => service.deleteRoutine(own.id)).toThrow('Unsave the skill');
});

test('a run that fails is told and stays missed; what the agent then brings after all counts', async () => {
  vi.setSystemTime(new Date(2026, 2, 6, 7));
  onTestFinished(() => void vi.useRealTimers());
  const { gateway } = await startGateway();
  const { connect, client, service, store, runs, sent, notify } = await launch(gateway);
  await connect();
  const { id } = service.createRoutineFromSkill(briefing)!;
  vi.setSystemTime(new Date(2026, 2, 6, 8, 1));
  const jobName = 'Tindral Routine: Morning Briefing';
  const missed = () => sent('cron:missed-routines').length;

  client.emit('cron-fired', { jobName, runId: 'cron-1' });
  // Listens before the gateway speaks, or the event could pass before anyone waits for it.
  const begun = once(client, 'run-begun');
  gateway.say('agent', { runId: 'cron-1', stream: 'lifecycle', data: { phase: 'start' } });
  await begun;
  service.tellMissed();
  expect(missed()).toBe(0);
  // The run was heard of, so it ends as failed and is taken back: the count goes from 1 to 0 and
  // `lastRun` to null, which makes 8:00 missed again.
  runs.endAll();
  expect(notify).toHaveBeenCalledOnce();
  expect(store.get(id)).toMatchObject({ lastRun: null, runCount: 0 });
  service.tellMissed();
  expect(missed()).toBe(1);

  client.emit('cron-fired', { jobName, runId: 'cron-2' });
  client.emit('message', { type: 'error', content: 'Overloaded', runId: 'cron-2' });
  // The second error is an echo and must not take the count back twice. The result after it does
  // count: 1 at the start, 0 after the error, 1 again now, with the failed entry in the history
  // replaced.
  client.emit('message', { type: 'error', content: 'Overloaded', runId: 'cron-2' });
  client.emit('message', { type: 'result', content: 'Three new leads', runId: 'cron-2' });
  // The same run, by another name.
  client.emit('heartbeat-skipped', { preview: 'Three new leads', jobName, runId: 'other' });
  client.emit('cron-fired', { jobName, runId: 'cron-3' });
  const stopped = { type: 'result', content: 'Stopped.', data: { aborted: true } } as const;
  client.emit('message', { ...stopped, runId: 'cron-3' });
  service.tellMissed();
  expect(missed()).toBe(1);
  expect(sent('agent:message').map(({ content }) => content)).toEqual([
    'The agent ended before it had finished',
    'Overloaded',
    'Three new leads',
    'Stopped.',
  ]);
  expect(runs.getRunHistory().map(({ success }) => success)).toEqual([false, true, false]);
  expect(store.get(id)?.runCount).toBe(1);
});

test('a routine that waits for another is not missed, but is when the gateway ends before its turn', async () => {
  vi.setSystemTime(new Date(2026, 2, 6, 7));
  onTestFinished(() => void vi.useRealTimers());
  const { gateway } = await startGateway();
  const { connect, client, service, runs, sent, notify } = await launch(gateway);
  await connect();
  const schedule = { type: 'daily', time: '08:00' } as const;
  for (const name of ['A', 'B']) service.createRoutine({ name, prompt: 'x', schedule });
  vi.setSystemTime(new Date(2026, 2, 6, 8, 1));
  for (const jobName of ['A', 'B']) client.emit('cron-fired', { jobName, runId: `run-${jobName}` });
  client.emit('run-begun', 'run-A');
  service.tellMissed();
  expect(sent('cron:missed-routines')).toEqual([]);

  // A was heard of and is ended as failed. B comes after it and was not, so it is taken back
  // without a word and leaves no entry in the history.
  runs.endAll();
  // Only the one that had begun was broken off.
  expect(notify.mock.calls).toMatchObject([[{ title: 'A' }]]);
  service.tellMissed();
  expect(sent('cron:missed-routines')).toMatchObject([
    { routines: [{ name: 'A' }, { name: 'B' }] },
  ]);
});

test('a run that fails leaves one by hand that has succeeded meanwhile', async () => {
  vi.setSystemTime(new Date(2026, 2, 6, 8));
  onTestFinished(() => void vi.useRealTimers());
  const { gateway } = await startGateway();
  const { connect, client, service, store, runs } = await launch(gateway);
  await connect();
  const { id } = service.createRoutineFromSkill(briefing)!;
  client.emit('cron-fired', { jobName: 'Tindral Routine: Morning Briefing', runId: 'cron-1' });
  const byHand = new Date(2026, 2, 6, 8, 1);
  vi.setSystemTime(byHand);
  await runs.runRoutine(id);
  client.emit('message', { type: 'error', content: 'Overloaded', runId: 'cron-1' });
  // The failed run began at 8:00, but `lastRun` is already 8:01 from the run by hand. As they
  // differ, only the count is taken back, from 2 to 1.
  expect(store.get(id)).toMatchObject({ lastRun: byHand, runCount: 1 });
  client.emit('message', { type: 'result', content: 'Three new leads', runId: 'cron-1' });
  expect(store.get(id)).toMatchObject({ lastRun: byHand, runCount: 2 });
});

test('a run counts though the agent tells of it under another id', async () => {
  const { gateway } = await startGateway();
  const { connect, client, service, store, runs, notify } = await launch(gateway);
  await connect();
  const { id } = service.createRoutineFromSkill(briefing)!;
  const jobName = 'Tindral Routine: Morning Briefing';
  // One that is over and one by hand say nothing of those after them.
  const other = service.createRoutine({ name: 'A', prompt: 'x', schedule: { type: 'daily' } });
  client.emit('cron-fired', { jobName: 'A', runId: 'over' });
  client.emit('message', { type: 'result', content: 'Done', runId: 'over' });
  await runs.runRoutine(other.id);
  client.emit('cron-fired', { jobName, runId: 'of-the-job' });
  client.emit('message', { type: 'result', content: 'Three new leads', runId: 'of-the-agent' });
  // 'of-the-job' was never heard of under its own id. Since no unfinished run by the clock comes
  // before it, it is dropped but stays counted. The one notification is that of 'over'.
  runs.endAll();
  expect(notify).toHaveBeenCalledOnce();
  expect(store.get(id)).toMatchObject({ runCount: 1, lastRun: expect.any(Date) });

  // What the next report tells is a run of its own.
  client.emit('heartbeat-skipped', { preview: 'None today', jobName });
  expect(store.get(id)?.runCount).toBe(2);
});

test('the next user hears nothing of the runs of the one before', async () => {
  const { gateway } = await startGateway();
  const { connect, client, service, runs, notify } = await launch(gateway);
  await connect();
  service.createRoutineFromSkill(briefing);
  const jobName = 'Tindral Routine: Morning Briefing';
  for (const runId of ['over', 'running']) client.emit('cron-fired', { jobName, runId });
  client.emit('message', { type: 'result', content: 'Done', runId: 'over' });
  // Drops the notification of the run that was over, so the last check is about the running one
  // alone.
  notify.mockClear();
  runs.forget();
  client.emit('message', { type: 'result', content: 'Three new leads', runId: 'running' });
  expect(runs.getRunHistory()).toEqual([]);
  expect(notify).not.toHaveBeenCalled();
});

test('the gateway learns at once that a routine was moved or switched off', async () => {
  const { gateway, jobs } = await startGateway();
  const { connect, service } = await launch(gateway);
  await connect();
  const schedule = { type: 'daily', time: '08:00' } as const;
  const { id } = service.createRoutine({ name: 'A', prompt: 'x', schedule });
  // Polls, because the changes return before the gateway has them. In the expression the minute
  // comes first: 09:30 becomes '30 9'.
  const job = (enabled: boolean, expr: string) =>
    vi.waitFor(() => expect([...jobs.values()]).toMatchObject([{ enabled, schedule: { expr } }]));
  await job(true, '0 8 * * *');
  service.updateRoutine(id, { schedule: { time: '09:30' } });
  await job(true, '30 9 * * *');
  service.setEnabled(id, false);
  await job(false, '30 9 * * *');
});
