import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { get } from 'node:http';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { newFolder } from '../../bridge/shared/folder-fixture';
import { type LocalServer, startLocalServer } from './renderer-server';

let page: string;
let portFile: string;
let server: LocalServer;

beforeAll(async () => {
  const root = newFolder('page');
  page = join(root, 'renderer');
  mkdirSync(join(page, 'assets'), { recursive: true });
  mkdirSync(join(root, 'renderer-private'));
  writeFileSync(join(page, 'index.html'), 'the page');
  writeFileSync(join(page, 'assets', 'app.js'), 'script');
  writeFileSync(join(page, 'LOGO.PNG'), 'image');
  writeFileSync(join(root, 'renderer-private', 'key.txt'), 'secret');
  portFile = join(root, 'port');
  server = await startLocalServer(page, portFile);
});
afterAll(() => server.close());

test.each([
  ['/', 200, 'text/html', 'the page'],
  ['/index.html?mode=permissions', 200, 'text/html', 'the page'],
  ['/assets/app.js?v=1', 200, 'application/javascript', 'script'],
  ['/assets/gone.js', 200, 'text/html', 'the page'],
  ['/LOGO.PNG', 200, 'image/png', 'image'],
  ['/assets', 500, undefined, ''],
  ['/../renderer-private/key.txt', 403, undefined, ''],
  ['/%2e%2e/renderer-private/key.txt', 403, undefined, ''],
  ['/%', 400, undefined, ''],
])('%s is answered with %i %s', async (path, status, type, body) => {
  expect(await request(path)).toEqual({ status, type, body });
});

test('the page keeps its address from one start to the next, also while that is taken', async () => {
  const address = server.pagePort;
  expect(server.port).toBe(address);
  const meanwhile = await startLocalServer(page, portFile);
  expect(meanwhile.port).not.toBe(address);
  expect(meanwhile.pagePort).toBe(address);
  meanwhile.close();

  server.close();
  server = await startLocalServer(page, portFile);
  expect(server.port).toBe(address);
});

test.each([
  ['', 'page-port'],
  ['217', 'page-port'],
  ['\0\0\0\0\0', 'page-port.copy'],
])('%j in %s does not change the address', async (damaged, name) => {
  const folder = newFolder('port');
  const file = join(folder, 'page-port');
  const first = await startLocalServer(page, file);
  first.close();
  writeFileSync(join(folder, name), damaged);
  const second = await startLocalServer(page, file);
  second.close();
  expect(second.pagePort).toBe(first.pagePort);
  expect(readFileSync(join(folder, name), 'utf8')).toBe(String(first.pagePort));
});

test('other machines do not reach it', async () => {
  // Another address of this machine's stands for them.
  const signal = AbortSignal.timeout(2_000);
  await expect(fetch(`http://127.0.0.2:${server.port}/`, { signal })).rejects.toThrow();
});

/** Unlike `fetch`, sends the path as it is written. */
function request(path: string) {
  return new Promise((resolve, reject) => {
    get({ host: '127.0.0.1', port: server.port, path }, (response) => {
      let body = '';
      response.on('data', (chunk) => {
        body += chunk;
      });
      response.on('end', () =>
        resolve({ status: response.statusCode, type: response.headers['content-type'], body }),
      );
    }).on('error', reject);
  });
}
