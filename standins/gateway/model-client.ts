import type {
  ContentBlockParam,
  Message,
  MessageParam,
  Tool,
} from '@anthropic-ai/sdk/resources/messages';
import { keyOf, noteUse } from './auth-profiles';
import type { AgentConfig, ModelChoice } from './config';

export interface ModelCall {
  system: string;
  messages: MessageParam[];
  tools: Tool[];
  signal: AbortSignal;
  /** Called with each new piece of text. */
  onText: (piece: string) => void;
}

/** Streams one answer, from the first configured model that gives one. */
export async function callModel(
  stateDir: string,
  config: AgentConfig,
  call: ModelCall,
): Promise<Message> {
  if (config.models.length === 0)
    throw new Error('No model is connected: sign in, or add your own key in Settings.');
  let failure: unknown;
  for (const model of config.models) {
    let begun = false;
    const onText = (piece: string) => {
      begun = true;
      call.onText(piece);
    };
    const apiKey = keyOf(stateDir, model.profile);
    try {
      const message = await stream(model, apiKey, { ...call, onText });
      noteUse(stateDir, model.profile, true);
      return message;
    } catch (error) {
      if (call.signal.aborted) throw error;
      noteUse(stateDir, model.profile, false);
      if (begun || !isWorthAnotherModel(error)) throw error;
      failure = error;
    }
  }
  throw new Error(`All models failed. ${(failure as Error).message}`);
}

async function stream(model: ModelChoice, apiKey: string, call: ModelCall): Promise<Message> {
  // Large, and the gateway is waited for when the application starts.
  const { default: Anthropic } = await import('@anthropic-ai/sdk');
  const client = new Anthropic({
    apiKey,
    authToken: null,
    baseURL: model.baseUrl,
    defaultHeaders: model.headers,
    maxRetries: 1,
  });
  const cached = { cache_control: { type: 'ephemeral' as const, ttl: model.cacheTtl ?? '5m' } };
  const request = client.messages.stream(
    {
      model: model.id,
      max_tokens: model.maxTokens,
      // The date stands apart, so that a new day doesn't undo the cached instructions.
      system: [
        { type: 'text', text: call.system, ...cached },
        { type: 'text', text: `Today is ${new Date().toDateString()}.` },
      ],
      messages: markLast(call.messages, cached),
      tools: call.tools,
    },
    { signal: call.signal },
  );
  request.on('text', call.onText);
  return request.finalMessage();
}

/** Lets the model API cache the conversation up to its newest message. */
function markLast(messages: MessageParam[], mark: object): MessageParam[] {
  const last = messages.at(-1);
  if (!last || typeof last.content === 'string') return messages;
  const content = last.content.map((block, index, all) =>
    index === all.length - 1 ? ({ ...block, ...mark } as ContentBlockParam) : block,
  );
  return [...messages.slice(0, -1), { ...last, content } as MessageParam];
}

function isWorthAnotherModel(error: unknown): boolean {
  const status = statusOf(error);
  return status !== undefined && (status === 404 || status === 429 || status >= 500);
}

/** The HTTP status with which the model API refused. */
export function statusOf(error: unknown): number | undefined {
  const { status } = Object(error) as { status?: unknown };
  return typeof status === 'number' ? status : undefined;
}
