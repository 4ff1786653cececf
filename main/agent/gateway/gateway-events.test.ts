import { beforeEach, expect, test, vi } from 'vitest';
import { GatewayEvents } from './gateway-events';

let heard: [string, Record<string, unknown>][];
let events: GatewayEvents;
beforeEach(() => {
  heard = [];
  events = new GatewayEvents(
    listener((name, payload) => heard.push([name, { ...payload }])),
    () => {},
  );
});

/**
 * Only the first argument of an event is kept. `Object` makes even a missing payload something
 * that can be spread.
 */
const listener = (hear: (name: string, payload: object) => void) => ({
  emit: (name: unknown, ...[payload]: unknown[]) => {
    hear(String(name), Object(payload));
    return true;
  },
});
const agent = (stream: string, data: object, runId = 'r') =>
  events.handle({ type: 'event', event: 'agent', payload: { runId, stream, data } });
const chat = (state: string, runId = 'r') =>
  events.handle({ type: 'event', event: 'chat', payload: { runId, state } });
const said = () =>
  heard.filter(([name]) => name === 'message').map(([, { type, content }]) => [type, content]);

test('a turn grows in place, and the next one is put behind it', () => {
  // "Three" doesn't go on from "One two \n", so it opens a new turn: the old one loses its
  // trailing space and line break and gets a blank line behind it. "Three four" then replaces
  // "Three" alone.
  for (const text of ['One', 'One two \n', 'Three', 'Three four']) agent('assistant', { text });
  expect(said().map(([, text]) => text)).toEqual([
    'One',
    'One two \n',
    'One two\n\nThree',
    'One two\n\nThree four',
  ]);
  chat('final');
  expect(said().at(-1)).toEqual(['result', 'One two\n\nThree four']);
});

test.each([
  ['with text', 'Half', 'Half'],
  ['without text', '', 'Stopped.'],
])('a run aborted %s has one result', (_how, text, result) => {
  agent('assistant', { text });
  chat('aborted');
  // The abort has already given the result, so this second ending must add none.
  agent('lifecycle', { phase: 'end' });
  expect(said().filter(([type]) => type === 'result')).toEqual([['result', result]]);
});

test('what was on its way when a run ended does not open it again', () => {
  agent('assistant', { text: 'Half' });
  chat('aborted');
  heard = [];
  // Unlike a failed run, one with a result stays closed to late text.
  agent('assistant', { text: 'Half a' });
  agent('lifecycle', { phase: 'error', error: 'aborted' });
  expect(heard).toEqual([]);
});

test('an error ends a run, unless the gateway tries again', () => {
  agent('lifecycle', { phase: 'error', error: 'overloaded' });
  // Adds nothing, because the run already counts as ended by its error. The text that follows
  // lifts that mark, so the next "final" does give a result.
  chat('final');
  expect(said()).toEqual([['error', 'overloaded']]);

  agent('assistant', { text: 'Better' });
  chat('final');
  expect(said().at(-1)).toEqual(['result', 'Better']);
});

test('a tool call is reported as it starts and with its output, in short words too', () => {
  agent('assistant', { text: 'Looking' });
  heard = [];
  const data = { name: 'browser_navigate', args: { url: 'https://www.a.com/prices' } };
  agent('tool', data);
  agent('tool', { ...data, result: 'Prices' });
  const once = ['browser-action', 'tool-call', 'message'];
  expect(heard.map(([name]) => name)).toEqual([...once, ...once]);
  const call = { tool: 'browser_navigate', input: data.args, actionType: 'navigate' };
  // Index 4 is the `tool-call` of the second round, the one that carries the output.
  expect(heard[4]?.[1]).toMatchObject({ ...call, target: 'a.com', output: 'Prices' });
});

test('hints of tools in text and log count once, and only while the gateway reports none', () => {
  const calls = () =>
    heard.flatMap(([name, { tool, target }]) => (name === 'tool-call' ? [[tool, target]] : []));
  const talk =
    'We type a lot, using click_rate. [Tool: web_search] Let me use the web_search tool. ';
  // Makes the run known; starts from the log are dropped for unknown runs such as `stranger`.
  agent('lifecycle', { phase: 'start' });
  agent('assistant', { text: talk });
  agent('assistant', { text: `${talk}Then I will click "Prices". ` });
  expect(calls()).toEqual([['web_search', undefined]]);

  // Such a start brings no input but its call id, so the target "Prices" can only come from what
  // the run said last.
  events.noteToolStart('r', 'browser', 'call-1');
  events.noteToolStart('r', 'browser', 'call-1');
  events.noteToolStart('stranger', 'browser', 'call-2');
  agent('assistant', { text: `${talk}Then I will click "Prices". Now I scroll down. ` });
  expect(calls().slice(1)).toEqual([
    ['browser', '"Prices"'],
    ['computer_scroll', 'down'],
  ]);

  // After one real tool event, hints from the log and from text are both ignored.
  agent('tool', { name: 'browser', args: { action: 'click', elementName: 'Buy' } });
  heard = [];
  events.noteToolStart('r', 'browser', 'call-3');
  agent('assistant', { text: '[Tool: web_fetch] ' });
  expect(calls()).toEqual([]);
});

test('what a routine said counts only when nobody got it', () => {
  const heartbeat = (payload: object) =>
    events.handle({ type: 'event', event: 'heartbeat', payload });
  heartbeat({ status: 'sent', preview: 'x' });
  heartbeat({ status: 'skipped', preview: '' });
  heartbeat({ status: 'skipped', preview: 'Three new leads', jobId: 'j' });
  expect(heard).toEqual([
    ['heartbeat-skipped', expect.objectContaining({ preview: 'Three new leads', jobId: 'j' })],
  ]);
});

test('odd events are passed over', () => {
  const log = vi.fn();
  events = new GatewayEvents(
    listener(() => heard.push(['any', {}])),
    log,
  );
  agent('assistant', { text: 42 });
  events.handle({ type: 'event', event: 'agent', payload: { stream: 'assistant' } });
  events.handle({ type: 'event', event: 'chat' });
  expect(heard).toEqual([]);
  agent('tool', { name: 'read', result: 'x'.repeat(100_000) });
  // The payload is cut to about 500 characters, and the prefix comes on top of that.
  expect(log.mock.lastCall?.[0].length).toBeLessThan(600);
  log.mockClear();
  agent('assistant', { text: 'Growing' });
  expect(log).not.toHaveBeenCalled();
});
