/*
 * Tests the model route over HTTP: ask starts the services, signs in as the demo user and posts a
 * request with the token it got. The calendar cases call scriptedAnswer directly instead, under a
 * clock that stands still. The last test puts a small local server in the place of the model API,
 * to see what is passed on in both directions.
 */
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { BROKEN_OFF } from '../../gateway/history';
import { DEMO_USER, startServices } from '../index';
import { scriptedAnswer } from './scripted-model';

// Overrides whatever key the developer's environment holds. The last test sets its own afterwards.
beforeEach(() => vi.stubEnv('ANTHROPIC_API_KEY', ''));
afterEach(() => vi.unstubAllEnvs());

/** Asks the model route as the signed-in demo user. */
async function ask(body: object, headers: Record<string, string> = {}) {
  // Each call runs services of its own, closed when the test ends even if it failed. A
  // conversation therefore has to be sent whole in one request.
  const services = await startServices();
  onTestFinished(() => services.close());
  const signIn = await fetch(`${services.supabaseUrl}/auth/v1/token?grant_type=password`, {
    method: 'POST',
    headers: { 'content-type': 'application/json', apikey: services.anonKey },
    body: JSON.stringify({ email: DEMO_USER.email, password: DEMO_USER.password }),
  });
  const { access_token } = (await signIn.json()) as { access_token: string };
  return fetch(`${services.apiUrl}/chat/tindralbot/v1/messages`, {
    method: 'POST',
    headers: {
      authorization: `Bearer ${access_token}`,
      'content-type': 'application/json',
      ...headers,
    },
    body: JSON.stringify({ model: 'small', max_tokens: 400, ...body }),
  });
}
/**
 * Gives only the messages, so that a test can spread system, tools or stream in beside them.
 */
const user = (content: string) => ({ messages: [{ role: 'user', content }] });
/**
 * Reads the first block of an unstreamed answer; a tool call after it goes unseen.
 */
const textIn = async (answer: Response) =>
  ((await answer.json()) as { content: { text: string }[] }).content[0]!.text;

// The rows cover small talk, a polite opening that is dropped, a long question cut after five
// words, and a single word that is filled out.
test.each([
  ['hello', 'Casual Greeting'],
  ['can you please find fintech companies in Berlin?', 'Find Fintech Companies in Berlin'],
  ['what is the best way to reach a busy CTO this quarter', 'What Is the Best Way'],
  ['pricing', 'Pricing Question'],
])('names a conversation that begins with "%s"', async (message, title) => {
  const prompt = `Write a short title.\n\nUser message:\n"${message}"`;
  expect(await textIn(await ask({ ...user(prompt), max_tokens: 30 }))).toBe(title);
});

test('answers small talk in front of the agent and leaves the rest to it', async () => {
  // The route reads this header to tell the router's requests from the agent's.
  const router = { 'x-tindral-source': 'router' };
  const decide = async (text: string) =>
    JSON.parse(await textIn(await ask({ ...user(text), system: 'You route.' }, router)));
  const greeting = await decide('Hi there!');
  expect(greeting).toMatchObject({ needs_skill: false });
  expect(greeting.reply).toContain('ANTHROPIC_API_KEY');
  // Compares the whole object, since a request left to the agent must not carry a reply as well.
  expect(await decide('Find ten founders')).toEqual({ needs_skill: true });
  // The agent is told of it, and doesn't say again that no model is connected.
  const told = `[Prior turns you were not part of]\n\nAssistant: ${greeting.reply}\n\n---\n\nList it`;
  expect(await textIn(await ask({ ...user(told), tools: [{}] }))).not.toContain(
    'ANTHROPIC_API_KEY',
  );
});

test('takes a message for what it says, whatever was said before it', async () => {
  // The earlier turn quotes another request, "List my accounts". Only what follows the line of
  // dashes may decide the answer.
  const content =
    '[Prior turns you were not part of]\n\nAssistant (chit-chat): Say "List my accounts"\n\n---\n\nShow me a table, a list and code';
  const answer = await textIn(await ask({ ...user(content), tools: [{}] }));
  expect(answer).toContain('| Channel |');
});

test('goes on where a long answer was stopped, and tries a request again that got none', async () => {
  const say = async (...texts: string[]) => {
    // Turns alternate and begin with the user, so the second text is the assistant's.
    const messages = texts.map((content, index) => {
      return { role: index % 2 ? 'assistant' : 'user', content };
    });
    return textIn(await ask({ messages, tools: [{}] }));
  };
  const whole = await say('Write a long reply');
  // Breaks off 40 characters after the start of the second point, so within the text and not at
  // its end.
  const cut = whole.slice(0, whole.indexOf('2. Find the moment') + 40);
  const rest = await say('Write a long reply', `${cut}\n\n${BROKEN_OFF}`, 'Please continue');
  expect(rest).toMatch(/^Start from a new hire/);
  // The system's note to resume is no question; the answer has to be to the table asked for before
  // it.
  const resumed = await say('Show me a table', 'Here', '[SYSTEM] Resume task 1.');
  expect(resumed).toContain('| Channel |');
  // What follows must be the exact tail of the full reply, with nothing reworded or added.
  expect(whole.endsWith(rest)).toBe(true);
  // Here the stopped turn holds nothing but the mark, so the answer is due from its beginning.
  expect(await say('Write a long reply', BROKEN_OFF, 'Please continue')).toBe(whole);
});

// In the last row the context has a numbered list too. The expected text starts the steps at "1.
// Check", so "Say hello" must not count as one.
test.each([
  [
    '[RUNNING SKILL: News (/news)]\n\n1. Get the news\n2. Sum up',
    /\*\*News\*\* has these steps[\s\S]*Get the news/,
  ],
  [
    '[RUNNING SKILL: Mine (/mine)]\n\n# Leads\n`node "$TINDRAL_LEADS_CLI" generate`',
    /What shall I look for\?/,
  ],
  [
    "[SCHEDULED:a]\n\n**Context for you:** First.\n1. Say hello\n\nNow here's what to check:\n\n1. Check",
    /This routine has these steps:\n\n1\. Check/,
  ],
])('a run of %j is no request of its own', async (content, expected) => {
  expect(await textIn(await ask({ ...user(content), tools: [{}] }))).toMatch(expected);
});

// The quoted cell in the first row runs over two lines, yet the table has 2 rows. In the last row
// "every week" tells what the founders do and isn't a schedule; its pattern looks ahead from the
// start to rule the phrase out anywhere.
test.each([
  [
    '[Attached: a.csv]\n```\nName;Note\nAda;"one\ntwo"\nBob;x\n```',
    /: 2 rows, with the columns Name, Note\./,
  ],
  ['Every weekday at 8:30 find fintech companies', /scheduled nothing/],
  ['Find fintech companies every Monday at 9', /scheduled nothing/],
  ['Schedule a search for CFOs every day', /scheduled nothing/],
  ['Find 10 fintech founders who post every week', /^(?![\s\S]*scheduled nothing)/],
])('answers %j by what it says', async (content, expected) => {
  expect(await textIn(await ask({ ...user(content), tools: [{}] }))).toMatch(expected);
});

test.each([
  ["What's on tomorrow?", '2026-03-05', 1],
  ["What's on on Monday?", '2026-03-09', 1],
  ["What's on this week?", '2026-03-04', 5],
])('looks %j up in the calendar', (content, from, days) => {
  // Months count from 0, so this is noon on Wednesday, 4 March 2026. Tomorrow is then the 5th,
  // Monday the 9th, and "this week" runs five days from the 4th.
  vi.useFakeTimers({ now: new Date(2026, 2, 4, 12) });
  onTestFinished(() => void vi.useRealTimers());
  // The first block is what the assistant says; the second is the tool call.
  const [, call] = scriptedAnswer({ ...user(content), tools: [{}] } as never);
  expect(call).toMatchObject({
    input: { command: expect.stringContaining(`--date ${from} --days ${days}`) },
  });
});

test('with a key it passes the request and the stream on as they are', async () => {
  const stream = 'event: message_start\ndata: {}\n\n';
  const heard: unknown[] = [];
  const api = createServer(async (request, response) => {
    let body = '';
    for await (const piece of request) body += piece;
    heard.push(request.url, request.headers['x-api-key'], request.headers.authorization, body);
    response.writeHead(200, { 'content-type': 'text/event-stream' }).end(stream);
  }).listen(0, '127.0.0.1');
  onTestFinished(() => void api.close());
  // Port 0 lets the system choose, so the port can be read only once the server listens.
  await new Promise((listening) => api.on('listening', listening));
  vi.stubEnv('ANTHROPIC_API_KEY', 'the-key');
  vi.stubEnv('ANTHROPIC_BASE_URL', `http://127.0.0.1:${(api.address() as AddressInfo).port}`);

  const body = { ...user('hello'), stream: true };
  const answer = await ask(body);
  expect(answer.headers.get('content-type')).toBe('text/event-stream');
  expect(await answer.text()).toBe(stream);
  const sent = JSON.stringify({ model: 'small', max_tokens: 400, ...body });
  // The undefined shows that the user's own token stays behind, and the body must match to the
  // character.
  expect(heard).toEqual(['/v1/messages', 'the-key', undefined, sent]);
});
