import { performance } from 'node:perf_hooks';
import { setTimeout as wait } from 'node:timers/promises';
import { serialize } from 'node:v8';
import type { SafeSend } from '../../shell/channels';
import { GatewayConnection } from '../gateway/gateway-connection';
import { GatewayEvents } from '../gateway/gateway-events';
import type { GatewayEventFrame } from '../gateway/gateway-frames';
import { jobsWithoutBackend } from '../progress/jobs-fixture';
import { EventForwarding } from './event-forwarding';
import { RunRegistry } from './run-registry';

const STEP = 40;
const STEPS_AT_A_TIME = 40;
const PLACES = 5;

/**
 * Lets a reply grow to this length in steps of 40 characters, one each millisecond, and returns how
 * many microseconds a step takes: from the message that the socket hands over to the copy that goes to
 * the page. Long replies are sampled in a few places from their beginning to their end.
 */
export async function timePerStreamEvent(replyLength: number): Promise<number> {
  const line = new Line();
  let sum = 0;
  for (let place = 1; place <= PLACES; place++) {
    const end = Math.max((replyLength * place) / PLACES, STEP * STEPS_AT_A_TIME);
    let best = Number.POSITIVE_INFINITY;
    // Other programs disturb some rounds; the quietest tells the truth.
    for (let round = 0; round < 6; round++) best = Math.min(best, await line.timeSteps(end));
    sum += best;
  }
  return sum / PLACES;
}

class Line extends GatewayConnection {
  private worked = 0;
  private isTimed = false;
  private readonly events = new GatewayEvents(this, () => {});

  constructor() {
    super('ws://127.0.0.1');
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
    this.time(() => this.events.handle(frame));
  }

  /** The last steps of a reply that ends there. */
  async timeSteps(end: number): Promise<number> {
    const runId = `run-${Math.random()}`;
    const messages = Array.from({ length: STEPS_AT_A_TIME + 1 }, (_, step) =>
      message(runId, end - (STEPS_AT_A_TIME - step) * STEP),
    );
    // What came before them, with the time it takes to be handed on.
    this.handleMessage(messages.shift()!);
    await wait(40);
    this.worked = 0;
    for (const data of messages) {
      this.time(() => this.handleMessage(data));
      await wait(1);
    }
    await wait(40);
    return (this.worked * 1000) / STEPS_AT_A_TIME;
  }

  private time(work: () => void): void {
    // What is handed on at once is timed already.
    const isPart = this.isTimed;
    const start = performance.now();
    this.isTimed = true;
    work();
    this.isTimed = isPart;
    if (!isPart) this.worked += performance.now() - start;
  }
}

const PARAGRAPH = 'Moltbot found **Ann Lee** at Acme, a firm of 40, and wrote to her <today>.\n- ';

function message(runId: string, length: number): Buffer {
  const text = PARAGRAPH.repeat(Math.ceil(length / PARAGRAPH.length)).slice(0, length);
  const conversationId = '10000000-0000-4000-8000-000000000000';
  const payload = { runId, sessionKey: conversationId, stream: 'assistant', data: { text } };
  return Buffer.from(JSON.stringify({ type: 'event', event: 'agent', payload }));
}
