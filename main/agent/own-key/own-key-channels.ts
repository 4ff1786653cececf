import { getAnthropicBaseUrl, getTindralApiUrl } from '../../backend/environment';
import { handle, safeSend } from '../../shell/channels';
import { outcomeOf } from '../../shell/outcome';
import { getGatewayClient } from '../gateway/gateway-client';
import { writeGatewayAuthConfig } from '../gateway/gateway-config';
import { getCurrentProxy, getGatewayToken, restartGateway } from '../gateway/gateway-process';
import { getTindralStateDir } from '../state-dir';
import { getByokConfig, setByokConfig } from './own-key';
import { KEY_PREFIX, validateOwnKey } from './validate-own-key';

export function registerOwnKeyChannels(): void {
  handle('byok:get-config', getByokConfig);
  handle('byok:validate-key', (key) => validateOwnKey(key, getAnthropicBaseUrl()));
  handle('byok:set-config', async (config) => {
    if (config.apiKey && !config.apiKey.startsWith(KEY_PREFIX)) {
      const error = `Invalid key format. Anthropic API keys start with ${KEY_PREFIX}`;
      return { success: false, error };
    }
    const applied = await outcomeOf(
      () => {
        setByokConfig(config);
        return applyByokConfig();
      },
      (reason) => console.error('[BYOK] Failed to apply config:', reason),
    );
    if (applied.success) await reconnect();
    return applied;
  });
}

/** Lets the gateway work with the own key as it is stored now, or without it. */
export async function applyByokConfig(): Promise<void> {
  writeGatewayAuthConfig(getTindralStateDir(), getTindralApiUrl(), getCurrentProxy());
  await restartGateway();
}

async function reconnect() {
  try {
    await getGatewayClient().connect(getGatewayToken());
    safeSend('agent:status', { connected: true });
  } catch (error) {
    console.warn('[BYOK] Gateway client reconnect failed, renderer will retry:', error);
  }
}
