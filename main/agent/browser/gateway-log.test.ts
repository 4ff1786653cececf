import { appendFileSync, linkSync, statSync, symlinkSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { newFolder } from '../../../bridge/shared/folder-fixture';
import { GatewayLog } from './gateway-log';

const start = (call: string) =>
  `embedded run tool start: runId=r tool=browser toolCallId=${call} more`;
const line = (message: unknown) => `${JSON.stringify({ 0: { name: 'agent' }, 1: message })}\n`;

let folder: string;
let heard: string[];
let log: GatewayLog;
const todaysFile = () => join(folder, `moltbot-${new Date().toISOString().slice(0, 10)}.log`);
const write = (text: string) => appendFileSync(todaysFile(), text);
beforeEach(() => {
  vi.useFakeTimers({ toFake: ['Date', 'setInterval', 'clearInterval'] });
  folder = newFolder('log');
  heard = [];
  const reader = {
    onToolStart: (...call: string[]) => heard.push(call.join(' ')),
    onBrowserClosed: () => heard.push('closed'),
  };
  log = new GatewayLog(reader, folder);
});
afterEach(() => {
  log.stop();
  vi.useRealTimers();
});

/** Looks until the log says so. */
const hears = (...messages: string[]) =>
  vi.waitFor(() => {
    vi.advanceTimersByTime(5_000);
    expect(heard).toEqual(messages);
  }, 10_000);

test('what is written from now on is read, line by line, and from one day to the next', async () => {
  vi.setSystemTime('2031-05-01T12:00:00Z');
  write(line(start('old')));
  log.start();
  await vi.waitFor(() => expect(log).toMatchObject({ isFirstLook: false }));
  write(`no JSON\n${line(42)}${line(start('é1'))}{"1":"Target `);
  await hears('r browser é1');
  write('CLOSED"}\n');
  await hears('r browser é1', 'closed');
  vi.setSystemTime('2031-05-02T12:00:00Z');
  write(line(start('2')));
  await hears('r browser é1', 'closed', 'r browser 2');
});

test.each([
  ["a link to someone's file", () => symlinkSync(join(folder, 'elsewhere'), todaysFile())],
  [
    "another user's file",
    () => {
      linkSync(join(folder, 'elsewhere'), todaysFile());
      vi.spyOn(process, 'getuid').mockReturnValue(statSync(todaysFile()).uid + 1);
      onTestFinished(() => void vi.restoreAllMocks());
    },
  ],
])('%s is not followed', async (_, layTrap) => {
  const elsewhere = join(folder, 'elsewhere');
  appendFileSync(elsewhere, '');
  layTrap();
  log.start();
  appendFileSync(elsewhere, line(start('1')));
  await vi.waitFor(() => expect(log).toMatchObject({ isFirstLook: false, path: '' }));
  expect(heard).toEqual([]);
});
