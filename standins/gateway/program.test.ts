/*
 * Starts the gateway as a real child process and checks what shows from outside: the announced
 * port, the process list, exit codes and its end after its parent's. Every test gets a state
 * folder of its own, and port 0 avoids collisions except where a taken port is the point.
 */
import { execFile, spawn } from 'node:child_process';
import { once } from 'node:events';
import { createServer } from 'node:net';
import { promisify } from 'node:util';
import { beforeEach, expect, onTestFinished, test } from 'vitest';
import { newFolder } from '../../bridge/shared/folder-fixture';
import { openClient, PROGRAM, portOf, spawnProgram } from './gateway-fixture';

let stateDir: string;
beforeEach(() => {
  stateDir = newFolder('gateway');
});

test('says where it listens, serves there, keeps its token off the process list and ends when told', async () => {
  const program = spawnProgram(stateDir, 0);
  const client = await openClient(await portOf(program));
  expect(client.hello).toMatchObject({ type: 'hello-ok' });
  await client.send('run-1', 'hello');
  // `callModel` throws this when no model is configured, before it makes a request, so the run
  // needs no model API.
  expect((await client.result('run-1')).state).toContain('No model is connected');
  const { stdout } = await promisify(execFile)('ps', ['-o', 'args=', '-p', String(program.pid)]);
  expect(stdout.trim()).toBe('moltbot');
  program.kill('SIGTERM');
  // Code 0 without a signal shows that the handler ran: a process killed by the signal itself
  // would give `[null, 'SIGTERM']`.
  expect(await once(program, 'exit')).toEqual([0, null]);
});

test('ends when the program that started it is gone', async () => {
  // Under `-e`, `process.argv[1]` is the first extra argument, here PROGRAM. The inherited output
  // lets `portOf` read the gateway's line through the parent.
  const script = `
    const { spawn } = require('node:child_process');
    const args = ['gateway', '--port', '0', '--allow-unconfigured', '--token', 'x'];
    spawn(process.execPath, [process.argv[1], ...args], { stdio: 'inherit' });`;
  const parent = spawn(process.execPath, ['-e', script, PROGRAM], {
    env: { ...process.env, MOLTBOT_STATE_DIR: stateDir },
  });
  await portOf(parent);
  // SIGKILL can't be handled, so the parent has no chance to pass anything on.
  parent.kill('SIGKILL');
  // Its output closes with the last process that holds it.
  await once(parent, 'close');
});

test('reports a port that is taken and ends', async () => {
  const other = createServer().listen(0, '127.0.0.1');
  await once(other, 'listening');
  onTestFinished(() => void other.close());
  const program = spawnProgram(stateDir, (other.address() as { port: number }).port);
  // Both waits begin together, or the exit could pass unnoticed while the output is awaited.
  const [[line], [code]] = await Promise.all([
    once(program.stderr!, 'data'),
    once(program, 'exit'),
  ]);
  expect(String(line)).toContain('EADDRINUSE');
  expect(code).toBe(1);
});
