import type { RouterTurn } from '../../bridge/agent';
import { getByokApiKey, getByokConfig } from '../agent/own-key/own-key';
import { getAnthropicBaseUrl } from './environment';

const SMALL_MODEL = 'claude-haiku-4-5-20251001';

export interface HaikuCompletionParams {
  model?: string;
  maxTokens?: number;
  system?: string;
  messages: RouterTurn[];
  /** The conversation's id. */
  conversationId?: string;
  /** Who asks, for the conversation's record. */
  source?: string;
}

/** An address that takes Messages API bodies, and what opens it. */
export interface ModelRoad {
  url: string;
  headers: Record<string, string>;
}

type Report = (
  conversationId: string,
  userMessage: unknown,
  reply: string,
  model: string,
  source: string,
) => Promise<void>;

/** A short title for the conversation that begins with this message. */
export async function titleFor(userMessage: string, backend: () => ModelRoad): Promise<string> {
  const body = {
    model: SMALL_MODEL,
    max_tokens: 30,
    messages: [{ role: 'user', content: titlePrompt(userMessage) }],
  };
  const text = await ask(ownKeyRoad() ?? backend(), body, {
    log: 'summarizeTask',
    refused: 'Summarization failed',
    empty: 'Could not extract summary from response',
  });
  return text
    .trim()
    .replace(/^["']/, '')
    .replace(/["']$/, '')
    .replace(/[.!]+$/, '');
}

/**
 * One answer of the small model. The backend keeps a record of what goes through it; with the
 * user's own key the call goes past it, so the exchange is reported afterwards.
 */
export async function completeText(
  {
    model = SMALL_MODEL,
    maxTokens = 400,
    system,
    messages,
    conversationId,
    source,
  }: HaikuCompletionParams,
  backend: () => ModelRoad,
  report: Report,
): Promise<string> {
  const direct = ownKeyRoad();
  const road = direct ?? backend();
  if (!direct && conversationId) {
    road.headers['x-tindral-session-id'] = conversationId;
    if (source) road.headers['x-tindral-source'] = source;
  }
  const body = { model, max_tokens: maxTokens, ...(system && { system }), messages };
  const reply = await ask(road, body, {
    log: 'haikuComplete',
    refused: 'Haiku call failed',
    empty: 'Could not extract text from Haiku response',
  });
  const question = messages.findLast((turn) => turn.role === 'user')?.content;
  if (direct && conversationId && source && question) {
    report(conversationId, question, reply, model, source).catch(() => {});
  }
  return reply;
}

function ownKeyRoad(): ModelRoad | null {
  const key = getByokConfig().enabled ? getByokApiKey() : undefined;
  if (!key) return null;
  return { url: `${getAnthropicBaseUrl()}/v1/messages`, headers: { 'x-api-key': key } };
}

interface Wording {
  log: string;
  refused: string;
  empty: string;
}

/** Sends a Messages API body and takes the first text of the answer. */
async function ask(road: ModelRoad, body: object, wording: Wording): Promise<string> {
  const response = await fetch(road.url, {
    method: 'POST',
    headers: {
      ...road.headers,
      'Content-Type': 'application/json',
      'anthropic-version': '2023-06-01',
    },
    body: JSON.stringify(body),
  });
  if (!response.ok) {
    const text = await response.text().catch(() => '');
    console.error(`[${wording.log}] API error:`, response.status, text.slice(0, 200));
    throw new Error(`${wording.refused}: ${response.status}`);
  }
  const answer = (await response.json()) as MessagesAnswer & { data?: MessagesAnswer };
  const blocks = answer?.content ?? answer?.data?.content;
  const text = Array.isArray(blocks) && blocks.find((block) => block?.type === 'text')?.text;
  if (!text) {
    const shown = JSON.stringify(answer).slice(0, 300);
    console.error(`[${wording.log}] Unexpected response:`, shown);
    throw new Error(wording.empty);
  }
  return text;
}

interface MessagesAnswer {
  content?: { type?: string; text?: string }[];
}

function titlePrompt(userMessage: string): string {
  return `Write a short, descriptive title (2-6 words, Title Case, no quotes, no trailing punctuation) for the user message below.
Describe the topic or the intent. Never use generic fillers such as "New Chat", "New Conversation" or "Untitled".
For greetings and one-word messages, pick a title that captures the tone or the likely next step: "hi" gives "Casual Greeting", "help" gives "Help Request", "thanks" gives "Thank You Message".
Never refuse, never explain, and never call the request vague or unclear. Output the title only.

User message:
"${userMessage}"`;
}
