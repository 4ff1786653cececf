/*
 * Gives tests a real gateway and a client to talk to it. The gateway runs either inside the test,
 * with local services and a configuration written for it, or as a program of its own. The client
 * keeps every frame it receives, and its waiting, requesting and result helpers all search that
 * one list. What is opened here is closed by hooks when the test ends, so these helpers have to be
 * called from within a running test.
 */
import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import { rmSync } from 'node:fs';
import { join } from 'node:path';
import { onTestFinished, vi } from 'vitest';
import WebSocket from 'ws';
import { newFolder } from '../../bridge/shared/folder-fixture';
import { skillScripts } from '../../main/agent/gateway/gateway-defaults';
import { freePort } from '../../scripts/run-app.mjs';
import { DEMO_USER, type Services, startServices } from '../services';
import { type Faults, parseFaults } from './faults';
import { writeJson } from './json-file';
import { startGateway } from './server';

/**
 * One loose shape for responses and events: a response carries id and ok, an event its name.
 */
export interface Frame {
  type: 'res' | 'event';
  id?: string;
  ok?: boolean;
  payload?: {
    runId?: string;
    sessionKey?: string;
    stream?: string;
    state?: string;
    data?: { text?: string; phase?: string; error?: string; name?: string; result?: unknown };
    [more: string]: unknown;
  };
  error?: { message: string };
  event?: string;
}

// The script answers here, fast, even where a real model could.
process.env.TINDRAL_MODEL_CHUNK_MS = '5';
// This happens on import, and the spawned program inherits the changed environment.
delete process.env.ANTHROPIC_API_KEY;

export const TOKEN = 'test-token';

/** A client of the gateway that remembers every frame and can wait for one. */
export async function openClient(port: number, token = TOKEN) {
  const socket = new WebSocket(`ws://127.0.0.1:${port}`);
  const frames: Frame[] = [];
  const waiting = new Set<() => void>();
  let lastId = 0;
  // Attached before the connection is open, because the gateway speaks first, with its challenge.
  socket.on('message', (data) => {
    frames.push(JSON.parse(String(data)));
    for (const look of waiting) look();
  });
  /** The first frame that fits, past or to come. */
  const until = (fits: (frame: Frame) => boolean) =>
    new Promise<Frame>((found) => {
      const look = () => {
        // Searches from the start each time, so asking twice for the same thing gives the same
        // frame, not the next one. A frame that never comes leaves the promise open until the test
        // times out.
        const frame = frames.find(fits);
        if (!frame) return;
        waiting.delete(look);
        found(frame);
      };
      // Added before the first look, since a look that succeeds takes itself out again.
      waiting.add(look);
      look();
    });
  const request = async (method: string, params?: object) => {
    // Counts from 1, which "connect" uses; the first request of a test is therefore 2.
    const id = String(++lastId);
    socket.send(JSON.stringify({ type: 'req', id, method, params }));
    const { ok, payload, error } = await until((frame) => frame.id === id);
    if (!ok) throw new Error(error!.message);
    return payload;
  };
  // The error listener stays on afterwards, so a later socket error isn't an unhandled event that
  // ends the process.
  await new Promise((open, fail) => socket.on('open', open).on('error', fail));
  // Comes before "connect", so that a refused client is cleaned up too.
  onTestFinished(() => socket.terminate());
  const hello = await request('connect', { minProtocol: 3, maxProtocol: 3, auth: { token } });

  return {
    socket,
    frames,
    until,
    request,
    hello,
    send: (runId: string, message: string, sessionKey = 'main') =>
      request('chat.send', { message, sessionKey, idempotencyKey: runId }),
    /** The run's last words, once it is over. */
    result: async (runId: string) => {
      // A run is over with the first frame that has a state, such as final or aborted, or with an
      // error phase, which has no state: then the error's text is returned in its place.
      const { payload } = await until(
        ({ payload }) =>
          payload?.runId === runId &&
          (payload.state !== undefined || payload.data?.phase === 'error'),
      );
      // Each text repeats what came before it, so the last one is the whole reply. A run that
      // never spoke has none.
      const texts = frames.filter(
        (frame) => frame.payload?.runId === runId && frame.payload?.stream === 'assistant',
      );
      return {
        state: payload?.state ?? payload?.data?.error,
        text: texts.at(-1)?.payload?.data?.text,
      };
    },
  };
}

/** The access token of the account that fresh services have. */
export async function signInToken({ supabaseUrl, anonKey }: Services): Promise<string> {
  const answer = await fetch(`${supabaseUrl}/auth/v1/token?grant_type=password`, {
    method: 'POST',
    headers: { 'content-type': 'application/json', apikey: anonKey },
    body: JSON.stringify({ email: DEMO_USER.email, password: DEMO_USER.password }),
  });
  return ((await answer.json()) as { access_token: string }).access_token;
}

/** A gateway in a state directory of its own, whose model and backend are the local services. */
export async function openGateway(faults: Faults = {}) {
  const services = await startServices({ leadFillMs: 100 });
  const stateDir = newFolder('gateway');
  const token = await signInToken(services);
  const skills = join(import.meta.dirname, '../../resources/skills');
  // Needs the address of the services and a token from them, so both come first.
  writeConfig(stateDir, services.apiUrl, token, skills);
  // With port 0 the system picks a free one, which the gateway reports back. The faults take the
  // same way through the schema as those of the spawned program, so an unknown name throws.
  const gateway = await startGateway({
    port: 0,
    token: TOKEN,
    stateDir,
    browserPort: await freePort(),
    faults: parseFaults(JSON.stringify(faults)),
    log: () => {},
    print: () => {},
  });
  onTestFinished(async () => {
    // The gateway goes before the services that it calls.
    gateway.close();
    await services.close();
    // A browser that still closes would write its files again after the run.
    await vi.waitFor(() => rmSync(stateDir, { recursive: true, force: true }), 10_000);
  });
  return { port: gateway.port, stateDir, services };
}

/**
 * The provider's name has to agree in three places: its own entry, the front of the model's name
 * and the sign-in profile. The skill scripts become environment variables that hold their full
 * paths, which is how a command finds them.
 */
function writeConfig(stateDir: string, apiUrl: string, token: string, skills: string) {
  const config = {
    models: {
      providers: {
        tindral: {
          baseUrl: `${apiUrl}/chat/tindralbot`,
          headers: { authorization: `Bearer ${token}` },
        },
      },
    },
    agents: { defaults: { model: { primary: 'tindral/test-model' }, workspace: stateDir } },
    skills: { load: { extraDirs: [skills] } },
    env: {
      TINDRAL_BACKEND_URL: apiUrl,
      TINDRAL_PROXY_SECRET: token,
      ...Object.fromEntries(
        Object.entries(skillScripts).map(([name, script]) => [name, join(skills, script)]),
      ),
    },
  };
  writeJson(join(stateDir, 'moltbot.json'), config);
  writeJson(join(stateDir, 'agents/main/agent/auth-profiles.json'), {
    version: 1,
    profiles: { 'tindral:default': { type: 'api_key', provider: 'tindral', key: token } },
  });
}

export const PROGRAM = join(import.meta.dirname, 'bin/moltbot.mjs');

/** The program itself, as the application runs it. */
export function spawnProgram(stateDir: string, port: number, faults: Faults = {}): ChildProcess {
  const args = ['gateway', '--port', String(port), '--allow-unconfigured', '--token', TOKEN];
  const program = spawn(process.execPath, [PROGRAM, ...args], {
    env: { ...process.env, MOLTBOT_STATE_DIR: stateDir, MOLTBOT_FAULTS: JSON.stringify(faults) },
  });
  onTestFinished(() => void program.kill('SIGKILL'));
  return program;
}

/** The port that it says it listens on. */
export async function portOf(program: ChildProcess): Promise<number> {
  // Reads only the first piece of output, which has to contain the line. Nobody may have read from
  // the program before.
  const [line] = await once(program.stdout!, 'data');
  return Number(/listening on ws:\/\/127\.0\.0\.1:(\d+)/.exec(String(line))![1]);
}
