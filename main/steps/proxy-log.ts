import { sanitizeErrorMessage } from '../../bridge/error-text';
import { createConsoleLogger } from '../agent/model-proxy/local-proxy';
import type { ProxyLogger } from '../agent/model-proxy/proxy-forward';
import { getAnalyticsLogger, runUnheard } from '../analytics';

/** The local proxy's log on the console; its warnings and errors are reported as well. */
export function reportedProxyLog(): ProxyLogger {
  const written = createConsoleLogger();
  return {
    info: written.info,
    warn: (event, fields) => {
      written.warn(event, fields);
      getAnalyticsLogger()?.lifecycle(`auth_proxy.${event}`, scrub(fields));
    },
    error: (event, fields) => {
      runUnheard(() => written.error(event, fields));
      getAnalyticsLogger()?.error('auth_proxy', event, scrub(fields));
    },
  };
}

/** A request's path may end in what somebody searched for. */
function scrub(fields: Record<string, unknown> = {}): Record<string, unknown> {
  const entries = Object.entries(fields).map(([name, value]) => [
    name,
    typeof value === 'string' ? sanitizeErrorMessage(value) : value,
  ]);
  return Object.fromEntries(entries);
}
