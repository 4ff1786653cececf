import { once } from 'node:events';
import { WebSocket } from 'ws';

const OPEN_LIMIT_MS = 3_000;
const COMMAND_LIMIT_MS = 5_000;

interface Target {
  id: string;
  type: string;
}

/** A connection to the agent's browser, as long as it is needed. */
export interface DevTools {
  /** The page in front. */
  pageId: string;
  send(method: string, params: object): Promise<Record<string, unknown>>;
}

/** Connects to the browser that listens on a port of this machine. Fails when none does. */
export async function withDevTools<T>(
  port: number,
  work: (tools: DevTools) => Promise<T>,
): Promise<T> {
  const { webSocketDebuggerUrl: url } = (await read(port, 'version')) as Record<string, string>;
  if (!url) throw new Error('No webSocketDebuggerUrl found');
  const page = await findPage(port);
  if (!page) throw new Error('No page target found');

  const socket = new WebSocket(url, { handshakeTimeout: OPEN_LIMIT_MS });
  try {
    await once(socket, 'open');
    return await work({ pageId: page.id, send: commandsOver(socket) });
  } finally {
    socket.terminate();
  }
}

/** Whether the browser runs and shows a page. */
export async function hasPage(port: number): Promise<boolean> {
  return (await findPage(port).catch(() => undefined)) !== undefined;
}

async function findPage(port: number): Promise<Target | undefined> {
  return ((await read(port, 'list')) as Target[]).find(({ type }) => type === 'page');
}

async function read(port: number, what: 'version' | 'list'): Promise<unknown> {
  const signal = AbortSignal.timeout(OPEN_LIMIT_MS);
  return (await fetch(`http://127.0.0.1:${port}/json/${what}`, { signal })).json();
}

function commandsOver(socket: WebSocket): DevTools['send'] {
  let lastId = 0;
  return (method, params) => {
    const id = ++lastId;
    socket.send(JSON.stringify({ id, method, params }));
    return new Promise((resolve, reject) => {
      const timer = setTimeout(() => reject(new Error('CDP command timeout')), COMMAND_LIMIT_MS);
      socket.on('message', (data) => {
        const answer = JSON.parse(String(data));
        if (answer.id !== id) return;
        clearTimeout(timer);
        if (answer.error) reject(new Error(answer.error.message));
        else resolve(answer.result);
      });
    });
  };
}
