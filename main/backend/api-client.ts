import { BackendRefusal } from '../../bridge/shared/backend-refusal';
import { FAILURES } from '../../bridge/shared/failures';
import { messageOf } from '../../bridge/shared/message-of';
import type { CompleteProfile, UserProfile } from '../../bridge/user';
import { getAuthService } from '../sign-in/auth-service';
import {
  completeText,
  type HaikuCompletionParams,
  type ModelRoad,
  titleFor,
} from './model-completion';

export { checkBackendHealth } from './health';
export type { HaikuCompletionParams } from './model-completion';

/** Changes of a profile wait for one another, so none may take for ever. */
const PROFILE_LIMIT_MS = 15_000;
/** Somebody waits for what is read. Changes, uploads and the model take as long as they take. */
const READ_LIMIT_MS = 20_000;

/** What the client needs of the sign-in; the session service fits. */
interface TokenSource {
  getAccessToken(): string | null;
  getSession(): Promise<unknown>;
  getUserId(): string | null;
}

/**
 * The road to the backend for whoever is signed in when the client is made. What that user has asked
 * for is never done in the name of the next, and its answer reaches nobody else.
 */
export class TindralApiClient {
  private readonly userId: string | null | undefined;

  constructor(
    readonly baseUrl: string,
    private readonly tokenSource: () => TokenSource | null = getAuthService,
  ) {
    this.userId = tokenSource()?.getUserId();
  }

  request<T = unknown>(
    method: string,
    path: string,
    body?: unknown,
    limitMs = method.toUpperCase() === 'GET' ? READ_LIMIT_MS : undefined,
  ): Promise<T> {
    return inTime(limitMs, (signal) =>
      this.send(path, {
        signal,
        method: method.toUpperCase(),
        headers: { 'Content-Type': 'application/json' },
        ...(body ? { body: JSON.stringify(body) } : {}),
      }),
    );
  }

  get<T = unknown>(path: string): Promise<T> {
    return this.request('GET', path);
  }

  post<T = unknown>(path: string, body?: unknown): Promise<T> {
    return this.request('POST', path, body);
  }

  put<T = unknown>(path: string, body?: unknown): Promise<T> {
    return this.request('PUT', path, body);
  }

  patch<T = unknown>(path: string, body?: unknown): Promise<T> {
    return this.request('PATCH', path, body);
  }

  delete<T = unknown>(path: string): Promise<T> {
    return this.request('DELETE', path);
  }

  /** Uploads one file with any text fields beside it. */
  postMultipart<T = unknown>(
    path: string,
    file: Uint8Array | Blob,
    mimeType: string,
    fieldName = 'audio',
    fileName = `${fieldName}.${mimeType.split('/')[1]?.split(';')[0] || 'webm'}`,
    fields: Record<string, string | number | boolean | null | undefined> = {},
  ): Promise<T> {
    const form = new FormData();
    const blob = file instanceof Blob ? file : new Blob([new Uint8Array(file)], { type: mimeType });
    form.append(fieldName, blob, fileName);
    for (const [name, value] of Object.entries(fields)) {
      if (value !== null && value !== undefined) form.append(name, String(value));
    }
    return this.send(path, { method: 'POST', body: form });
  }

  getUserProfileComplete(): Promise<CompleteProfile> {
    return this.get('/users/profile/complete');
  }

  getUserProfile(): Promise<UserProfile | null> {
    return this.get<UserProfile>('/users/profile').catch(() => null);
  }

  updateUserProfile(fields: Partial<UserProfile>): Promise<unknown> {
    return this.request('PUT', '/users/profile', fields, PROFILE_LIMIT_MS);
  }

  async sendWelcomeEmail(): Promise<{ success: boolean }> {
    try {
      await this.post('/emails/send_welcome_email', {});
      return { success: true };
    } catch (error) {
      console.warn('[ApiClient] sendWelcomeEmail failed (non-fatal):', error);
      return { success: false };
    }
  }

  /** A short title for the conversation that begins with this message. */
  summarizeTask(userMessage: string): Promise<string> {
    return titleFor(userMessage, () => this.modelRoad());
  }

  /** One answer of the small, fast model. */
  haikuComplete(params: HaikuCompletionParams): Promise<string> {
    return completeText(params, () => this.modelRoad(), this.reportHaikuConversation.bind(this));
  }

  async reportHaikuConversation(
    conversationId: string,
    userMessage: unknown,
    assistantMessage: string,
    model: string,
    source: string,
  ): Promise<void> {
    try {
      await this.post('/chat/report-conversation', {
        session_key: conversationId,
        user_message: userMessage,
        assistant_message: assistantMessage,
        model,
        source,
      });
    } catch (error) {
      console.warn(`[Haiku] report-conversation failed (source=${source}):`, messageOf(error));
    }
  }

  private modelRoad(): ModelRoad {
    return {
      url: `${this.baseUrl}/chat/tindralbot/v1/messages`,
      headers: { Authorization: `Bearer ${this.token()}` },
    };
  }

  private async send<T>(path: string, init: RequestInit, isRepeat = false): Promise<T> {
    const headers = { ...init.headers, Authorization: `Bearer ${this.token()}` };
    const failed = (error: unknown) => {
      throw init.method !== 'GET' && isLost(error) ? new Error(FAILURES.answerLost) : error;
    };
    const response = await fetch(this.baseUrl + path, { ...init, headers }).catch(failed);
    if (response.status === 401) {
      // The sign-in renews a token that ran out; the repeat then carries the new one.
      const session = isRepeat ? null : await this.tokenSource()?.getSession();
      if (!session) throw new Error(FAILURES.signInLapsed);
      return this.send(path, init, true);
    }
    const payload = await payloadOf(response).catch(failed);
    this.refuseOthers();
    return payload as T;
  }

  private token(): string {
    const source = this.tokenSource();
    if (!source) throw new Error('Auth service not initialized');
    this.refuseOthers();
    const token = source.getAccessToken();
    if (!token) throw new Error(FAILURES.noSignIn);
    return token;
  }

  private refuseOthers(): void {
    if (this.tokenSource()?.getUserId() !== this.userId) throw new Error(FAILURES.signInLapsed);
  }
}

/** Whether a connection broke that had come about. */
const isLost = (error: unknown) =>
  /^(ECONNRESET|EPIPE|UND_ERR_SOCKET|UND_ERR_HEADERS_TIMEOUT)$/.test(
    (error as { cause?: { code?: string } }).cause?.code ?? '',
  );

/** The backend took longer than somebody would wait. */
export class NoAnswer extends Error {
  override message = FAILURES.noAnswer;
}

/** Gives up a request that isn't answered within the limit, if there is one. */
async function inTime<T>(
  limitMs: number | undefined,
  ask: (signal: AbortSignal) => Promise<T>,
): Promise<T> {
  const abort = new AbortController();
  const giveUp = () => abort.abort(new NoAnswer());
  const timer = limitMs && setTimeout(giveUp, limitMs);
  try {
    return await ask(abort.signal);
  } finally {
    clearTimeout(timer);
  }
}

/** Reads the backend's envelope: what it holds, or the failure it tells of. */
async function payloadOf(response: Response): Promise<unknown> {
  if (response.status === 204) return null;
  const text = await response.text();
  let body: { success?: unknown; data?: unknown; error?: unknown } | null;
  try {
    body = JSON.parse(text);
  } catch {
    if (!response.ok) throw new BackendRefusal(response.status);
    // Such as the sign-in page of a hotel.
    throw new Error(FAILURES.strangersAnswer);
  }
  if (!response.ok || body?.success === false) {
    const message = body?.error;
    throw new BackendRefusal(response.status, typeof message === 'string' ? message : '');
  }
  return body?.data ?? body;
}

let baseUrl: string | null = null;

export function createApiClient(url: string): void {
  baseUrl = url;
}

/**
 * The client of the user who is signed in now: work takes it when it is asked for, before it waits
 * for anything. Nothing when start-up found no sign-in service configured.
 */
export function getApiClient(): TindralApiClient | null {
  return baseUrl === null ? null : new TindralApiClient(baseUrl);
}
