import { request, sig } from './define';
import type { Done } from './results';

/** The state of the user's own model key; never the key itself. */
export interface ByokConfig {
  enabled: boolean;
  hasKey: boolean;
  usingSafeStorage: boolean;
}

export const byok = {
  getConfig: request('byok:get-config', sig<() => ByokConfig>()),
  setConfig: request(
    'byok:set-config',
    sig<(config: { enabled: boolean; apiKey?: string }) => Done>(),
  ),
  validateKey: request(
    'byok:validate-key',
    sig<(apiKey: string) => { valid: true } | { valid: false; error: string }>(),
  ),
};
