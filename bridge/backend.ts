import { request, sig } from './define';
import type { Outcome } from './results';

/** What a call through the backend proxy answers. */
export interface ProxyResult {
  success: boolean;
  data?: unknown;
  error?: string;
  /** The backend's, when it has refused the call. */
  status?: number;
}

export const tindral = {
  requestFeatureAccess: request(
    'api:request-feature-access',
    sig<(feature: string) => Outcome<{ data: unknown }>>(),
  ),
  apiProxy: request(
    'api:proxy',
    sig<(method: string, path: string, body?: unknown) => ProxyResult>(),
  ),
};

export const voice = {
  transcribe: request(
    'voice:transcribe',
    sig<(audio: string, mimeType: string) => Outcome<{ text: string }>>(),
  ),
};
