/*
 * Drives a whole gateway over a socket, with a scripted model behind it, and checks both what the
 * client hears and what is left on disk. Most tests send a message, wait for the run's result and
 * then look back over the collected frames. Where a stop or a refusal is tested, the stored
 * history matters as much as the answer, because the next turn is built from it.
 */
import { once } from 'node:events';
import { readFileSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';
import { text } from 'node:stream/consumers';
import { expect, onTestFinished, test } from 'vitest';
import { configPath } from './config';
import { openClient, openGateway } from './gateway-fixture';
import { BROKEN_OFF } from './history';
import { writeJson } from './json-file';

interface Message {
  role: string;
  content: string | { type: string; is_error?: boolean }[];
}

function historyOf(stateDir: string, session: string): Message[] {
  const file = join(stateDir, `agents/main/sessions/${session}.jsonl`);
  // One JSON message to a line; trimming keeps the last line break from giving an empty one.
  const lines = readFileSync(file, 'utf8').trim().split('\n');
  return lines.map((line) => JSON.parse(line));
}

test('answers a message with a growing text, from response to final', async () => {
  const { port } = await openGateway();
  const client = await openClient(port);
  await client.send('run-1', 'Show me a table', 'chat-a');
  const { state, text } = await client.result('run-1');
  expect(state).toBe('final');
  expect(text).toContain('No model is connected');
  expect(text).toContain('| Channel |');

  const texts = client.frames.flatMap(({ payload }) =>
    payload?.stream === 'assistant' ? [payload.data?.text ?? ''] : [],
  );
  expect(texts.length).toBeGreaterThan(5);
  // Each text has to begin with the whole of the one before; the first is compared with an empty
  // string.
  expect(texts.every((text, index) => text.startsWith(texts[index - 1] ?? ''))).toBe(true);
  const order = client.frames.map(
    ({ type, event, payload }) => payload?.data?.phase ?? event ?? type,
  );
  // The challenge, the responses to "connect" and "chat.send", then the start of the run. The
  // phase wins over the event's name, so the closing pair reads as the phase "end" and the "chat"
  // event with the final state.
  expect(order.slice(0, 4)).toEqual(['connect.challenge', 'res', 'res', 'start']);
  expect(order.slice(-2)).toEqual(['end', 'chat']);
});

test('starts a lead search with its skill, and passes its progress on', async () => {
  const { port } = await openGateway();
  const client = await openClient(port);
  await client.send('run-1', 'Find 5 fintech companies in Berlin');
  const { state, text } = await client.result('run-1');
  expect(state).toBe('final');
  expect(text).toMatch(/^<<tindral:lead_progress:\{.*"status":"generating"\}>>\n/);

  const calls = client.frames.flatMap(({ payload }) =>
    payload?.stream === 'tool' && payload.data?.phase === 'result' ? [payload.data] : [],
  );
  // The request without its "Find" becomes the quoted query; "companies" gives the type and 5 the
  // count. The shell fills in the script's path from the environment that the configuration sets.
  const command = `node "$TINDRAL_LEADS_CLI" generate --query '5 fintech companies in Berlin' --type companies --count 5`;
  const result = expect.stringMatching(/^{"table_id":.*"generating"}\n<<tindral:lead_progress:/);
  expect(calls).toMatchObject([{ name: 'exec', args: { command }, result }]);
});

test('a stop in mid-tool leaves a history that the model accepts: no call without its result', async () => {
  const { port, stateDir } = await openGateway();
  const client = await openClient(port);
  await client.send('run-1', 'Find 5 fintech companies in Berlin');
  // The run itself also starts with the phase "start"; only a tool's start has arguments.
  await client.until(({ payload }) => payload?.data?.phase === 'start' && 'args' in payload.data);
  // By then it is known that something may have been done, should the gateway end now.
  expect(JSON.stringify(historyOf(stateDir, 'main'))).toContain('tool_use');
  await client.request('chat.abort', { sessionKey: 'main' });
  await client.send('run-2', 'thanks');
  expect((await client.result('run-2')).state).toBe('final');
  // Messages stored as plain strings add nothing here; the others are listed block by block.
  const blocks = historyOf(stateDir, 'main').flatMap(({ role, content }) =>
    typeof content === 'string'
      ? []
      : content.map(({ type, is_error }) => [role, type, is_error ?? false]),
  );
  // The call that was cut off has got a result marked as an error. The Messages API refuses a
  // conversation in which a tool call has no result right after it.
  expect(blocks).toEqual([
    ['user', 'text', false],
    ['assistant', 'text', false],
    ['assistant', 'tool_use', false],
    ['user', 'tool_result', true],
    ['user', 'text', false],
    ['assistant', 'text', false],
  ]);
});

test('keeps sessions apart, side by side, each with its own queue and memory', async () => {
  const { port, stateDir } = await openGateway();
  const client = await openClient(port);
  await client.send('a-1', 'Write a long reply', 'chat-a');
  await client.send('a-2', 'thanks', 'chat-a');
  await client.send('b-1', 'hello', 'chat-b');
  await client.result('b-1');
  // By now session b has finished, while a-2 still waits behind a-1. Only events count, not the
  // response that accepted the message.
  expect(client.frames.some(({ event, payload }) => event && payload?.runId === 'a-2')).toBe(false);

  await client.request('chat.abort', { sessionKey: 'chat-b' }); // nothing to stop, nothing stopped
  await client.request('chat.abort', { sessionKey: 'chat-a' });
  expect(await client.result('a-1')).toMatchObject({ state: 'aborted', text: expect.any(String) });
  // The stop takes the waiting message along with the running one. It never spoke, so it has no
  // text.
  expect(await client.result('a-2')).toEqual({ state: 'aborted', text: undefined });

  await client.send('a-3', 'thanks', 'chat-a');
  expect((await client.result('a-3')).text).toBe("You're welcome.");
  // The last frame of the stopped run must be its end: no text may trickle in afterwards.
  const heard = client.frames.filter(({ payload }) => payload?.runId === 'a-1').at(-1);
  expect(heard?.payload?.state).toBe('aborted');
  const said = historyOf(stateDir, 'chat-a');
  // Two pairs, from a-1 and a-3: the message that was stopped while waiting never reached the
  // history.
  expect(said.map(({ role }) => role)).toEqual(['user', 'assistant', 'user', 'assistant']);
  // What had been said before the stop is kept, with the note about the break after a blank line.
  expect(said[1]?.content).toMatch(new RegExp(`.\\n\\n${BROKEN_OFF}$`));
});

test('a picture that the model refuses does not come up again with the next message', async () => {
  const { port, stateDir } = await openGateway();
  const asked: string[] = [];
  // A model that refuses everything and keeps the bodies it was sent.
  const model = createServer(async (request, response) => {
    asked.push(await text(request));
    response.writeHead(400, { 'content-type': 'application/json' }).end('{}');
  }).listen(0, '127.0.0.1');
  onTestFinished(() => void model.close());
  await once(model, 'listening');
  const path = configPath(stateDir);
  const config = JSON.parse(readFileSync(path, 'utf8'));
  config.models.providers.tindral.baseUrl = `http://127.0.0.1:${(model.address() as AddressInfo).port}`;
  // The gateway is already running, so this relies on its reading the configuration again for a
  // turn.
  writeJson(path, config);

  const client = await openClient(port);
  const attachments = [{ mimeType: 'image/png', content: 'bm8gcGljdHVyZQ==' }];
  await client.request('chat.send', { message: 'Look', idempotencyKey: 'run-1', attachments });
  await client.result('run-1');
  await client.send('run-2', 'And now?');
  await client.result('run-2');
  // For each call to the model: was the image in it, and were the words? Two rows also mean that
  // the refused call wasn't repeated.
  const seen = asked.map((body) => [body.includes('"type":"image"'), body.includes('"Look"')]);
  expect(seen).toEqual([
    [true, true],
    [false, true],
  ]);
});

test('runs a cron job on its minute in session main and hands its answer over', async () => {
  // Berlin is an hour ahead of UTC on this day, a Friday, so 09:30 is half a second away and the
  // range 1-5 includes the day. Both jobs have to be added before then.
  const { port, stateDir } = await openGateway({ clock: '2026-03-06T08:29:59.500Z' });
  const client = await openClient(port);
  const job = (expr: string, text: string) =>
    client.request('cron.add', {
      name: `Tindral Routine: ${text}`,
      enabled: true,
      schedule: { kind: 'cron', expr, tz: 'Europe/Berlin' },
      payload: { kind: 'systemEvent', text: `[SCHEDULED:r1] ${text}` },
    });
  const { id } = (await job('30 9 * * 1-5', 'hello')) as { id: string };
  await job('30 9 * * *', 'next');
  await expect(job('61 9 * * *', 'never')).rejects.toThrow('no cron field');

  const fired = await client.until(({ event }) => event === 'cron.fired');
  expect(fired.payload).toMatchObject({ jobId: id, payload: { text: '[SCHEDULED:r1] hello' } });
  const preview = await client.until(({ event }) => event === 'heartbeat');
  // The answer carries the id of the run that was announced, and its preview begins with the tag
  // from the job's text, by which the two can be matched.
  expect(preview.payload).toMatchObject({ status: 'skipped', runId: fired.payload?.runId });
  expect(preview.payload?.preview).toMatch(/^\[SCHEDULED:r1\] ./);
  // One that waits for another is known of, too.
  await client.until(({ payload }) => payload?.jobName === 'Tindral Routine: next');
  const steps = client.frames.filter(({ event }) => event === 'cron.fired' || event === 'chat');
  // Both jobs are announced before the first one is answered, although the session runs them one
  // by one.
  expect(steps.map(({ event }) => event).slice(0, 3)).toEqual(['cron.fired', 'cron.fired', 'chat']);
  // The job with minute 61 was refused and must not be in the file.
  expect(JSON.parse(readFileSync(join(stateDir, 'cron/jobs.json'), 'utf8'))).toHaveLength(2);
});

test('lets nobody in without the token', async () => {
  const { port } = await openGateway();
  // The socket itself opens; it is the "connect" request that is turned down, and the client
  // passes that error on.
  await expect(openClient(port, 'guess')).rejects.toThrow('unauthorized');
});

test('tells why a turn failed when the sign-in is refused', async () => {
  const { port, services } = await openGateway();
  services.faults.add({ kind: 'unauthorized', path: '*/messages' });
  const client = await openClient(port);
  await client.send('run-1', 'hello');
  // A failed turn ends with an error phase, so the state here is the text of that error.
  expect((await client.result('run-1')).state).toMatch(/401.*(invalid|unauthorized|expired)/i);
});
