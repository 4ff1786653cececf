import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { setTimeout as wait } from 'node:timers/promises';
import { answerBackend, refuseBackend } from './backend';
import { keepAllSending } from './campaigns/mail';
import { answerMailbox } from './campaigns/mailbox';
import { demoWebsite } from './demo-website';
import { type Fault, Faults } from './faults';
import { answerConsent } from './google-consent';
import { BadRequest, bearer, type Incoming, type Reply, readIncoming, sendReply } from './http';
import { answerOwnKey } from './own-key';
import { Releases } from './releases';
import { createSignInRoutes, refuseRefresh, refuseToken } from './sign-in/routes';
import { Sessions } from './sign-in/sessions';
import { Tokens } from './sign-in/tokens';
import { Users } from './sign-in/users';
import { openStore } from './store';
import { answerTable, refuseTableToken } from './tables';
import { webPage } from './web-page';

export { DEMO_USER } from './demo';

export interface ServicesOptions {
  /** 0 lets the system choose. */
  port?: number;
  /** Where the data is kept; without it, it ends with the process. */
  dataDir?: string;
  /** Throws away what dataDir holds. */
  fresh?: boolean;
  tokenLifetimeSeconds?: number;
  /** How long a new lead table or column takes to fill. */
  leadFillMs?: number;
  /** How long a campaign waits from one message to the next. */
  mailPaceMs?: number;
  /** Gets a readable line for whatever somebody may be waiting for, such as an e-mail "sent". */
  log?: (line: string) => void;
  /** Gets one for every request and every report of the application; `log` when it is missing. */
  trace?: (line: string) => void;
}

export interface Services {
  supabaseUrl: string;
  anonKey: string;
  apiUrl: string;
  webUrl: string;
  faults: Faults;
  close(): Promise<void>;
}

/** Starts the sign-in service, its tables and the backend on one loopback port. */
export async function startServices(options: ServicesOptions = {}): Promise<Services> {
  const {
    port = 0,
    dataDir,
    fresh,
    leadFillMs = 8000,
    mailPaceMs = 3000,
    log = () => {},
    trace = log,
  } = options;
  const faults = new Faults(options.tokenLifetimeSeconds ?? 3600);
  const store = openStore(dataDir, fresh);
  const tokens = new Tokens(store, () => faults.tokenLifetimeSeconds);
  const users = new Users(store);
  const sessions = new Sessions(store, users, tokens);
  const releases = new Releases();
  const answerSignIn = createSignInRoutes({ users, tokens, sessions, log });

  /** Nothing for the backend's own streamed answers. */
  async function answer(incoming: Incoming): Promise<Reply | undefined> {
    const { path } = incoming;
    if (path === '/_faults') return faults.answer(incoming);

    const fault = faults.strike(incoming);
    if (fault?.kind === 'slow') await wait(fault.delayMs ?? 2000);
    else if (fault?.kind === 'no-answer') return new Promise(() => {});
    else if (fault) {
      await wait(fault.delayMs ?? 0);
      return answerFault(fault, path);
    }

    if (path.startsWith('/auth/v1/')) return answerSignIn(incoming);
    if (path.startsWith('/v1/')) return answerOwnKey(incoming);
    if (/^\/mailbox(\/|$)/.test(path)) {
      keepAllSending(store, mailPaceMs);
      return answerMailbox(incoming, store);
    }
    if (path.startsWith('/oauth/')) return answerConsent(incoming, store);
    if (!path.startsWith('/rest/v1/') && !path.startsWith('/api/v1/')) {
      return releases.answer(incoming) ?? demoWebsite(path, incoming.query) ?? webPage(path);
    }

    const userId = (await tokens.readAccess(bearer(incoming.request)))?.userId;
    if (path.startsWith('/api/v1/')) {
      return answerBackend(incoming, { userId, store, log, trace, leadFillMs, mailPaceMs });
    }
    const isAnonymous = !userId && (await tokens.isAnonKey(bearer(incoming.request)));
    return userId || isAnonymous ? answerTable(store, userId, incoming) : refuseTableToken();
  }

  const server = createServer(async (request, response) => {
    if (!isMeantForUs(request)) return void response.writeHead(403).end();
    traceWhenDone(request, response, trace);
    try {
      const reply = await answer(await readIncoming(request, response));
      if (reply) sendReply(response, reply);
    } catch (error) {
      // The caller hung up: nobody is left to answer.
      if (request.destroyed && !request.complete) return;
      if (error instanceof BadRequest) sendReply(response, refuseBackend(400, error.message));
      else {
        log(`Unexpected: ${error instanceof Error ? error.stack : error}`);
        sendReply(response, refuseBackend(500, 'Internal error of the local services'));
        response.end();
      }
    }
  });

  await new Promise<void>((resolve, reject) => {
    server.once('error', reject).listen(port, '127.0.0.1', resolve);
  });
  const origin = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;

  return {
    supabaseUrl: origin,
    anonKey: await tokens.anonKey(),
    apiUrl: `${origin}/api/v1`,
    webUrl: origin,
    faults,
    close: async () => {
      const closed = new Promise((resolve) => server.close(resolve));
      server.closeAllConnections();
      await closed;
      await store.flush();
    },
  };
}

/**
 * A web page can give its own host name this machine's address, and would then read every answer: with
 * the demo account that includes the model's.
 */
function isMeantForUs({ headers: { host = '' }, url = '' }: IncomingMessage): boolean {
  return /^(127\.0\.0\.1|localhost)(:\d+)?$/.test(host) && url.startsWith('/');
}

function answerFault(fault: Fault, path: string): Reply {
  const error = fault.error ?? 'Refused on request';
  switch (fault.kind) {
    case 'unauthorized':
      if (path.startsWith('/auth/')) return refuseToken();
      return path.startsWith('/rest/') ? refuseTableToken() : refuseBackend(401, 'Invalid token');
    case 'refuse-refresh':
      return refuseRefresh();
    case 'turned-away':
      return { status: fault.status ?? 429, body: { detail: error } };
    case 'not-json':
      return { status: 200, body: '<html><body>Down for maintenance</body></html>' };
    default:
      return refuseBackend(fault.kind === 'failure' ? 200 : 500, error);
  }
}

/** The path without its query, which may hold codes and addresses. */
function traceWhenDone(
  { method, url = '/' }: IncomingMessage,
  response: ServerResponse,
  trace: (line: string) => void,
) {
  const { pathname, searchParams } = new URL(`http://localhost${url}`);
  const grant = searchParams.get('grant_type');
  response.once('close', () => {
    const status = response.writableFinished ? response.statusCode : 'not answered';
    trace(`${method} ${pathname}${grant ? ` (${grant})` : ''} ${status}`);
  });
}
