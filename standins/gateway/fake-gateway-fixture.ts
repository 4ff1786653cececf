/*
 * Runs a WebSocket server on a local port that records each request and answers it from a table of
 * functions. A test starts it, points a client at its url, and can then send events, look up what
 * was asked, or cut the connection. Events go to the connection that came last, while a response
 * goes to the socket that asked.
 */
import { once } from 'node:events';
import type { AddressInfo } from 'node:net';
import { type WebSocket, WebSocketServer } from 'ws';
import type { GatewayRequestFrame } from '../../main/agent/gateway/gateway-frames';

type Params = Record<string, unknown>;
/** Answers one method. Returning nothing leaves the request open; throwing refuses it. */
type Answer = (params: Params, gateway: FakeGateway) => unknown;

/** For tests: a gateway that answers as it is told and says what it is told, over a real socket. */
export class FakeGateway {
  readonly requests: GatewayRequestFrame[] = [];
  private socket: WebSocket | undefined;

  private constructor(
    private readonly server: WebSocketServer,
    private readonly answers: Record<string, Answer>,
  ) {
    server.on('connection', (socket) => {
      this.socket = socket;
      socket.on('message', (data) => this.answer(socket, JSON.parse(data.toString())));
    });
  }

  static async start(answers: Record<string, Answer> = {}): Promise<FakeGateway> {
    const server = new WebSocketServer({ host: '127.0.0.1', port: 0 });
    await once(server, 'listening');
    // The given answers come last, so a test can replace the welcome to "connect" too.
    return new FakeGateway(server, { connect: () => ({ type: 'hello-ok' }), ...answers });
  }

  get url(): string {
    return `ws://127.0.0.1:${(this.server.address() as AddressInfo).port}`;
  }

  say(event: string, payload: unknown): void {
    this.socket?.send(JSON.stringify({ type: 'event', event, payload }));
  }

  sent(method: string): Params[] {
    return this.requests
      .filter((request) => request.method === method)
      .map(({ params }) => params as Params);
  }

  dropSocket(): void {
    // Ends the connection without a closing handshake. The server goes on listening, so the client
    // can connect again.
    this.socket?.terminate();
  }

  close(): void {
    // Closing the server doesn't end the connections that it already has.
    for (const client of this.server.clients) client.terminate();
    this.server.close();
  }

  private answer(socket: WebSocket, request: GatewayRequestFrame): void {
    // Recorded before it is answered, so refused and open requests are found as well.
    this.requests.push(request);
    const { id, method, params } = request;
    const reply = (rest: object) => socket.send(JSON.stringify({ type: 'res', id, ...rest }));
    try {
      const answer = this.answers[method] ?? (() => ({}));
      // The answer is used at once: a promise would go out as an empty object. Events that the
      // function sends through the gateway arrive before the response.
      const payload = answer((params ?? {}) as Params, this);
      if (payload !== undefined) reply({ ok: true, payload });
    } catch (error) {
      reply({ ok: false, error: { message: (error as Error).message } });
    }
  }
}
