import { createServer, type IncomingMessage, type Server, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { callbackPage } from './callback-page';

/** Registered with the sign-in service. The setting lets a second copy run beside the first. */
export const CALLBACK_PORT = Number(process.env.TINDRAL_CALLBACK_PORT) || 19847;
const CALLBACK_PATH = '/auth/callback';
const RESULT_PATH = '/auth/tokens';
const TIMEOUT_MS = 5 * 60 * 1000;
const BODY_LIMIT = 64 * 1024;

interface CallbackCode {
  code: string;
  /** Tells the page in the browser how the sign-in ended. */
  finish(signedIn: boolean): void;
}

export function getLocalhostRedirectUri(port = CALLBACK_PORT): string {
  return `http://127.0.0.1:${port}${CALLBACK_PATH}`;
}

/**
 * Waits on the loopback interface for the browser to bring the result of one Google sign-in. The
 * wait ends with nothing when it is stopped, runs out or is told of an error.
 */
export class CallbackServer {
  readonly result: Promise<CallbackCode | null>;
  private end: (result: CallbackCode | null) => void = () => {};
  private server: Server = createServer((request, response) => {
    this.answer(request, response).catch(() => response.destroy());
  });
  private timer: ReturnType<typeof setTimeout> | undefined;
  private waiting = true;

  constructor(private readonly timeoutMs = TIMEOUT_MS) {
    this.result = new Promise((resolve) => {
      this.end = resolve;
    });
  }

  /** The address to come back to, once it is being listened on; nothing when stopped before. */
  listen(port = CALLBACK_PORT): Promise<string | null> {
    return new Promise((resolve, reject) => {
      // Stopped before it listens, the server never says that it does.
      void this.result.then(() => resolve(null));
      this.server.once('error', (error) => {
        console.error('OAuth callback server error:', error);
        reject(isPortTaken(error) ? new Error(portTaken(port)) : error);
        this.stop();
      });
      this.server.listen(port, '127.0.0.1', () => {
        if (!this.waiting) return;
        const address = getLocalhostRedirectUri(this.port());
        console.log('OAuth callback server listening on', address);
        this.timer = setTimeout(() => {
          console.error('OAuth callback timeout');
          this.stop();
        }, this.timeoutMs);
        resolve(address);
      });
    });
  }

  stop(): void {
    this.settle(null);
    this.server.close();
  }

  private settle(result: CallbackCode | null): void {
    this.waiting = false;
    clearTimeout(this.timer);
    this.end(result);
  }

  private port(): number {
    return (this.server.address() as AddressInfo | null)?.port ?? 0;
  }

  private async answer(request: IncomingMessage, response: ServerResponse): Promise<void> {
    response.setHeader('Connection', 'close');
    const path = request.url?.split('?')[0];
    if (path === CALLBACK_PATH) {
      response.writeHead(200, {
        'Content-Type': 'text/html',
        'Cache-Control': 'no-store',
        'Referrer-Policy': 'no-referrer',
      });
      response.end(callbackPage);
    } else if (path === RESULT_PATH && request.method === 'POST') {
      // Any page in the browser can reach this port; only our own may bring a result.
      if (request.headers.origin !== `http://127.0.0.1:${this.port()}`) {
        response.writeHead(403).end('Forbidden');
        return;
      }
      this.take(await readBody(request), (ok) => {
        response.writeHead(ok ? 200 : 502, { 'Content-Type': 'application/json' });
        response.end(JSON.stringify({ ok }));
      });
    } else {
      response.writeHead(404).end('Not found');
    }
  }

  private take(body: string, answer: (ok: boolean) => void): void {
    let posted: { code?: unknown; error?: unknown; errorDescription?: unknown } | null = null;
    try {
      posted = JSON.parse(body);
    } catch {
      console.error(
        'Failed to parse token response:',
        `${body.length} characters that are no JSON`,
      );
    }
    if (this.waiting && typeof posted?.code === 'string' && posted.code) {
      this.settle({
        code: posted.code,
        finish: (signedIn) => {
          answer(signedIn);
          this.server.close();
        },
      });
      return;
    }
    answer(true);
    if (this.waiting && posted?.error) {
      console.error('OAuth error:', posted.error, posted.errorDescription);
      this.stop();
    }
  }
}

function isPortTaken(error: NodeJS.ErrnoException): boolean {
  return error.code === 'EADDRINUSE';
}

const portTaken = (port: number) =>
  `Another program is using port ${port}, which signing in with Google needs. Please close it, or use your email.`;

async function readBody(request: IncomingMessage): Promise<string> {
  let body = '';
  for await (const chunk of request) {
    body += chunk;
    if (body.length > BODY_LIMIT) return '';
  }
  return body;
}
