import { EventEmitter } from 'node:events';
import { type RawData, WebSocket } from 'ws';
import { FAILURES } from '../../../bridge/shared/failures';
import { debugLog } from '../../shell/debug-log';
import { FramePace } from './frame-pace';
import { FrameReader } from './frame-reader';
import type { GatewayEventMap } from './gateway-events';
import type { GatewayEventFrame, GatewayFrame, GatewayRequestFrame } from './gateway-frames';

const HANDSHAKE_DELAY_MS = 100;
/** From the first call to the welcome. A slow computer needs its time. */
const WELCOME_LIMIT_MS = 30_000;
const REQUEST_TIMEOUT_MS = 30_000;
const DISCONNECT_GRACE_MS = 3_000;
const HEARTBEAT_MS = 30_000;
const HEARTBEAT_TIMEOUT_MS = 10_000;

interface PendingRequest {
  resolve(payload: unknown): void;
  reject(error: Error): void;
  timer: NodeJS.Timeout;
}

interface Attempt {
  resolve(result: true | Promise<true>): void;
  reject(error: Error): void;
}

/**
 * The one WebSocket to the agent gateway: handshake, requests and their answers, and the check that
 * the other side still lives. It never reconnects by itself.
 */
export abstract class GatewayConnection extends EventEmitter<GatewayEventMap> {
  private socket: WebSocket | null = null;
  private connected = false;
  private readonly reader = new FrameReader();
  private readonly pace = new FramePace((frame) => this.handleFrame(frame));
  private requestId = 0;
  private readonly pendingRequests = new Map<string, PendingRequest>();
  private attempt: Attempt | null = null;
  private welcomeLimit: NodeJS.Timeout | undefined;
  private disconnectTimer: NodeJS.Timeout | undefined;
  private heartbeatInterval: NodeJS.Timeout | undefined;
  private heartbeatTimeout: NodeJS.Timeout | undefined;

  constructor(private readonly gatewayUrl: string) {
    super();
  }

  protected abstract handleEvent(frame: GatewayEventFrame): void;

  connect(authToken?: string): Promise<true> {
    clearTimeout(this.disconnectTimer);
    if (this.connected && this.socket?.readyState === WebSocket.OPEN) return Promise.resolve(true);

    const overtaken = this.attempt;
    const result = new Promise<true>((resolve, reject) => {
      this.attempt = { resolve, reject };
    });
    // Whoever waits for the earlier try gets the outcome of this one.
    overtaken?.resolve(result);
    this.dropSocket();
    this.openSocket(authToken);
    return result;
  }

  /** Closes quietly: nobody is told, and requests under way end at their own time limits. */
  disconnect(): void {
    this.stopHeartbeat();
    clearTimeout(this.disconnectTimer);
    this.dropSocket();
    this.connected = false;
    this.settle((attempt) => attempt.reject(new Error('Disconnected')));
  }

  isConnected(): boolean {
    return this.connected;
  }

  /** Calls a method of the gateway and resolves with what it answers. */
  callGatewayMethod(
    method: string,
    params?: unknown,
    requestTimeoutMs = REQUEST_TIMEOUT_MS,
  ): Promise<unknown> {
    const { socket } = this;
    if (socket?.readyState !== WebSocket.OPEN)
      return Promise.reject(new Error(FAILURES.noConnection));

    this.requestId += 1;
    const id = String(this.requestId);
    const frame: GatewayRequestFrame = { type: 'req', id, method, params };
    console.log('[GatewayClient] →', JSON.stringify(withoutSecrets(frame)));
    return new Promise((resolve, reject) => {
      const timer = setTimeout(() => {
        this.pendingRequests.delete(id);
        reject(new Error(FAILURES.tookTooLong));
      }, requestTimeoutMs);
      this.pendingRequests.set(id, { resolve, reject, timer });
      socket.send(JSON.stringify(frame));
    });
  }

  async abortAgent(sessionKey = 'main'): Promise<void> {
    await this.callGatewayMethod('chat.abort', { sessionKey });
  }

  /** For when nobody is left to answer. */
  rejectAllPending(error: Error): void {
    const requests = [...this.pendingRequests.values()];
    this.pendingRequests.clear();
    for (const { reject, timer } of requests) {
      clearTimeout(timer);
      reject(error);
    }
  }

  private openSocket(authToken: string | undefined): void {
    const socket = new WebSocket(this.gatewayUrl, { perMessageDeflate: false });
    this.socket = socket;
    this.welcomeLimit = setTimeout(() => {
      this.settle((attempt) => attempt.reject(new Error(FAILURES.gatewaySilent)));
      socket.terminate();
      this.emit('hung');
    }, WELCOME_LIMIT_MS);
    socket.on('message', (data) => this.handleMessage(data));
    socket.on('open', () => {
      setTimeout(() => {
        if (this.socket === socket) void this.shakeHands(authToken);
      }, HANDSHAKE_DELAY_MS);
    });
    socket.on('close', () => this.handleClose());
    socket.on('error', (error) => {
      debugLog(`[GatewayClient] Socket error: ${error.message}`);
      if (this.listenerCount('error') > 0) this.emit('error', error);
      this.settle((attempt) => attempt.reject(error));
    });
  }

  private async shakeHands(authToken: string | undefined): Promise<void> {
    const { socket } = this;
    const overtaken = () => this.socket !== socket;
    try {
      const hello = await this.callGatewayMethod('connect', {
        minProtocol: 3,
        maxProtocol: 3,
        client: { id: 'gateway-client', version: '0.1.0', platform: 'darwin', mode: 'backend' },
        ...(authToken && { auth: { token: authToken } }),
      });
      if (overtaken()) return;
      if ((hello as { type?: unknown } | null)?.type !== 'hello-ok') {
        throw new Error('Connection handshake failed');
      }
    } catch (error) {
      if (!overtaken()) this.settle((attempt) => attempt.reject(error as Error));
      return;
    }
    this.connected = true;
    debugLog('[GatewayClient] Connected');
    this.emit('connected');
    this.startHeartbeat();
    this.callGatewayMethod('sessions.patch', { key: 'main', verboseLevel: 'on' }).catch((error) =>
      debugLog(`[GatewayClient] sessions.patch failed: ${error.message}`),
    );
    this.settle((attempt) => attempt.resolve(true));
  }

  protected handleMessage(data: RawData): void {
    let read: ReturnType<FrameReader['read']>;
    try {
      read = this.reader.read(data as Buffer);
    } catch {
      debugLog('[GatewayClient] Ignored a frame that is not JSON');
      return;
    }
    this.pace.take(read.frame, read.goesOn);
  }

  private handleFrame(frame: GatewayFrame): void {
    if (frame?.type === 'res') {
      const request = this.pendingRequests.get(frame.id);
      if (!request) return;
      this.pendingRequests.delete(frame.id);
      clearTimeout(request.timer);
      if (frame.ok) request.resolve(frame.payload);
      else request.reject(new Error(frame.error?.message || 'Request failed'));
    } else if (frame?.type === 'event' && frame.event !== 'connect.challenge') {
      try {
        this.handleEvent(frame);
      } catch (error) {
        // One odd event must not cost the ones after it.
        console.error(`[GatewayClient] Event "${frame.event}" dropped:`, error);
      }
    }
  }

  private handleClose(): void {
    this.pace.flush();
    this.connected = false;
    this.stopHeartbeat();
    this.settle((attempt) => attempt.reject(new Error('Connection closed')));
    clearTimeout(this.disconnectTimer);
    this.disconnectTimer = setTimeout(() => {
      this.emit('disconnected');
      this.rejectAllPending(new Error('Connection closed'));
    }, DISCONNECT_GRACE_MS);
  }

  private dropSocket(): void {
    const { socket } = this;
    clearTimeout(this.welcomeLimit);
    this.pace.flush();
    this.socket = null;
    if (!socket) return;
    socket.removeAllListeners();
    // Closing a socket that is still opening reports an error, which nobody waits for any more.
    socket.on('error', () => {});
    socket.close();
  }

  private settle(end: (attempt: Attempt) => void): void {
    const { attempt } = this;
    this.attempt = null;
    clearTimeout(this.welcomeLimit);
    if (attempt) end(attempt);
  }

  private startHeartbeat(): void {
    this.stopHeartbeat();
    this.heartbeatInterval = setInterval(() => {
      const { socket } = this;
      clearTimeout(this.heartbeatTimeout);
      this.heartbeatTimeout = setTimeout(() => {
        debugLog('[GatewayClient] The gateway stopped answering; closing the connection');
        // It may never answer a closing handshake either.
        socket?.terminate();
      }, HEARTBEAT_TIMEOUT_MS);
      const deadline = this.heartbeatTimeout;
      this.callGatewayMethod('health').then(
        () => clearTimeout(deadline),
        () => {},
      );
    }, HEARTBEAT_MS);
  }

  private stopHeartbeat(): void {
    clearInterval(this.heartbeatInterval);
    clearTimeout(this.heartbeatTimeout);
  }
}

/** A copy for the log: without the token, and without what the user wrote or attached. */
function withoutSecrets(frame: GatewayRequestFrame): unknown {
  const params = frame.params as Record<string, unknown> | undefined;
  if (!params) return frame;
  // What a routine does is the user's business, too.
  if (frame.method.startsWith('cron.')) return { ...frame, params: { id: params.id } };
  const { message, attachments, auth } = params;
  return {
    ...frame,
    params: {
      ...params,
      ...(typeof message === 'string' && { message: `[${message.length} characters]` }),
      ...(Array.isArray(attachments) && {
        attachments: `[${attachments.length} attachment(s) redacted]`,
      }),
      ...(auth !== undefined && { auth: { token: '***' } }),
    },
  };
}
