/*
 * Puts events on a bare emitter in the gateway client's place and checks what `EventForwarding`
 * passes on to the page. The registry is a real one: a test binds a run to a conversation, emits
 * events for that run, then looks at `sent` and at the runs still going. An emitter calls its
 * listeners before `emit` returns, so the expectations can follow directly. Registry, client and
 * `sent` are new for each test.
 */
import { EventEmitter } from 'node:events';
import { beforeEach, expect, test, vi } from 'vitest';
import type { Done } from '../../../bridge/results';
import type { SafeSend } from '../../shell/channels';
import type { GatewayEmitter, GatewayEventMap } from '../gateway/gateway-events';
import { jobsWithoutBackend } from '../progress/jobs-fixture';
import { LongJobs } from '../progress/long-jobs';
import { EventForwarding } from './event-forwarding';
import { RunRegistry } from './run-registry';

let registry: RunRegistry;
let client: GatewayEmitter & { isConnected(): boolean };
let sent: [string, Record<string, unknown>][];
let isGatewayReady: boolean;
let listen: (jobs: LongJobs) => void;
const clearModelCooldown = vi.fn();
const onAnswer = vi.fn();
beforeEach(() => {
  registry = new RunRegistry();
  // `isConnected` is a plain property here, so that a test can spy on it and play a lost
  // connection.
  client = Object.assign(new EventEmitter<GatewayEventMap>(), { isConnected: () => true });
  sent = [];
  isGatewayReady = true;
  const send: SafeSend = (channel, ...[payload]) =>
    void sent.push([channel, payload as Record<string, unknown>]);
  // Kept as a function so that a test can put a second forwarding, with jobs of its own, on the
  // same client.
  listen = (jobs) =>
    new EventForwarding({
      registry,
      send,
      jobs,
      // Reads the variable at each call, so a test can let the gateway go in the middle of a run.
      isGatewayReady: () => isGatewayReady,
      clearModelCooldown,
      onAnswer,
    }).listenTo(client);
  listen(jobsWithoutBackend(send));
});

test("a run's messages reach its conversation until its result is there", () => {
  registry.bind('r', 'x');
  client.emit('message', { type: 'progress', content: 'I am Clawd', runId: 'r' });
  client.emit('message', {
    type: 'result',
    content: 'I am Clawd.',
    runId: 'r',
    sessionKey: 'main',
  });
  // The first result released the run, and `main` is no conversation, so this one finds no
  // receiver and is dropped.
  client.emit('message', { type: 'result', content: '', runId: 'r', sessionKey: 'main' });
  // Both texts name `x`, though the result came with `main`: the binding counts for more than the
  // event's session. `toEqual` overlooks the `data` key that is sent as undefined.
  expect(sent.map(([, payload]) => payload)).toEqual([
    { type: 'progress', content: 'I am Tindral', runId: 'r', sessionKey: 'x' },
    { type: 'result', content: 'I am Tindral.', runId: 'r', sessionKey: 'x' },
  ]);
  expect(onAnswer).toHaveBeenCalledExactlyOnceWith('x', 'I am Tindral.');
  expect(registry.runningTaskIds()).toEqual([]);
});

test('a run that fails and is tried again still belongs to its conversation', () => {
  registry.bind('r', 'x');
  client.emit('message', { type: 'error', content: 'Overloaded', runId: 'r' });
  client.emit('tool-call', { runId: 'r', tool: 'read', timestamp: 1 });
  // A tool that answers late is no sign that the run goes on.
  expect(registry.runningTaskIds()).toEqual([]);
  // New text does revive the run. Messages go through `registry.resolve`, while a tool call only
  // looks its run up with `find`.
  client.emit('message', { type: 'progress', content: 'He', runId: 'r' });
  expect(registry.runningTaskIds()).toEqual(['x']);
  client.emit('message', { type: 'result', content: 'Here', runId: 'r' });
  // Error, tool call, progress and result: all four got through, even the tool call that came
  // while the run counted as failed.
  expect(sent.map(([, { sessionKey }]) => sessionKey)).toEqual(['x', 'x', 'x', 'x']);
  expect(registry.runningTaskIds()).toEqual([]);
});

test('of a stopped run only the last word is still heard', () => {
  const conversationId = '10000000-0000-4000-8000-000000000000';
  registry.bind('r', conversationId);
  // Releasing by conversation is how a user's stop looks to the registry, and `wasStopped` then
  // holds for the run.
  registry.releaseConversation(conversationId);
  client.emit('message', {
    type: 'progress',
    content: 'Late',
    runId: 'r',
    sessionKey: conversationId,
  });
  // It names the right conversation and is dropped even so, because a stopped run is checked for
  // before the session is looked at.
  client.emit('tool-call', { runId: 'r', tool: 'read', timestamp: 1, sessionKey: conversationId });
  expect([sent, registry.runningTaskIds()]).toEqual([[], []]);
  // Only progress and tool calls of a stopped run are held back. Its result passes, since the page
  // needs it to close the answer.
  client.emit('message', {
    type: 'result',
    content: 'Stopped.',
    runId: 'r',
    sessionKey: conversationId,
  });
  expect(sent).toHaveLength(1);
});

test("what the agent does in a session of its own reaches no conversation, and that isn't worth a word", () => {
  const warn = vi.spyOn(console, 'warn').mockReturnValue();
  // A named session marks the agent's own work, which is expected. Without a name, as in the next
  // event, nobody can tell whose run it is, so that one gets a warning.
  client.emit('message', { type: 'result', content: 'News', runId: 'cron', sessionKey: 'main' });
  expect([sent, warn.mock.calls]).toEqual([[], []]);
  client.emit('message', { type: 'result', content: 'Whose?', runId: 'stray' });
  expect(warn).toHaveBeenCalledOnce();
  warn.mockRestore();
});

test('a text that only reports progress sends the progress and no message', () => {
  registry.bind('r', 'x');
  const content = '<<tindral:lead_progress:{"found":3}>>';
  client.emit('message', { type: 'progress', content, runId: 'r' });
  // The marker is read before the empty text is discarded. In the other order the progress would
  // be lost along with the message.
  expect(sent).toEqual([['lead-progress', expect.objectContaining({ found: 3, sessionKey: 'x' })]]);
});

test("a tool call belongs to its run's conversation, whatever session it names", () => {
  registry.bind('r', 'x');
  client.emit('tool-call', { runId: 'r', tool: 'read', timestamp: 1, sessionKey: 'main' });
  expect(sent).toEqual([
    ['agent:tool-call', { runId: 'r', tool: 'read', timestamp: 1, sessionKey: 'x' }],
  ]);
});

test('models that all failed may be tried again at once', () => {
  registry.bind('r', 'x');
  client.emit('message', { type: 'error', content: 'All models failed', runId: 'r' });
  expect(clearModelCooldown).toHaveBeenCalledOnce();
});

test('runs outlive a lost connection, but not a lost gateway', () => {
  registry.bind('r', 'x');
  client.emit('disconnected');
  expect(registry.runningTaskIds()).toEqual(['x']);
  // Only this differs between the two disconnects. With the gateway gone, `endLostRuns` closes
  // what the first one left running.
  isGatewayReady = false;
  client.emit('disconnected');
  expect(registry.runningTaskIds()).toEqual([]);
});

test('a search is followed while the agent is away, which gets the results with the connection', async () => {
  vi.useFakeTimers();
  // Succeeds only while connected, so the first attempt to hand over the results fails and they
  // have to be kept.
  const tell = vi.fn(async () => ({ success: client.isConnected() }) as Done);
  const jobs = new LongJobs({
    send: () => {},
    read: async () => ({ status: 'completed_no_results' }),
    tell,
    generateRunId: () => 'run',
    datasetLink: (id) => id,
  });
  // The forwarding from `beforeEach` still listens too, but its jobs know nothing of this search
  // and don't touch `tell`.
  listen(jobs);
  const table_id = '10000000-0000-4000-8000-000000000000';
  // The `table_id` in the output gives the jobs a dataset to follow, so the search no longer
  // depends on its run.
  jobs.noteToolCall('x', { input: 'leads-query generate', output: { table_id } });
  const isConnected = vi.spyOn(client, 'isConnected').mockReturnValue(false);
  client.emit('disconnected');
  await vi.advanceTimersByTimeAsync(60_000);
  // One attempt in a whole minute: a failed hand-over isn't repeated while the connection is away.
  expect(tell).toHaveBeenCalledOnce();
  isConnected.mockReturnValue(true);
  // `noteConnected` makes the second attempt within this call. `isConnected` has to be true by
  // then, or it would fail again.
  client.emit('connected');
  expect(tell).toHaveBeenCalledTimes(2);
  vi.useRealTimers();
});
