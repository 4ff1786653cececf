import { once } from 'node:events';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { expect, onTestFinished, test, vi } from 'vitest';
import { WebSocketServer } from 'ws';
import { AgentBrowserWindow } from './browser-window';

/** A browser as far as its DevTools go. */
async function startBrowser() {
  const commands: [string, unknown][] = [];
  const server = createServer((request, response) => {
    const { port } = server.address() as AddressInfo;
    const answers: Record<string, unknown> = {
      '/json/version': { webSocketDebuggerUrl: `ws://127.0.0.1:${port}` },
      '/json/list': [
        { id: 'u', type: 'browser_ui' },
        { id: 'p', type: 'page' },
      ],
    };
    response.end(JSON.stringify(answers[request.url ?? '']));
  });
  new WebSocketServer({ server }).on('connection', (socket) => {
    socket.on('message', (data) => {
      const { id, method, params } = JSON.parse(String(data));
      commands.push([method, params.bounds ?? params]);
      socket.send(JSON.stringify({ id, result: { windowId: 7 } }));
    });
  });
  await once(server.listen(0, '127.0.0.1'), 'listening');
  onTestFinished(() => {
    server.closeAllConnections();
    server.close();
  });
  return { port: (server.address() as AddressInfo).port, commands };
}

test('the window is brought back, into its place and, on macOS, its application to the front', async () => {
  const { port, commands } = await startBrowser();
  const run = vi.fn(async (program: string) => (program === 'lsof' ? '42\n43\n' : ''));
  const window = new AgentBrowserWindow(port, run, 'darwin');
  expect(await window.show({ x: 0, y: 25, width: 840, height: 875 })).toBe(true);
  expect(commands).toEqual([
    ['Browser.getWindowForTarget', { targetId: 'p' }],
    ['Browser.setWindowBounds', { windowState: 'normal' }],
    ['Browser.setWindowBounds', { left: 0, top: 25, width: 840, height: 875 }],
    ['Target.activateTarget', { targetId: 'p' }],
  ]);
  expect(run.mock.lastCall).toEqual(['osascript', ['-e', expect.stringContaining('id is 42 ')]]);
});

test('where no browser runs, none is shown', async () => {
  expect(await new AgentBrowserWindow(1).show(undefined)).toBe(false);
});
