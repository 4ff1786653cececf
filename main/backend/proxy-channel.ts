import type { ProxyResult } from '../../bridge/backend';
import { once } from '../../bridge/shared/once';
import { handle } from '../shell/channels';
import { outcomeOf } from '../shell/outcome';
import { getAuthService } from '../sign-in/auth-service';
import { getApiClient } from './api-client';
import { buildSafePath, isRouteAllowed } from './proxy-routes';

export function registerProxyChannel(): void {
  handle('api:proxy', async (method, path, body) => {
    const allowed = isRouteAllowed(method, path);
    if (!allowed) console.warn(`[IPC] api:proxy rejected: ${method} ${path}`);
    const result = await proxyApiRequest(method, path, body);
    if (allowed && getApiClient()) {
      const line = `[api:proxy] ${method} ${buildSafePath(path)}`;
      if (result.success) console.log(line);
      else console.error(line, result.error);
    }
    return result;
  });
}

/** Makes a call for the page, or for whoever keeps to the page's list of routes. */
export async function proxyApiRequest(
  method: string,
  path: string,
  body?: unknown,
): Promise<ProxyResult> {
  if (!isRouteAllowed(method, path)) {
    return { success: false, error: `Route not permitted: ${method} ${path}` };
  }
  const client = getApiClient();
  if (!client) return { success: false, error: 'API client not initialized' };
  const ask = () => outcomeOf(async () => ({ data: await client.request(method, path, body) }));
  if (!/^(POST|DELETE)$/i.test(method) || COUNTS_ANEW.test(path)) return ask();
  // Whoever has left a view and asks again there, or after a reload, means the same thing once.
  const what = JSON.stringify([getAuthService()?.getUserId(), method.toUpperCase(), path, body]);
  return once(what, ask);
}

/**
 * These count anew each time: a "Pause" behind a "Resume", a look for what is new behind a new event.
 * Twice does no harm there.
 */
const COUNTS_ANEW = /\/(pause|resume|activate|status|sync|set-primary(-email)?)(\?|$)/;
