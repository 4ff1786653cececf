import { createServer, type IncomingMessage } from 'node:http';
import type { AddressInfo } from 'node:net';
import { app } from 'electron';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { newFolder } from '../../bridge/shared/folder-fixture';
import { clearByokConfig, setByokConfig } from '../agent/own-key/own-key';
import { checkBackendHealth, TindralApiClient } from './api-client';

let baseUrl: string;
let isSilent = false;
let replies: [status: number, body: string][];
let requests: { line: string; headers: IncomingMessage['headers']; body: string }[];
const server = createServer(async (request, response) => {
  let body = '';
  for await (const chunk of request) body += chunk;
  requests.push({ line: `${request.method} ${request.url}`, headers: request.headers, body });
  if (isSilent) return;
  const [status, text] = replies.shift() ?? [200, '{}'];
  response.writeHead(status).end(status === 204 ? undefined : text);
});

beforeEach(async () => {
  isSilent = false;
  replies = [];
  requests = [];
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  baseUrl = `http://127.0.0.1:${(server.address() as AddressInfo).port}/api/v1`;
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllEnvs();
  server.closeAllConnections();
  return new Promise((resolve) => server.close(resolve));
});

/** A client whose sign-in renews its token as often as `renewals` says. */
function clientWith({ token = 'old' as string | null, renewals = 0, next = 'ada' } = {}) {
  let current = token;
  let userId = 'ada';
  const source = {
    getAccessToken: () => current,
    getUserId: () => userId,
    getSession: async () => {
      if (renewals-- <= 0) return null;
      current = 'new';
      userId = next;
      return {};
    },
  };
  return new TindralApiClient(baseUrl, () => source);
}

test.each<[string, number, string, unknown]>([
  ['the payload', 200, '{"success":true,"data":[1]}', [1]],
  [
    'the whole body when there is no payload',
    200,
    '{"success":true,"data":null}',
    { success: true, data: null },
  ],
  ['nothing when there is no body', 204, '', null],
  [
    'the told failure',
    200,
    '{"success":false,"error":"No seats left"}',
    new Error('No seats left'),
  ],
  ['a failure without words', 200, '{"success":false}', new Error('Request failed')],
  ['a failure by its status alone', 500, '{"detail":"x"}', new Error('Request failed')],
  ['a failure that is a web page', 502, '<html>', new Error('Request failed')],
])('answers %s', async (_what, status, body, expected) => {
  replies = [[status, body]];
  const answer = clientWith().get('/things');
  if (expected instanceof Error) await expect(answer).rejects.toThrow(expected.message);
  else expect(await answer).toEqual(expected);
});

test('a refusal keeps its status', async () => {
  replies = [[429, '{"detail":"slow down"}']];
  await expect(clientWith().get('/things')).rejects.toMatchObject({ status: 429 });
});

test('a page of the network in place of an answer is a matter of the connection', async () => {
  replies = [[200, '<html>']];
  await expect(clientWith().get('/things')).rejects.toThrow(/network/);
});

test('reading ends when no answer comes; a change may take longer', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  isSilent = true;
  const ended: string[] = [];
  const note = (what: string) => () => void ended.push(what);
  const reading = clientWith().get('/things').catch(note('reading'));
  clientWith().post('/things', {}).catch(note('change'));
  await vi.waitUntil(() => requests.length === 2);
  vi.advanceTimersByTime(30_000);
  await reading;
  expect(ended).toEqual(['reading']);
});

test('a change whose answer is lost may have been done; one that never arrived was not', async () => {
  isSilent = true;
  const why = async (ask: (path: string) => Promise<unknown>) => {
    const failure = ask('/things').then(
      () => '',
      ({ message }) => message,
    );
    await vi.waitUntil(() => requests.length > 0);
    server.closeAllConnections();
    requests = [];
    return failure;
  };
  const client = clientWith();
  expect(await why((path) => client.post(path, {}))).toMatch(/^The connection broke before/);
  expect(await why((path) => client.get(path))).toBe('fetch failed');
  const nowhere = new TindralApiClient('http://127.0.0.1:1', () => ({
    getAccessToken: () => 'token',
    getUserId: () => 'ada',
    getSession: async () => null,
  }));
  await expect(nowhere.post('/things', {})).rejects.toThrow('fetch failed');
});

test('a rejected token is tried once more when the sign-in could be renewed', async () => {
  replies = [
    [401, '{}'],
    [200, '{"data":"ok"}'],
  ];
  expect(await clientWith({ renewals: 1 }).post('/things', {})).toBe('ok');
  expect(requests.map(({ headers }) => headers.authorization)).toEqual([
    'Bearer old',
    'Bearer new',
  ]);
  expect(requests.map(({ body }) => body)).toEqual(['{}', '{}']);

  const expired = 'Session expired - please log in again';
  replies = [
    [401, '{}'],
    [401, '{}'],
  ];
  await expect(clientWith({ renewals: 5 }).get('/things')).rejects.toThrow(expired);
  replies = [[401, '{}']];
  await expect(clientWith().get('/things')).rejects.toThrow(expired);
  replies = [[401, '{}']];
  const isBensNow = clientWith({ renewals: 1, next: 'ben' });
  await expect(isBensNow.post('/things', {})).rejects.toThrow(expired);
  expect(requests).toHaveLength(6);
});

test('what one user has asked for is over when the next one has signed in', async () => {
  let userId = 'ada';
  const source = {
    getAccessToken: () => userId,
    getUserId: () => userId,
    getSession: async () => ({}),
  };
  const adas = new TindralApiClient(baseUrl, () => source);
  const answer = adas.get('/consent-address');
  userId = 'ben';
  await expect(answer).rejects.toThrow('Session expired');
  await expect(adas.post('/limits', {})).rejects.toThrow('Session expired');
  await expect(adas.summarizeTask('hi')).rejects.toThrow('Session expired');
  expect(requests.map(({ line }) => line)).toEqual(['GET /api/v1/consent-address']);
});

test('without a sign-in nothing is sent', async () => {
  await expect(clientWith({ token: null }).get('/things')).rejects.toThrow('Not authenticated');
  await expect(clientWith({ token: null }).summarizeTask('hi')).rejects.toThrow(
    'Not authenticated',
  );
  expect(requests).toEqual([]);
});

test('uploads a file with the fields that hold something', async () => {
  const file = new TextEncoder().encode('a,b');
  await clientWith().postMultipart('/import', file, 'text/csv', 'file', undefined, {
    count: 25,
    note: null,
  });
  const { headers, body } = requests[0]!;
  expect(headers['content-type']).toMatch(/^multipart\/form-data; boundary=/);
  expect(body).toContain('name="file"; filename="file.csv"');
  expect(body).toMatch(/name="count"\r\n\r\n25\r\n/);
  expect(body).not.toContain('note');
});

test('asks the small model through the backend', async () => {
  const reply = (text: string): [number, string] => [
    200,
    JSON.stringify({ data: { content: [{ type: 'thinking' }, { type: 'text', text }] } }),
  ];
  replies = [reply('"Casual Greeting."'), reply(' yes ')];
  expect(await clientWith().summarizeTask('hi')).toBe('Casual Greeting');
  const messages = [{ role: 'user' as const, content: 'Skill?' }];
  expect(
    await clientWith().haikuComplete({ messages, conversationId: 'task-1', source: 'router' }),
  ).toBe(' yes ');

  const [, { line, headers, body }] = requests as [unknown, (typeof requests)[number]];
  expect(line).toBe('POST /api/v1/chat/tindralbot/v1/messages');
  expect(headers).toMatchObject({
    'x-tindral-session-id': 'task-1',
    'x-tindral-source': 'router',
    'anthropic-version': '2023-06-01',
  });
  expect(JSON.parse(body)).toEqual({
    model: 'claude-haiku-4-5-20251001',
    max_tokens: 400,
    messages,
  });
  replies = [[529, 'busy']];
  await expect(clientWith().haikuComplete({ messages })).rejects.toThrow('Haiku call failed: 529');
});

test("with the user's own key the model is asked directly, and hears nothing of the sign-in", async () => {
  app.setPath('userData', newFolder('own-key'));
  vi.stubEnv('ANTHROPIC_DIRECT_BASE_URL', baseUrl.replace('/api/v1', '/anthropic'));
  setByokConfig({ enabled: true, apiKey: 'sk-ant-mine' });
  replies = [[200, '{"content":[{"type":"text","text":"Title"}]}']];
  expect(await clientWith().summarizeTask('hi')).toBe('Title');
  expect(requests[0]).toMatchObject({
    line: 'POST /anthropic/v1/messages',
    headers: { 'x-api-key': 'sk-ant-mine' },
  });
  expect(requests[0]!.headers).not.toHaveProperty('authorization');
  clearByokConfig();
});

test.each([
  [200, '{"data":{"status":"healthy"}}', true],
  [200, '{"status":"healthy"}', true],
  [200, '{"status":"degraded"}', false],
  [503, '{"status":"healthy"}', false],
  [200, '<html>', false],
])('health: %i %s', async (status, body, healthy) => {
  replies = [[status, body]];
  expect(await checkBackendHealth(baseUrl)).toBe(healthy);
});
