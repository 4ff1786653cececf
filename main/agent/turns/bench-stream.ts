import { once } from 'node:events';
import { performance } from 'node:perf_hooks';
import { serialize } from 'node:v8';
import { Worker } from 'node:worker_threads';
import type { SafeSend } from '../../shell/channels';
import { GatewayConnection } from '../gateway/gateway-connection';
import { GatewayEvents } from '../gateway/gateway-events';
import type { GatewayEventFrame } from '../gateway/gateway-frames';
import { jobsWithoutBackend } from '../progress/test-jobs';
import { EventForwarding } from './event-forwarding';
import { RunRegistry } from './run-registry';

/**
 * Streams replies of this length over a real socket, in steps of 40 characters, and returns how many
 * microseconds of this thread an event takes: from the socket to the copy that goes to the page.
 */
export async function timePerStreamEvent(replyLength: number): Promise<number> {
  const gateway = new Worker(gatewaySource, { eval: true, workerData: replyLength });
  const [port] = await once(gateway, 'message');
  const line = new Line(`ws://127.0.0.1:${port}`);
  await line.connect();

  // The quietest of a few rounds: the first warms up, and other programs disturb some.
  const rounds: number[] = [];
  for (let round = 0; round < 4; round++) {
    const before = performance.eventLoopUtilization();
    line.heard = 0;
    gateway.postMessage('stream');
    await once(line, 'stream-end');
    const { active } = performance.eventLoopUtilization(before);
    rounds.push((active * 1000) / line.heard);
  }
  line.disconnect();
  await gateway.terminate();
  return Math.min(...rounds);
}

class Line extends GatewayConnection {
  heard = 0;
  private readonly events = new GatewayEvents(
    (name, payload) => this.emit(name, payload),
    () => {},
  );

  constructor(url: string) {
    super(url);
    const send: SafeSend = (_channel, ...payload) => void serialize(payload);
    new EventForwarding({
      registry: new RunRegistry(),
      send,
      jobs: jobsWithoutBackend(send),
      isGatewayReady: () => true,
      clearModelCooldown: () => {},
      onAnswer: () => {},
    }).listenTo(this);
  }

  protected override handleEvent(frame: GatewayEventFrame): void {
    this.heard += 1;
    this.events.handle(frame);
    if (frame.event === 'bench.end') this.emit('stream-end');
  }
}

/** In a thread of its own, so that its work isn't counted. Each round streams at least 800 events. */
const gatewaySource = `
const { parentPort, workerData: length } = require('node:worker_threads');
const { WebSocketServer } = require('ws');
const sessionKey = '10000000-0000-4000-8000-000000000000';
const paragraph = 'Moltbot found **Ann Lee** at Acme, a firm of 40, and wrote to her <today>.\\n- ';
const reply = paragraph.repeat(Math.ceil(length / paragraph.length)).slice(0, length);
const server = new WebSocketServer({ host: '127.0.0.1', port: 0 }, () =>
  parentPort.postMessage(server.address().port),
);
server.on('connection', (socket) => {
  const say = (event, payload) => socket.send(JSON.stringify({ type: 'event', event, payload }));
  socket.on('message', (data) => {
    const payload = { type: 'hello-ok' };
    socket.send(JSON.stringify({ type: 'res', id: JSON.parse(data).id, ok: true, payload }));
  });
  parentPort.on('message', async () => {
    for (let sent = 0, run = 0; sent < 800; run++) {
      const runId = 'run-' + run + Math.random();
      for (let end = 40; end <= length; end += 40, sent++) {
        say('agent', { runId, sessionKey, stream: 'assistant', data: { text: reply.slice(0, end) } });
        await new Promise((resolve) => setTimeout(resolve, 1));
      }
      say('chat', { runId, sessionKey, state: 'final' });
    }
    say('bench.end', {});
  });
});
`;
