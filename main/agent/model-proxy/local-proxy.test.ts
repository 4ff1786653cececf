import { EventEmitter, once } from 'node:events';
import { createServer, type IncomingMessage, request, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { text } from 'node:stream/consumers';
import { afterEach, expect, test, vi } from 'vitest';
import { type AuthProxyHandle, createAuthProxy } from './local-proxy';

type Answer = (request: IncomingMessage, response: ServerResponse) => void;
const closers: (() => unknown)[] = [];
afterEach(async () => {
  for (const close of closers.splice(0).reverse()) await close();
});

const silent = { info: vi.fn(), warn: vi.fn(), error: vi.fn() };

/** The proxy in front of a backend that answers as told; the tokens are handed out in turn. */
async function start(answer: Answer, tokens: (string | null)[] = ['token-1']) {
  const server = createServer(answer).listen(0, '127.0.0.1');
  await once(server, 'listening');
  const { port } = server.address() as AddressInfo;
  const onAuthFailure = vi.fn();
  const getFreshToken = vi.fn(async (_: { force: boolean }) => tokens.shift() ?? null);
  const proxy = await createAuthProxy({
    upstreamBaseUrl: `http://127.0.0.1:${port}/api/v1/`,
    getFreshToken,
    onAuthFailure,
    logger: silent,
  });
  const closeServer = () => {
    server.closeAllConnections();
    server.close();
  };
  closers.push(closeServer, proxy.stop);
  return { proxy, onAuthFailure, getFreshToken, closeServer };
}

const bearer = ({ secret }: AuthProxyHandle) => ({ authorization: `Bearer ${secret}` });
const echo: Answer = async (request, response) => {
  const { method, url, headers } = request;
  response.end(JSON.stringify({ method, url, headers, size: (await text(request)).length }));
};

test('only who shows the secret gets in', async () => {
  const { proxy } = await start(echo);
  const { secret } = proxy;
  const refusals: [Record<string, string>, string][] = [
    [{}, 'missing_authorization'],
    [{ authorization: `bearer ${secret}` }, 'missing_authorization'],
    [{ authorization: 'Bearer eyJtoken', 'x-api-key': secret }, 'missing_authorization'],
    [{ 'x-api-key': secret.slice(0, -1) }, 'invalid_proxy_secret'],
    [{ 'x-api-key': `${secret}x` }, 'invalid_proxy_secret'],
  ];
  for (const [headers, error] of refusals) {
    const response = await fetch(proxy.urls.backend, { headers });
    expect([response.status, await response.json()]).toEqual([403, { error }]);
  }
  // Another address of this machine's stands for other machines.
  const signal = AbortSignal.timeout(2_000);
  await expect(fetch(`http://127.0.0.2:${proxy.port}/llm`, { signal })).rejects.toThrow();
});

test('a new secret shuts out who knows the old one, also in the middle of a request', async () => {
  const arrivals = new EventEmitter();
  const arrival = once(arrivals, 'request');
  const { proxy, getFreshToken } = await start(() => arrivals.emit('request'), ['ada', 'ben']);
  const old = { headers: bearer(proxy) };
  const begun = fetch(proxy.urls.backend, old);
  const isCutOff = expect(begun).rejects.toThrow();
  await arrival;
  proxy.renewSecret();
  await isCutOff;
  expect((await fetch(proxy.urls.backend, old)).status).toBe(403);
  expect(getFreshToken).toHaveBeenCalledOnce();
});

test('paths lead to their part of the backend, with the user’s token instead of the secret', async () => {
  const { proxy } = await start(echo, Array(9).fill('token'));
  const origin = `http://127.0.0.1:${proxy.port}`;
  const reach = async (path: string) => {
    // Not fetch: it would tidy the path up first.
    const sent = request(`${origin}`, {
      path,
      headers: { 'x-api-key': proxy.secret, 'x-own': 'kept' },
    });
    sent.end();
    const [response] = (await once(sent, 'response')) as [IncomingMessage];
    return JSON.parse(await text(response));
  };
  expect(await reach('/llm/v1/messages?beta=1')).toMatchObject({
    url: '/api/v1/chat/tindralbot/v1/messages?beta=1',
    headers: { authorization: 'Bearer token', 'x-own': 'kept' },
  });
  expect(await reach('/llm')).toMatchObject({ url: '/api/v1/chat/tindralbot' });
  const { url, headers } = await reach('/api/v1/leads/tables/7');
  expect(url).toBe('/api/v1/leads/tables/7');
  expect(JSON.stringify(headers)).not.toContain(proxy.secret);
  for (const path of ['/llmx', '/api/v1?q=1', '/api/v1/../../admin', '/llm/%2e%2e/x']) {
    expect(await reach(path), path).toEqual({ error: 'not_found' });
  }
});

test('a large message with attachments passes to the model, and nowhere else', async () => {
  const { proxy } = await start(echo, Array(9).fill('token'));
  const post = async (url: string, bytes: number) => {
    const body = new Uint8Array(bytes);
    const response = await fetch(url, { method: 'POST', headers: bearer(proxy), body });
    return response.json();
  };
  const limitBytes = 1024 * 1024;
  const attachments = 10 * Math.ceil((5 * limitBytes * 4) / 3);
  expect(await post(proxy.urls.llm, attachments)).toMatchObject({ size: attachments });
  expect(await post(proxy.urls.backend, limitBytes)).toMatchObject({ size: limitBytes });
  expect(await post(proxy.urls.backend, limitBytes + 1)).toEqual({
    error: 'payload_too_large',
    limitBytes,
  });
});

const refuse: Answer = (_, response) => response.writeHead(401).end('the backend’s own words');

test('a refused token is renewed and the same request sent again', async () => {
  const seen: string[] = [];
  const { proxy, onAuthFailure, getFreshToken } = await start(
    async (request, response) => {
      const body = await text(request);
      seen.push(`${request.headers.authorization} ${body}`);
      response.writeHead(seen.length === 1 ? 401 : 200).end('done');
    },
    ['old', 'new'],
  );
  const response = await fetch(proxy.urls.llm, {
    method: 'POST',
    headers: bearer(proxy),
    body: 'hello',
  });
  expect(await response.text()).toBe('done');
  expect(seen).toEqual(['Bearer old hello', 'Bearer new hello']);
  expect(getFreshToken.mock.calls).toEqual([[{ force: false }], [{ force: true }]]);
  expect(onAuthFailure).not.toHaveBeenCalled();
});

test('what the backend failed at is not sent again: it may have been done', async () => {
  let arrived = 0;
  const { proxy } = await start(
    (_, response) => response.writeHead(500 + arrived++).end(),
    ['old', 'new'],
  );
  const sent = { method: 'POST', headers: bearer(proxy) };
  expect((await fetch(proxy.urls.backend, sent)).status).toBe(500);
  expect(arrived).toBe(1);
});

test.each([
  ['nobody is signed in', [null], 'No access token available', []],
  ['no better token is to be had', ['old', 'old'], 'Please sign in again', [['old']]],
  ['the new token is refused too', ['old', 'new'], 'the backend’s own words', [['new']]],
])('401 when %s', async (_, tokens, words, refused) => {
  const { proxy, onAuthFailure } = await start(refuse, tokens);
  const response = await fetch(proxy.urls.backend, { headers: bearer(proxy) });
  expect(response.status).toBe(401);
  expect(await response.text()).toContain(words);
  expect(onAuthFailure.mock.calls).toEqual(refused);
});

test('a backend that can’t be reached is a 502', async () => {
  const { proxy, closeServer } = await start(echo);
  closeServer();
  const response = await fetch(proxy.urls.backend, { headers: bearer(proxy) });
  expect(response.status).toBe(502);
  expect(await response.json()).toMatchObject({ error: 'upstream_unreachable' });
});

test('an answer streams as it comes, and its break-off reaches the client', async () => {
  let stream!: ServerResponse;
  const { proxy } = await start((_, response) => {
    stream = response;
    response.writeHead(200, { 'content-type': 'text/event-stream' }).flushHeaders();
  });
  // Each step below waits for the one before it to arrive: a proxy that buffers would hang here.
  const response = await fetch(proxy.urls.llm, { headers: bearer(proxy) });
  expect(response.headers.get('content-type')).toBe('text/event-stream');
  const reader = response.body!.getReader();
  for (const event of ['one', 'two']) {
    stream.write(event);
    expect(Buffer.from((await reader.read()).value!).toString()).toBe(event);
  }
  stream.destroy();
  await expect(reader.read()).rejects.toThrow();
  await expect
    .poll(() => silent.warn)
    .toHaveBeenCalledWith('forward.answer_cut_short', expect.anything());
});

test.each(['before', 'during'])(
  'a client that leaves %s the answer ends the backend’s work, and is no failure',
  async (when) => {
    vi.clearAllMocks();
    const arrivals = new EventEmitter();
    const arrival = once(arrivals, 'request');
    const { proxy } = await start((_, response) => {
      if (when === 'during') response.write('first words');
      arrivals.emit('request', response);
    });
    const client = new AbortController();
    const { signal } = client;
    const answer = fetch(proxy.urls.llm, { headers: bearer(proxy), signal }).catch(() => {});
    const [backend] = await arrival;
    if (when === 'during') await answer;
    client.abort();
    await once(backend, 'close');
    await expect
      .poll(() => silent.info)
      .toHaveBeenCalledWith('forward.client_aborted', { path: '/llm' });
    expect([silent.warn.mock.calls, silent.error.mock.calls]).toEqual([[], []]);
  },
);

test('stopping ends a stream at once and may be repeated', async () => {
  const { proxy } = await start((_, response) => void response.write('endless'));
  const response = await fetch(proxy.urls.llm, { headers: bearer(proxy) });
  await Promise.all([proxy.stop(), proxy.stop()]);
  await expect(response.text()).rejects.toThrow();
});
