/*
 * Tests the way of a message through ChatTurns to the router or the agent, and what a stop undoes
 * at each stage of it. The run registry is real and the other dependencies are stubs. What reaches
 * the gateway client is noted in one list and what goes to the page in another, so a test can
 * check the order of calls as well as their absence. Each test gets a fresh set, because runs stay
 * in the registry and stubs are given new behaviour.
 */
import { once } from 'node:events';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { AgentMessageEvent } from '../../../bridge/agent';
import type { ChatRouteDecision } from './chat-router';
import { ChatTurns } from './chat-turns';
import { RunRegistry } from './run-registry';

const toAgent: ChatRouteDecision = { needsSkill: true, elapsedMs: 1 };
const answered = (reply: string): ChatRouteDecision => ({ needsSkill: false, reply, elapsedMs: 1 });

function setUp() {
  const registry = new RunRegistry();
  const shown: AgentMessageEvent[] = [];
  const calls: string[] = [];
  // Unless a test says otherwise, the router passes everything on to the agent.
  const classify = vi.fn(async () => toAgent);
  const sendMessage = vi.fn(async (text: string, conversationId?: string) => {
    // The busy conversations are read at the moment of sending, so the entry shows what the
    // registry held then and not afterwards.
    calls.push(`send ${conversationId}: ${text} (busy: ${registry.runningTaskIds()})`);
    return { runId: 'r' };
  });
  const abortAgent = vi.fn(
    async (conversationId?: string) => void calls.push(`abort ${conversationId}`),
  );
  const prepareGateway = vi.fn(async (_sessionKey: string, _calledOff: AbortSignal) => {});
  const stopJobs = vi.fn();
  let runs = 0;
  const turns = new ChatTurns({
    registry,
    classify,
    jobs: { isAtWork: () => false, stop: stopJobs },
    client: { sendMessage, abortAgent, generateRunId: () => `run-${++runs}` },
    send: (_channel, ...[payload]) => void shown.push(payload as AgentMessageEvent),
    freshenSignIn: async () => {},
    prepareGateway,
    // With an empty manifest the router would not be asked at all, and the tests about it would
    // prove nothing.
    getSkillManifest: () => [{ folder: 'x', name: 'x', description: 'x' }],
    onUserMessage: () => {},
  });
  return {
    registry,
    shown,
    calls,
    stopJobs,
    classify,
    prepareGateway,
    sendMessage,
    abortAgent,
    turns,
  };
}
let room: ReturnType<typeof setUp>;
beforeEach(() => {
  room = setUp();
});
afterEach(() => vi.useRealTimers());

test('a message for the agent is bound to its conversation before it is sent', async () => {
  const { turns, calls } = room;
  expect(await turns.send('Find leads', 'x', [], 'Before. ')).toEqual({ success: true });
  // The prior context is put directly before the text, which is why it brings its own space.
  expect(calls).toEqual(['send x: Before. Find leads (busy: x)']);
});

test('a skill goes to the agent without asking the router', async () => {
  const { turns, calls, classify } = room;
  await turns.send('[RUNNING SKILL: News (/news)]\n\nGet the news', 'x');
  expect(calls).toHaveLength(1);
  expect(classify).not.toHaveBeenCalled();
});

test('the router types its own reply, and a stop ends it', async () => {
  vi.useFakeTimers();
  const { turns, shown, calls, classify, registry } = room;
  classify.mockResolvedValue(answered('a'.repeat(100)));
  await turns.send('Hi', 'x');
  // Types the reply to its end; the conversation must then be free again.
  vi.runAllTimers();
  expect(shown).toHaveLength(23);
  expect(shown.at(-1)).toMatchObject({ type: 'result', content: 'a'.repeat(100), sessionKey: 'x' });
  expect(registry.runningTaskIds()).toEqual([]);

  await turns.send('Hi', 'x');
  await turns.stop('x');
  vi.runAllTimers();
  // The first reply took 23 events, the second adds a single one: timers left over after the stop
  // bring nothing more.
  expect(shown).toHaveLength(24);
  // The stop doesn't bother the agent either: the conversation was busy, but had no run at the
  // gateway.
  expect(calls).toEqual([]);
});

test.each([
  ['the agent', toAgent],
  ['the router', answered('Hello')],
])('a stop while the router thinks keeps the message from %s', async (_who, decision) => {
  const { turns, shown, calls, classify, registry } = room;
  // Gets the promise's resolver below, so that the test chooses when the router answers.
  let decide = (_: ChatRouteDecision) => {};
  classify.mockReturnValue(new Promise((resolve) => (decide = resolve)));
  const sending = turns.send('Hi', 'x');
  // The sign-in is freshened first, so the router is asked a little later. A stop before that
  // would end the message too early to test this case.
  await expect.poll(() => classify).toHaveBeenCalled();
  await turns.stop('x');
  decide(decision);
  // A message that was stopped counts as done, not as failed.
  expect(await sending).toEqual({ success: true });
  expect([calls, shown, registry.runningTaskIds()]).toEqual([[], [], []]);
});

// The rows use the room only when they run, by which time it has been set up.
test.each([
  ['a stop', async () => expect(await room.turns.stop('x')).toEqual({ success: true })],
  ['another user', async () => room.turns.callOff()],
])(
  '%s keeps a message that waits for the gateway from it, and frees the conversation',
  async (_, end) => {
    const { turns, calls, prepareGateway, abortAgent, registry } = room;
    // A stop that turned to the agent here would fail. That it succeeds shows that it left the
    // agent alone.
    abortAgent.mockRejectedValue(new Error('Not connected'));
    // The gateway gets ready only once the message is called off, so the check after the wait is
    // what keeps it from being sent.
    prepareGateway.mockImplementation((_, calledOff) => once(calledOff, 'abort').then(() => {}));
    const sending = turns.send('Hi', 'x');
    await expect.poll(() => prepareGateway).toHaveBeenCalled();
    expect(registry.runningTaskIds()).toEqual(['x']);
    await end();
    // The conversation is free at once, before the sending itself has come to its end.
    expect(registry.runningTaskIds()).toEqual([]);
    expect(await sending).toEqual({ success: true });
    expect(calls).toEqual([]);
  },
);

// The same words are sent three times. Conversation x is idle at first, so they are a message; y
// is idle too, though x is busy by then; the third time x is at work, and they stop it. The runs
// last because no event ends them here.
test('stop words stop only what runs; otherwise they are a message', async () => {
  const { turns, calls, registry, stopJobs } = room;
  const text = 'cancel my meeting with Bob';
  await turns.send(text, 'x');
  await turns.send(text, 'y');
  await turns.send(text, 'x');
  expect(calls).toEqual([`send x: ${text} (busy: x)`, `send y: ${text} (busy: x,y)`, 'abort x']);
  expect(registry.runningTaskIds()).toEqual(['y']);
  expect(stopJobs).toHaveBeenCalledExactlyOnceWith('stopped', 'x');
});

test("a stop that names no conversation stops the agent's own work and all jobs", async () => {
  const { turns, calls, registry, stopJobs } = room;
  await turns.send('Find leads', 'x');
  await turns.stop();
  // The first entry is the message itself. Nothing runs in the agent's own session, and the abort
  // is sent all the same.
  expect(calls.slice(1)).toEqual(['abort main']);
  expect(registry.runningTaskIds()).toEqual(['x']);
  expect(stopJobs).toHaveBeenCalledExactlyOnceWith('stopped', undefined);
});

// The run is bound before it is sent, so a refusal has to release it and clear the pending send as
// well.
test('a message that the gateway refuses leaves nothing running', async () => {
  const { turns, sendMessage, registry } = room;
  sendMessage.mockRejectedValue(new Error('Not connected'));
  expect(await turns.send('Hi', 'x')).toEqual({ success: false, error: 'Not connected' });
  expect(registry.runningTaskIds()).toEqual([]);
});

test("a paused project's conversation is stopped and told, or the failure is", async () => {
  const { turns, calls, abortAgent } = room;
  await turns.stopAndTell('x', 'Paused.');
  // Nothing was running, yet the abort goes out first: the registry may not know of all that the
  // agent does.
  expect(calls).toEqual(['abort x', 'send x: [SYSTEM] Paused. (busy: x)']);
  abortAgent.mockRejectedValue(new Error('Not connected'));
  expect(await turns.stopAndTell('x', 'Paused.')).toEqual({
    success: false,
    error: 'Not connected',
  });
  // Still the two entries from before: the rejecting stub notes nothing, and after a failed stop
  // the agent is not told.
  expect(calls).toHaveLength(2);
});
