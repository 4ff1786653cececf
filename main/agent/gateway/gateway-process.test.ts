import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { connect, createServer } from 'node:net';
import { expect, test } from 'vitest';
import { killProcessOnPort } from './free-port';
import { gatewayEnvironment } from './gateway-launcher';
import { qrCodeOutput } from './gateway-output';

test('the gateway gets the proxy secret, and not the key to the application’s store', () => {
  const own = { PATH: '/bin', TINDRAL_ENCRYPTION_KEY: 'opens the store' };
  const proxy = { urls: { backend: 'http://127.0.0.1:1/api/v1' }, secret: 'proxy:s' };
  expect(gatewayEnvironment(own, '/state', proxy)).toEqual({
    PATH: '/bin',
    MOLTBOT_STATE_DIR: '/state',
    TINDRAL_BACKEND_URL: 'http://127.0.0.1:1/api/v1',
    TINDRAL_PROXY_SECRET: 'proxy:s',
  });
});

test('the user sees pairing codes, under our own name, and no other output', () => {
  expect(qrCodeOutput('Scan with Moltbot (claude)\n█▀▀█')).toBe(
    'Scan with Tindral (Tindral)\n█▀▀█',
  );
  expect(qrCodeOutput('moltbot listening')).toBeUndefined();
});

test('freeing a port ends who listens there, not who talks to it', async () => {
  const listener = spawn(process.execPath, [
    '-e',
    'const s = require("net").createServer().listen(0, "127.0.0.1", () => console.log(s.address().port))',
  ]);
  const [line] = await once(listener.stdout, 'data');
  const port = Number(line);
  const client = connect(port, '127.0.0.1').on('error', () => {});
  await once(client, 'connect');

  killProcessOnPort(port);
  const [, signal] = await once(listener, 'exit');
  expect(signal).toBe('SIGKILL');

  const ours = createServer().listen(0, '127.0.0.1');
  await once(ours, 'listening');
  killProcessOnPort((ours.address() as { port: number }).port);
  expect(ours.listening).toBe(true);
  ours.close();
  client.destroy();
});
