import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import { existsSync, mkdtempSync, rmSync } from 'node:fs';
import { createServer } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { beforeAll, expect, onTestFinished, test } from 'vitest';
import { openClient, TOKEN } from './test-gateway';

const root = join(import.meta.dirname, '../..');

beforeAll(async () => {
  if (existsSync(join(root, 'dist/standins/gateway/index.js'))) return;
  const build = spawn(process.execPath, ['scripts/build.mjs', 'gateway'], { cwd: root });
  await once(build, 'exit');
}, 60_000);

function start(port: number, faults: object = {}): ChildProcess {
  const stateDir = mkdtempSync(join(tmpdir(), 'gateway-'));
  const args = ['gateway', '--port', String(port), '--allow-unconfigured', '--token', TOKEN];
  const gateway = spawn(process.execPath, [join(import.meta.dirname, 'bin/moltbot.mjs'), ...args], {
    env: { ...process.env, MOLTBOT_STATE_DIR: stateDir, MOLTBOT_FAULTS: JSON.stringify(faults) },
  });
  onTestFinished(() => {
    gateway.kill('SIGKILL');
    rmSync(stateDir, { recursive: true, force: true });
  });
  return gateway;
}

test('says where it listens, serves there and ends when told', async () => {
  const gateway = start(0);
  const [line] = await once(gateway.stdout!, 'data');
  const port = Number(/listening on ws:\/\/127\.0\.0\.1:(\d+)/.exec(String(line))![1]);
  const client = await openClient(port);
  expect(client.hello).toMatchObject({ type: 'hello-ok' });
  await client.send('run-1', 'hello');
  expect((await client.result('run-1')).state).toContain('No model is connected');
  gateway.kill('SIGTERM');
  expect(await once(gateway, 'exit')).toEqual([0, null]);
});

test('reports a port that is taken and ends', async () => {
  const other = createServer().listen(0, '127.0.0.1');
  await once(other, 'listening');
  onTestFinished(() => void other.close());
  const gateway = start((other.address() as { port: number }).port);
  const [[line], [code]] = await Promise.all([
    once(gateway.stderr!, 'data'),
    once(gateway, 'exit'),
  ]);
  expect(String(line)).toContain('EADDRINUSE');
  expect(code).toBe(1);
});
