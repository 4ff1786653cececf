import { handle, safeSend } from '../../shell/channels';
import { getGatewayClient } from '../gateway/gateway-client';
import { MANAGED_BROWSER_PORT } from '../gateway/gateway-process';
import { runRegistry } from '../turns/run-registry';
import { AgentBrowser } from './agent-browser';
import { AgentBrowserWindow } from './browser-window';
import { GatewayLog } from './gateway-log';

/** Brings the agent's browser into the user's view, by itself and when asked. */
export function registerBrowserChannels(): void {
  const client = getGatewayClient();
  const window = new AgentBrowserWindow(MANAGED_BROWSER_PORT);
  const browser = new AgentBrowser({ window, registry: runRegistry, send: safeSend });
  browser.listenTo(client);
  const log = new GatewayLog({
    onToolStart: (...call) => client.noteToolStart(...call),
    onBrowserClosed: () => browser.forgetRuns(),
  });
  log.start();
  handle('browser:show', () => browser.show());
}
