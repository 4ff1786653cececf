/*
 * Pins down the wording that people, the router and the agent get to read. Tables of input and
 * expected text run through functions that turn technical errors into friendly ones, pick what of
 * a transcript is shown, rewrite advice about the browser and describe tool calls. The middle part
 * builds small transcripts with the helpers below and checks what is told on: finished turns to
 * the router, and to the agent what it missed or what was stopped. No state passes from one test
 * to the next, so a new case is just another row.
 */
import { describe, expect, test } from 'vitest';
import { BackendRefusal } from '../../../../bridge/shared/backend-refusal';
import { isStopIntent } from '../../../../bridge/shared/stop-intent';
import { errorText, getFriendlyErrorMessage, needsBrowserHelp } from '../../../app/friendly-errors';
import type { AgentMessage, ChatMessage } from '../types';
import { filterExtensionReferences } from './browser-advice';
import { withoutMarks } from './message-text';
import { shownMessages } from './shown-messages';
import { describeToolCall } from './tool-description';
import { buildMoltbotPriorContext, buildRouterHistory } from './turns';

const timestamp = new Date(0);
const user = (content: string): ChatMessage => ({ id: 'u', type: 'user', content, timestamp });
/**
 * Finished by default, as status 'result' counts as such in turns.ts. What a case passes in `more`
 * is spread last and so wins, for example a status of 'progress' for a reply still being written.
 */
const agent = (content: string, more?: Partial<AgentMessage>): ChatMessage => ({
  id: 'a',
  type: 'agent',
  content,
  timestamp,
  status: 'result',
  ...more,
});

// Several rows carry two signals and fix which one wins: a 429 beats "internal error", a rate
// limit beats "response timeout", and the 500 in "after 500 messages" is no server error. A 401
// together with an authentication error is told as a refused key, while one inside "All models
// failed" is told as a hiccup.
test.each([
  ['backend_unavailable', 'Houston, We Have a Problem'],
  ['all models failed (response timeout) rate_limit cooldown', 'Taking a Breather'],
  ['All models failed (401)', 'Connection Hiccup'],
  ['Error 429 from server: internal error', 'Whoa, Slow Down!'],
  ['Context length exceeded after 500 messages', 'Conversation Got Too Long'],
  ['The agent took too long: request timed out.', 'Took Too Long'],
  ['401 {"type":"authentication_error","message":"invalid x-api-key"}', 'Key Refused'],
  [
    'All models failed (2): 400 Your credit balance is too low to access the Anthropic API.',
    'No Credit Left',
  ],
  ['connect ECONNREFUSED', 'Lost Connection'],
  ['Connection error.', 'Lost Connection'],
  [`Unexpected token '<', "<!DOCTYPE"... is not valid JSON`, 'Lost Connection'],
  ['request ended without sending any chunks', 'No Reply'],
  ['Not connected', 'Lost Connection'],
  ['Connection failed: Gateway service is not running.', 'Warming Up'],
  ['Failed to send message', 'Oops'],
])('"%s" is told as "%s"', (technical, title) => {
  expect(getFriendlyErrorMessage(technical).title).toBe(title);
});

// A text counts as written for people when errorText hands it back unchanged. Numbers like 500 or
// 429 inside quoted names, straight or curly, do not make it technical, but "internal error"
// outside the quotes does. Quotes alone are no excuse either, as the "socket hang up" row shows.
test.each([
  ['The campaign "Top 500 CFOs" still uses this template.', true],
  ['“Capacity planners” and “Network 429” are in use.', true],
  ['The campaign "CFOs" met an internal error', false],
  ['{"type":"error","error":{"type": "overloaded_error"}}', false],
  ['Request failed, reason: "socket hang up"', false],
])('%s – is a sentence for people: %s', (text, isSentence) => {
  expect(errorText(text) === text).toBe(isSentence);
});

// With a status alone the wording follows the number, so 429 and 503 read differently. Words that
// came with the refusal win over the status, even for a 500.
test('a refusal without words is told by its status', () => {
  expect(errorText(new BackendRefusal(429))).toMatch(/^You're moving faster/);
  expect(errorText(new BackendRefusal(503))).toMatch(/^Tindral hit a bump/);
  expect(errorText(new BackendRefusal(500, 'No seats left'))).toBe('No seats left');
});

// Naming the browser is not enough; the text must also tell of trouble with it.
test.each([
  ['The browser opened fine', false],
  ['The browser relay timed out', true],
  ['the browser drops the page', true],
])('"%s" asks for browser help: %s', (text, needed) => {
  expect(needsBrowserHelp(text)).toBe(needed);
});

// buildMoltbotPriorContext relies on these answers to tell an order to stop from a new request.
// Case and outer spaces do not matter, and "stop" may have an object, but a full stop after it or
// a longer word such as "stopping" makes it something else.
test.each([
  ['STOP', true],
  ['please stop', true],
  ['stop the search', true],
  [' Cancel ', true],
  ['stop.', false],
  ['stopping', false],
  ['wait a second', false],
])('"%s" means stop: %s', (text, isStop) => {
  expect(isStopIntent(text)).toBe(isStop);
});

describe('what the user sees', () => {
  const serverError = /^Tindral hit a bump/;
  // Each row holds a title, the transcript and the contents expected to remain, in order. A plain
  // string must match exactly, while a pattern fixes just the beginning of a friendly text. An
  // empty list means that nothing of the transcript is shown.
  test.each<[string, ChatMessage[], (string | RegExp)[]]>([
    ['their own "ok" and the reply to it', [user('ok'), agent('ok')], ['ok', 'ok']],
    ['no signs of life', [agent('HEARTBEAT_OK'), agent('hi'), agent('ping pong')], ['hi']],
    [
      'no complaints of the connection',
      [{ ...user('Connection failed: socket closed'), type: 'status', statusType: 'error' }],
      [],
    ],
    ['a number that looks like an error', [agent('Found 500 companies')], ['Found 500 companies']],
    ['a real error in friendly words', [agent('HTTP 500', { status: 'error' })], [serverError]],
    ['one that came as a reply', [agent('All models failed (2): 500')], [/^Couldn't reach/]],
  ])('%s', (_, messages, expected) => {
    const shown = shownMessages(messages).map(({ content }) => content);
    expect(shown).toEqual(
      expected.map((text) => (typeof text === 'string' ? text : expect.stringMatching(text))),
    );
  });
});

test('the router hears the last eight finished turns, the agent what it missed', () => {
  // Nine questions, one more than the router gets turns, so that the limit shows. Read from the
  // end, "half" is skipped as unfinished, then come "Hello!", "hi" and "From the agent", which
  // leaves room for questions 4 to 8.
  const earlier = Array.from({ length: 9 }, (_, index) => user(`Question ${index}`));
  const messages = [
    ...earlier,
    agent('From the agent'),
    user('hi'),
    agent('Hello!', { isRouterReply: true }),
    agent('half', { status: 'progress', isRouterReply: true }),
  ];
  const history = buildRouterHistory(messages);
  expect(history).toHaveLength(8);
  expect(history.slice(-3)).toEqual([
    { role: 'assistant', content: 'From the agent' },
    { role: 'user', content: 'hi' },
    { role: 'assistant', content: 'Hello!' },
  ]);
  // What came up to the agent's own last reply is known to it, so the nine questions are missing
  // here and the text starts with "hi". The unfinished "half" is left out too.
  expect(buildMoltbotPriorContext(messages, '')).toMatch(
    /^\[Prior turns .*\]\n\nUser: hi\n\nAssistant \(chit-chat\): Hello!\n\n---\n\n$/,
  );
  // The agent had the last word, so there is no news and not even a heading is sent.
  expect(buildMoltbotPriorContext([user('hi'), agent('From the agent')], '')).toBe('');
});

test.each([
  ['result', 'Assistant (scheduled run of "Briefing"): Shall I write to Ada?\n> ---'],
  ['error', 'Assistant (scheduled run of "Briefing", which failed): Shall I write to Ada?\n> ---'],
] as const)('the agent hears what the last run by the clock brought: %s', (status, told) => {
  // Both runs are reports, and of those just the latest is told: the pattern below starts at the
  // end of the heading, so "Old news" in between would break it. The "---" in the second report
  // gets "> " in front, which keeps it apart from the "---" that closes the whole context.
  const by = (content: string) => agent(content, { status, isProactive: true });
  const thanks = [user('hm'), agent('Yes?', { isRouterReply: true })];
  const messages = [by('Old news'), by('Shall I write to Ada?\n---'), ...thanks];
  expect(buildMoltbotPriorContext(messages, 'Briefing')).toContain(
    `:]\n\n${told}\n\nUser: hm\n\nAssistant (chit-chat): Yes?\n\n---`,
  );
});

const start = user('Start the campaign');
/**
 * Such a reply is the agent's last word here, but an interrupted one, so the telling starts at the
 * request before it instead of after it.
 */
const stopped = (content: string) => agent(content, { interrupted: true });
const chat = [user('hi'), agent('Hello!', { isRouterReply: true })];
const report = agent('None', { isProactive: true });
/**
 * Holds the name "News" that the test below passes as that of the conversation; the two have to
 * agree.
 */
const news = 'Assistant (scheduled run of "News"): None';
const hello = ['User: hi', 'Assistant (chit-chat): Hello!'];

// The rows give the transcript and the chunks expected, with "!" for the note that something was
// stopped. With an order to stop, the note moves behind it: "Start", an interrupted reply and
// "Stop" give one "!" after "Stop". If the order got an answer of its own, as in "Nothing runs.",
// the "!" stays with the request. In the row with two reports the first is a copy, since the
// latest one is recognised by identity and the same object twice would be told twice.
test.each<[string, ChatMessage[], string[]]>([
  ['in mid-sentence', [start, stopped('I am')], ['User: Start the campaign', '!']],
  ['before the agent had it', [agent('Hi'), start], ['User: Start the campaign', '!']],
  [
    'by a word, and talked of other things since',
    [start, stopped(''), user('Stop'), ...chat],
    ['User: Start the campaign', 'User: Stop', '!', ...hello],
  ],
  [
    'twice, and both were never heard of',
    [start, user('Find leads'), ...chat],
    ['User: Start the campaign', '!', 'User: Find leads', '!', ...hello],
  ],
  [
    'before a word to stop came',
    [start, user('Stop'), agent('Nothing runs.', { isRouterReply: true })],
    ['User: Start the campaign', '!', 'User: Stop', 'Assistant (chit-chat): Nothing runs.'],
  ],
  ['and asked for again', [start, stopped(''), start, agent('It has begun.')], []],
  [
    'before a routine spoke',
    [start, stopped('I am'), { ...report }, report, ...chat],
    ['User: Start the campaign', '!', news, ...hello],
  ],
  [
    'before the agent had it and a routine spoke',
    [agent('Hi'), start, report],
    ['User: Start the campaign', '!', news],
  ],
  ['as a routine', [stopped('')], ['Assistant (at work on "News")', '!']],
])('the agent hears what was stopped %s', (_when, messages, told) => {
  const context = buildMoltbotPriorContext(messages, 'News');
  // Chunks are joined by blank lines. The first piece is the heading, the last two are "---" and
  // the empty end, so what remains is the chunks themselves. An empty context gives an empty list
  // here.
  const chunks = context.split('\n\n').slice(1, -2);
  expect(chunks.map((chunk) => (/was stopped.*Don't go on/.test(chunk) ? '!' : chunk))).toEqual(
    told,
  );
  // One stopped turn is enough for the other heading, as the usual one asks the agent to treat the
  // turns as part of the conversation.
  expect(context).not.toContain('Treat them as part');
});

// The first rows are advice to the user and get reworded. "attached" turns into "done" when an
// instruction to install comes before it, but stays when it stands alone. The facts at the end
// talk of other people's extensions, or quote code, and are mapped to pairs of equal texts: they
// have to come out as they went in.
test.each([
  [
    'Click the extension icon in your toolbar',
    'Click the browser icon in the Tindral browser window',
  ],
  [
    'Please install the Moltbot browser relay extension. Do you have the extension installed? If not, I can help you set that up first.',
    'Please install the Tindral browser. Do you have the browser installed?',
  ],
  [' Then say "attached". ', 'Then say "attached".'],
  [
    '1. Install the Chrome extension.\n2. Then say "attached" once it is there.',
    '1. Install the Tindral browser.\n2. Then say "done" once it is there.',
  ],
  ...[
    'Acme has 10 M users of its Chrome extension. The extension icon is a fox.',
    'Their customers install the browser extension and click the icon in the toolbar of Chrome.',
    'Run `install chrome extension` first.',
    'Install their Chrome extension to see prices.',
    'Install the Chrome extension from HubSpot.',
    'Click the extension "Lusha" in your toolbar.',
    'Acme sells a browser relay to testers.',
  ].map((fact): [string, string] => [fact, fact]),
])('talk of an extension is put right: %s', (said, expected) => {
  expect(filterExtensionReferences(said)).toBe(expected);
});

// There is nothing to expect here but the time it takes. With 30,000 repeats, work that grows with
// the square comes to some 900 million steps for a single piece.
test('texts without an end are read at once', () => {
  // With the square of their length these would take minutes.
  filterExtensionReferences(`The icon${'.'.repeat(30_000)}x`);
  for (const piece of ['\n', ' ', '|', '| ', '[', '[a](b', '> '])
    withoutMarks(`${piece.repeat(30_000)}x`);
  for (const piece of ['curl ', 'leads-query', 'leads-query '])
    describeToolCall(
      { runId: 'r', timestamp: 0, tool: 'exec', input: { command: piece.repeat(30_000) } },
      '',
    );
});

test.each([
  [{ tool: 'mcp_crm_createContact' }, '', 'Create Contact'],
  [{ tool: 'exec', input: { command: 'curl -X POST api/lead/find-lead' } }, '', 'Finding leads'],
  [{ tool: 'exec', input: { command: 'ls' } }, '', '$ ls'],
  [
    { tool: 'browser', actionType: 'navigate', input: { url: 'https://www.acme.com/a' } },
    '',
    'Going to acme.com',
  ],
  [
    { tool: 'browser', actionType: 'type', target: '"Ada"', details: 'in Name' },
    '',
    'Typing "Ada" in Name',
  ],
  [{ tool: 'web_search', actionType: 'search', target: '"banks"' }, '', 'Searching: "banks"'],
  [{ tool: 'exec', actionType: 'command', target: 'ls', input: { command: 'ls' } }, '', '$ ls'],
  [{ tool: 'browser' }, 'Now clicking **Connect**', 'Clicking "Connect"'],
  [{ tool: 'browser' }, "I'm going to search for them", 'Going to search'],
  [
    { tool: 'computer', input: { action: 'left_click', coordinate: [3, 4] } },
    '',
    'Clicking at (3, 4)',
  ],
  [{ tool: '' }, '', 'Processing...'],
])('%j is described as it reads', (call, text, expected) => {
  expect(describeToolCall({ runId: 'r', timestamp: 0, ...call }, text)).toBe(expected);
});
