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
      getAnalyticsLogger()?.lifecycle(`auth_proxy.${event}`, fields);
    },
    error: (event, fields) => {
      runUnheard(() => written.error(event, fields));
      getAnalyticsLogger()?.error('auth_proxy', event, fields);
    },
  };
}
