import { FAILURES } from '../../bridge/shared/failures';
import { messageOf } from '../../bridge/shared/message-of';
import { handle } from '../shell/channels';
import { outcomeOf } from '../shell/outcome';
import { checkBackendHealth, getApiClient } from './api-client';
import { getTindralApiUrl } from './environment';
import { registerProxyChannel } from './proxy-channel';

const NO_CLIENT = { success: false, error: 'API client not available' } as const;

export function registerBackendChannels(): void {
  registerProxyChannel();

  handle('backend:check-health', () => checkBackendHealth(getTindralApiUrl()));

  handle('llm:summarize-task', async (message) => {
    const client = getApiClient();
    if (!client) return NO_CLIENT;
    return outcomeOf(
      async () => ({ title: await client.summarizeTask(message) }),
      (reason) => console.error('[IPC] Task summarization error:', reason),
    );
  });

  handle('api:request-feature-access', async (feature) => {
    const client = getApiClient();
    if (!client) return NO_CLIENT;
    return outcomeOf(
      async () => ({ data: await client.post('/feature-access/request', { feature }) }),
      (reason) => console.error('[IPC] Feature access request error:', reason),
    );
  });

  handle('voice:transcribe', async (audio, mimeType) => {
    const client = getApiClient();
    if (!client) return NO_CLIENT;
    try {
      const bytes = Buffer.from(audio, 'base64');
      const heard = await client.postMultipart<{ text?: string } | null>(
        '/voice/transcribe',
        bytes,
        mimeType,
      );
      return { success: true, text: heard?.text || '' };
    } catch (error) {
      const message = messageOf(error);
      console.error('[IPC] Voice transcription error:', message);
      return {
        success: false,
        error:
          message === FAILURES.signInLapsed
            ? 'Session expired. Please log in again.'
            : 'Transcription failed. Please try again or type your message.',
      };
    }
  });
}
