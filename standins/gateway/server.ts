/*
 * Serves the agent's methods over WebSocket as JSON frames: a `req` is answered by a `res` with
 * the same id, and events go out unasked. A client first has to `connect` with the token, which
 * puts it into `clients`; that set decides who may call methods and who receives events. The
 * agent's events pass through `faultyEmit` and `tell` to reach them, and faults can hold back or
 * reorder answers on the way.
 */
import { createHash, randomUUID, timingSafeEqual } from 'node:crypto';
import { once } from 'node:events';
import type { AddressInfo } from 'node:net';
import { type WebSocket, WebSocketServer } from 'ws';
import { z } from 'zod';
import { messageOf } from '../../bridge/shared/message-of';
import { type Faults, faultyEmit } from './faults';
import { createMethods } from './methods';
import type { Emit } from './sessions';

/**
 * `params` stays unknown here: `connect` and the handlers that take parameters parse their own.
 */
const requestFrame = z.object({
  type: z.literal('req'),
  id: z.string(),
  method: z.string(),
  params: z.unknown().optional(),
});
const connectParams = z.object({
  minProtocol: z.number(),
  maxProtocol: z.number(),
  auth: z.object({ token: z.string() }).optional(),
});

const PROTOCOL = 3;
const HANDSHAKE_MS = 10_000;
/** Ten attachments of 5 MB, in base64, and some room. */
const MAX_FRAME_BYTES = 96 * 1024 * 1024;

interface GatewayOptions {
  port: number;
  token: string;
  stateDir: string;
  browserPort: number;
  faults: Faults;
  log: (line: string) => void;
  print: (text: string) => void;
}

/** Serves the agent on the loopback interface. Rejects when the port is taken. */
export async function startGateway({ port, token, faults, ...options }: GatewayOptions) {
  // The port is bound after the constructor returns. `once` rejects if `error` comes before
  // `listening`, which is how a taken port reaches the caller.
  const server = new WebSocketServer({ host: '127.0.0.1', port, maxPayload: MAX_FRAME_BYTES });
  await once(server, 'listening');
  const clients = new Set<WebSocket>();

  const broadcast: Emit = (event, payload) => {
    const frame = JSON.stringify({ type: 'event', event, payload });
    for (const client of clients) client.send(frame);
  };
  const drop = () => {
    for (const client of clients) client.terminate();
  };
  /** Runs whose "chat.send" is answered only once they speak. */
  const silentRuns = new Map<unknown, () => void>();
  // The event is sent before the waiting call is released, so that it arrives ahead of the answer
  // to `chat.send`.
  const tell: Emit = (event, payload) => {
    broadcast(event, payload);
    if (payload.stream === 'assistant') silentRuns.get(payload.runId)?.();
  };
  const agent = createMethods({ ...options, faults, emit: faultyEmit(faults, tell, drop) });

  const answer = async (client: WebSocket, method: string, params: unknown) => {
    if (method === 'connect') {
      if (faults.refuseHandshake) return { type: 'hello-later' };
      const { minProtocol, maxProtocol, auth } = connectParams.parse(params);
      if (!isSame(auth?.token ?? '', token)) throw new Error('unauthorized: wrong gateway token');
      // The client's range has to include 3: 2 to 4 is accepted, 4 to 5 is refused.
      if (minProtocol > PROTOCOL || maxProtocol < PROTOCOL)
        throw new Error(`This gateway speaks protocol ${PROTOCOL}.`);
      clients.add(client);
      return { type: 'hello-ok', protocol: PROTOCOL };
    }
    if (!clients.has(client)) throw new Error('unauthorized: connect first');
    // A promise that never settles leaves the request without any reply, not even an error.
    if (method === 'health' && faults.ignoreHealth) return new Promise(() => {});
    // `hasOwn` keeps inherited names such as `toString` from being taken for methods.
    const handler = Object.hasOwn(agent.methods, method) && agent.methods[method];
    if (!handler) throw new Error(`There is no method ${method}.`);
    const result = await handler(params);
    // The handler has returned its run id by now, but the reply is held until `tell` sees
    // assistant output for that run.
    if (method === 'chat.send' && faults.eventsFirst)
      await new Promise<void>((spoken) =>
        silentRuns.set((result as { runId: string }).runId, spoken),
      );
    return result;
  };

  server.on('connection', (client) => {
    // A connection that hasn't joined `clients` within ten seconds is cut off.
    const deadline = setTimeout(() => clients.has(client) || client.terminate(), HANDSHAKE_MS);
    client.on('error', (error) => options.log(`connection error: ${error.message}`));
    client.on('close', () => {
      clearTimeout(deadline);
      clients.delete(client);
    });
    // Requests are worked on side by side, so a long wait such as `web.login.wait` doesn't hold up
    // the next one. Answers may come out of order and are matched by id.
    client.on('message', async (data) => {
      const request = readRequest(String(data));
      if (!request) return;
      const { id, method, params } = request;
      // The client may have gone while its answer was worked out; the empty callback takes the
      // error of such a send.
      const reply = (outcome: object) =>
        client.send(JSON.stringify({ type: 'res', id, ...outcome }), () => {});
      try {
        // JSON leaves out an undefined payload, so an empty object stands in for it.
        reply({ ok: true, payload: (await answer(client, method, params)) ?? {} });
      } catch (error) {
        reply({ ok: false, error: { message: messageOf(error) } });
      }
    });
    client.send(
      JSON.stringify({
        type: 'event',
        event: 'connect.challenge',
        payload: { nonce: randomUUID() },
      }),
    );
  });

  return {
    port: (server.address() as AddressInfo).port,
    // The agent stops first, while clients are still connected, and then their connections are cut
    // without a closing handshake.
    close: () => {
      agent.stop();
      drop();
      server.close();
    },
  };
}

function readRequest(text: string) {
  try {
    // Valid JSON of the wrong shape gives undefined too. Without a usable id there is nothing to
    // address a reply to, so the caller drops such a frame.
    return requestFrame.safeParse(JSON.parse(text)).data;
  } catch {
    return undefined;
  }
}

/** Compares without telling by its time how much was right. */
function isSame(given: string, expected: string): boolean {
  // `timingSafeEqual` throws on inputs of different length; the digests are 32 bytes each,
  // whatever was given.
  const digest = (text: string) => createHash('sha256').update(text).digest();
  return timingSafeEqual(digest(given), digest(expected));
}
