import { beforeEach, expect, test, vi } from 'vitest';
import { GatewayEvents } from './gateway-events';

let heard: [string, Record<string, unknown>][];
let events: GatewayEvents;
beforeEach(() => {
  heard = [];
  const emit = (name: string, payload: object) => heard.push([name, { ...payload }]);
  events = new GatewayEvents(emit, () => {});
});

const agent = (stream: string, data: object, runId = 'r') =>
  events.handle({ type: 'event', event: 'agent', payload: { runId, stream, data } });
const chat = (state: string, runId = 'r') =>
  events.handle({ type: 'event', event: 'chat', payload: { runId, state } });
const said = () =>
  heard.filter(([name]) => name === 'message').map(([, { type, content }]) => [type, content]);

test('a turn grows in place, and the next one is put behind it', () => {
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
  agent('lifecycle', { phase: 'end' });
  expect(said().filter(([type]) => type === 'result')).toEqual([['result', result]]);
});

test('what was on its way when a run ended does not open it again', () => {
  agent('assistant', { text: 'Half' });
  chat('aborted');
  heard = [];
  agent('assistant', { text: 'Half a' });
  agent('lifecycle', { phase: 'error', error: 'aborted' });
  expect(heard).toEqual([]);
});

test('an error ends a run, unless the gateway tries again', () => {
  agent('lifecycle', { phase: 'error', error: 'overloaded' });
  chat('final');
  expect(said()).toEqual([['error', 'overloaded']]);

  agent('assistant', { text: 'Better' });
  chat('final');
  expect(said().at(-1)).toEqual(['result', 'Better']);
});

test('a tool call is reported in order, and the same one from its name only once', () => {
  agent('assistant', { text: 'Looking' });
  heard = [];
  const data = { name: 'browser_navigate', args: { url: 'a.com' } };
  agent('tool', data);
  const again = ['browser-action', 'tool-call', 'message'];
  expect(heard.map(([name]) => name)).toEqual(['browser-action', 'tool-call', ...again]);
  expect(heard[3]?.[1]).toMatchObject({ tool: 'browser_navigate', input: { url: 'a.com' } });
  heard = [];
  agent('tool', { ...data, args: { url: 'b.com' } });
  expect(heard.map(([name]) => name)).toEqual(again);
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
  events = new GatewayEvents(() => heard.push(['any', {}]), log);
  agent('assistant', { text: 42 });
  events.handle({ type: 'event', event: 'agent', payload: { stream: 'assistant' } });
  events.handle({ type: 'event', event: 'chat' });
  expect(heard).toEqual([]);
  agent('assistant', { text: 'x'.repeat(100_000) });
  expect(log.mock.lastCall?.[0].length).toBeLessThan(600);
});
