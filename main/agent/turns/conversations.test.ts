/*
 * Takes conversations from the user's message to the answer on the page while the gateway starts
 * late, drops its connection, hangs or dies. `startAgent` sets up the whole agent; a second set of
 * faults is for the gateway that follows the first. The usual order is `host.start`, `link.open`,
 * then `turns.send`, which resolves once the message is taken. The answer itself is awaited with
 * `ending`, or looked for in `messages`, and `sent` holds what went to the page on every channel.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { startAgent } from '../../../standins/gateway/agent-fixture';
import { FakeGateway } from '../../../standins/gateway/fake-gateway-fixture';
import { GatewayClient } from '../gateway/gateway-client';
import { openConversations } from './conversations';
import { RunRegistry } from './run-registry';

const one = '10000000-0000-4000-8000-000000000000';
const two = '20000000-0000-4000-8000-000000000000';
/**
 * What `send` and `stop` resolve with. It says that the request was accepted, not that a run has
 * ended or gone well.
 */
const taken = { success: true };

test('a lead search goes on after its run, and its results come by themselves', async () => {
  const { host, link, turns, registry, sent, messages, ending } = await startAgent({});
  await host.start();
  await link.open();
  expect(await turns.send('Find 5 fintech companies in Berlin', one)).toEqual(taken);
  // The first run ends with a promise only. The table is no part of it, so the search has to
  // outlive the run that began it.
  expect(await ending(one)).toMatchObject({
    type: 'result',
    content: expect.stringMatching(
      /^> No model[\s\S]*I'll search for 5 fintech[\s\S]*by itself\.$/,
    ),
  });
  // Nothing more is sent from here. `LongJobs` follows the search and, through `tell`, has the
  // agent speak again in the same conversation, so a second result appears.
  await vi.waitFor(() => {
    const { type, content } = messages(one).at(-1)!;
    expect([type, content]).toEqual(['result', expect.stringContaining('| Berlin |')]);
  }, 30_000);
  const progress = sent.filter(({ channel }) => channel === 'lead-progress');
  expect(progress.at(-1)?.payload).toMatchObject({
    found: 5,
    status: 'completed',
    ended: 'finished',
  });

  // The agent's progress markers travel inside its text. They have to be cut out before the text
  // is shown and reach the page as `lead-progress` instead.
  expect(JSON.stringify(messages(one))).not.toContain('tindral:lead_progress');
  for (const channel of ['agent:message', 'agent:tool-call', 'lead-progress']) {
    const payloads = sent.filter((event) => event.channel === channel);
    // Without this check, a channel that carried nothing would pass, since the loop below would
    // have nothing to look at.
    expect(payloads.length).toBeGreaterThan(0);
    for (const { payload } of payloads) expect(payload).toMatchObject({ sessionKey: one });
  }
  expect(registry.runningTaskIds()).toEqual([]);
});

test('before each message the gateway learns whose it is, and may ask the model again', async () => {
  // The gateway and the dependencies write to one list, so it shows the order across both sides of
  // the connection.
  const steps: string[] = [];
  const gateway = await FakeGateway.start({
    'chat.send': ({ sessionKey }) => {
      steps.push(`send ${sessionKey}`);
      return {};
    },
  });
  onTestFinished(() => gateway.close());
  const nothing = () => {};
  const { link, turns } = openConversations({
    client: new GatewayClient(gateway.url),
    token: 'token',
    registry: new RunRegistry(),
    send: nothing,
    followGateway: nothing,
    restartGateway: async () => {},
    isGatewayReady: () => true,
    freshenSignIn: async () => void steps.push('freshen sign-in'),
    clearModelCooldown: () => void steps.push('clear cooldown'),
    nameSession: (conversationId) => void steps.push(`name ${conversationId}`),
    getSkillManifest: () => [],
    classify: () => Promise.reject(new Error('not asked')),
    onUserMessage: nothing,
    onAnswer: nothing,
    read: async () => ({}),
    datasetLink: (id) => id,
  });
  await link.open();
  // Two conversations, because the name has to be given anew for each message. Otherwise the
  // second one's model calls would count as the first one's.
  for (const id of [one, two]) {
    await turns.send('Find leads', id);
    const expected = ['freshen sign-in', 'clear cooldown', `name ${id}`, `send ${id}`];
    // `splice(0)` empties the list as it returns it, so the second round is compared with its own
    // four steps only.
    expect(steps.splice(0)).toEqual(expected);
  }
  link.close();
});

test('two runs at once, told out of turn, twice and with a stranger among them, each end once', async () => {
  const faults = { eventsFirst: true, resultTwice: true, strayRun: true };
  const { host, link, turns, client, sent, messages, ending } = await startAgent(faults);
  await host.start();
  await link.open();
  // Both runs are under way together, so an event can only find its conversation by its run.
  await Promise.all([turns.send('Show me a table', one), turns.send('Write a long reply', two)]);
  const [table, long] = await Promise.all([ending(one), ending(two)]);
  expect(table.content).toContain('| Channel |');
  expect(long.content).toContain('# Outreach, step by step');

  // A round trip to the gateway gives a repeated result time to arrive before the messages are
  // counted.
  await client.callGatewayMethod('health');
  for (const id of [one, two])
    expect(messages(id).filter(({ type }) => type !== 'progress')).toHaveLength(1);
  expect(JSON.stringify(sent)).not.toContain('Nobody asked for this');
});

test.each([
  ['late', { readyAfterMs: 300 }],
  ['never', { neverReady: true }],
])('a gateway that says %s that it is ready works all the same', async (_when, faults) => {
  const { host, link, turns, ending } = await startAgent(faults);
  await host.start();
  // Tried again until it succeeds, since a gateway that is still starting may turn down the first
  // attempts.
  await vi.waitFor(() => link.open(), 30_000);
  await turns.send('thanks', one);
  expect((await ending(one)).type).toBe('result');
});

test('a port that is taken is reported, and nobody there is taken for the gateway', async () => {
  const { host, link } = await startAgent({ portInUse: true });
  await expect(host.start()).rejects.toThrow('has the gateway port');
  expect(host.isReady).toBe(false);
  await expect(link.open()).rejects.toThrow('ECONNREFUSED');
});

test('a connection that drops in mid-run costs nothing of the answer', async () => {
  const { host, link, turns, client, ending } = await startAgent({ dropAfterTexts: 3 });
  await host.start();
  await link.open();
  await turns.send('Show me a table', one);
  // The drop has to be noticed first. If `open` came earlier, it could still find the old
  // connection in place.
  await expect.poll(() => client.isConnected()).toBe(false);
  await link.open();
  // The pattern wants the answer's first words and some from far below, so text from before and
  // after the gap has to be there.
  expect(await ending(one)).toMatchObject({
    type: 'result',
    content: expect.stringMatching(/^> No model[\s\S]*under \[Campaigns\]/),
  });
});

test('a gateway that ends in mid-run says so, is back by itself and takes the next message', async () => {
  const { host, gateways, link, turns, messages, registry, ending } = await startAgent({});
  await host.start();
  await link.open();
  await turns.send('Write a long reply', one);
  // More than two messages show that the run is under way. A gateway killed sooner might not have
  // taken the message, which then leaves no run to report as lost.
  await expect.poll(() => messages(one).length).toBeGreaterThan(2);
  gateways[0]!.kill('SIGKILL');
  expect(await ending(one)).toMatchObject({
    type: 'error',
    content: expect.stringContaining('ended before'),
  });
  expect(registry.runningTaskIds()).toEqual([]);

  // No `link.open` here: `send` itself waits in `prepareGateway` until the link to the new gateway
  // is open.
  expect(await turns.send('thanks', two)).toEqual(taken);
  expect((await ending(two)).type).toBe('result');
  expect(gateways).toHaveLength(2);
});

test('a gateway that hangs is replaced', async () => {
  const { host, gateways, link } = await startAgent({});
  await host.start();
  // A stopped process keeps its port, and the system still accepts connections for it, so the link
  // gets no refusal, only silence.
  gateways[0]!.kill('SIGSTOP');
  // Only these two are faked. Sockets and child processes go on in real time.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  // Brings the real timers back even if an expectation fails before the end of the test.
  onTestFinished(() => void vi.useRealTimers());
  // Not awaited yet: its time limit runs on the fake clock, which stands still until it is moved
  // on below.
  const connection = link.open();
  vi.advanceTimersByTime(30_000);
  await expect(connection).rejects.toThrow('does not answer');
  await vi.waitFor(() => {
    // Each attempt moves the clock on by another second, so that delays set on the way to the
    // replacement run out too.
    vi.advanceTimersByTime(1_000);
    expect(gateways).toHaveLength(2);
  });
  vi.useRealTimers();
  await vi.waitFor(() => link.open(), 30_000);
});

test('a message sent while the gateway is away waits for it, or is stopped at once', async () => {
  // The first gateway exits at once and the second has no faults, so the messages are sent in the
  // time between them.
  const ends = { exitAfterMs: 0 };
  const { host, gateways, link, turns, registry, messages, ending } = await startAgent(ends, {});
  await host.start();
  // Not awaited, since neither settles while there is no gateway. Both runs are in the registry
  // all the same, which is what lets `stop` find one.
  const sending = [turns.send('thanks', one), turns.send('thanks', two)];
  await expect.poll(() => registry.runningTaskIds()).toEqual([one, two]);
  expect(await turns.stop(two)).toEqual(taken);
  expect(registry.runningTaskIds()).toEqual([one]);

  await vi.waitFor(() => link.open(), 30_000);
  // The stopped message also resolves as taken. Being called off is no failure, and its
  // conversation stays empty.
  expect(await Promise.all(sending)).toEqual([taken, taken]);
  expect((await ending(one)).type).toBe('result');
  expect(messages(two)).toEqual([]);
  expect(gateways).toHaveLength(2);
});

test('the page hears when a new gateway refuses the connection', async () => {
  const { host, link, client, sent } = await startAgent({}, { refuseHandshake: true });
  await host.start();
  await link.open();
  // The second gateway is the one that refuses. The first connection was good, so the page has a
  // change to hear of.
  await host.restart();
  const status = { channel: 'agent:status', payload: { connected: false } };
  await expect.poll(() => sent).toContainEqual(status);
  await expect(link.open()).rejects.toThrow('handshake failed');
  expect(client.isConnected()).toBe(false);
});

test.each([
  ['with text', 'Write a long reply', /^> No model/],
  ['without text', 'thanks', /^Stopped\.$/],
])('a run stopped %s ends with what was said', async (_how, text, said) => {
  const { host, services, link, turns, registry, messages, ending } = await startAgent({});
  await host.start();
  await link.open();
  const speaks = text !== 'thanks';
  // Keeps the model silent, so the run is still open and has said nothing when it is stopped.
  if (!speaks) services.faults.add({ kind: 'no-answer', path: '*/messages' });
  await turns.send(text, one);
  if (speaks) await expect.poll(() => messages(one).length).toBeGreaterThan(2);
  // The word itself is the command: sent as a message, it ends the running turn instead of
  // starting another.
  expect(await turns.send('stop', one)).toEqual(taken);
  expect(await ending(one)).toMatchObject({
    type: 'result',
    content: expect.stringMatching(said),
    data: { aborted: true },
  });
  expect(registry.runningTaskIds()).toEqual([]);
});
