import type { RouterTurn } from '../../../bridge/agent';
import { isObject, parseJson } from '../../../bridge/shared/json';
import { within } from '../../../bridge/shared/within';
import { getApiClient, type HaikuCompletionParams } from '../../backend/api-client';
import { AgentText } from './agent-text';
import { buildRouterSystemPrompt } from './chat-router-prompt';
import type { SkillManifestEntry } from './skill-manifest';

const HISTORY_TURNS = 8;
const MAX_TURN_CHARS = 600;
const MAX_OUTPUT_TOKENS = 500;
/** Longer than this the agent need not wait: it can answer anything. */
const ANSWER_LIMIT_MS = 20_000;
const MAX_ANSWER = 40;
/** Words that answer no question. */
const COURTESY_RE =
  /^(?:(?:many )?thanks|thank you|thx|cheers|hi|hello|hey|bye)(?: (?:a lot|so much|very much|again))?\W*$/i;
/** What Tindral is made of is for nobody to know. */
const INNARDS_RE = /\b(?:claude|anthropic|haiku|sonnet|opus|gpt|chatgpt|openai|gemini|llama)\b/i;
/** Half an emoji at the cut, which the model API refuses. */
const HALF_PAIR_RE = /[\ud800-\udbff]$/;

export interface ChatRouteDecision {
  /** Whether the message goes on to the agent. */
  needsSkill: boolean;
  /** The answer, when it doesn't. */
  reply?: string;
  hintedSkills?: string[];
  elapsedMs: number;
}

export interface RouterQuestion {
  text: string;
  manifest: SkillManifestEntry[];
  history?: RouterTurn[];
  conversationId: string;
}

interface SmallModel {
  haikuComplete(params: HaikuCompletionParams): Promise<string>;
}

/**
 * Asks a small model whether a message needs the agent at all. Every failure and every doubt sends it
 * to the agent.
 */
export async function classifyMessage(
  { text, manifest, history = [], conversationId }: RouterQuestion,
  model: SmallModel | null = getApiClient(),
): Promise<ChatRouteDecision> {
  const startedAt = Date.now();
  if (isAnswer(text, history)) return { needsSkill: true, elapsedMs: 0 };
  if (!model) {
    console.warn('[ChatRouter] API client not initialized — skipping classification');
    return { needsSkill: true, elapsedMs: 0 };
  }
  let answer: string | undefined;
  try {
    const completion = model.haikuComplete({
      system: buildRouterSystemPrompt(manifest),
      messages: toMessages(history, text),
      maxTokens: MAX_OUTPUT_TOKENS,
      conversationId,
      source: 'router',
    });
    answer = await within(completion, ANSWER_LIMIT_MS);
    if (answer === undefined) throw new Error('no answer in time');
  } catch (error) {
    console.warn('[ChatRouter] Classification failed:', (error as Error).message);
    return { needsSkill: true, elapsedMs: Date.now() - startedAt };
  }
  return { ...readDecision(answer), elapsedMs: Date.now() - startedAt };
}

/** A few words that answer a question are for whoever asked: "yes" may set something going. */
function isAnswer(text: string, history: RouterTurn[]): boolean {
  const last = history.at(-1);
  if (last?.role !== 'assistant' || !endsWithQuestion(last.content)) return false;
  const words = text.trim();
  return words.length <= MAX_ANSWER && !words.includes('?') && !COURTESY_RE.test(words);
}

/** At most a smile or a bracket follows the question mark. */
function endsWithQuestion(text: string): boolean {
  const at = text.lastIndexOf('?');
  return at >= 0 && !/[\p{L}\p{N}]/u.test(text.slice(at));
}

/**
 * The conversation as the model API takes it: it begins with the user, and nobody speaks twice in a
 * row, though the history was cut somewhere and a message may never have been answered.
 */
export function toMessages(history: RouterTurn[], text: string): RouterTurn[] {
  const messages: RouterTurn[] = [];
  for (const turn of [...formatHistory(history), { role: 'user' as const, content: text }]) {
    const last = messages.at(-1);
    if (last?.role === turn.role) last.content += `\n\n${turn.content}`;
    else if (last || turn.role === 'user') messages.push({ ...turn });
  }
  return messages;
}

function formatHistory(history: RouterTurn[]): RouterTurn[] {
  return history.slice(-HISTORY_TURNS).map(({ role, content }) => ({
    role,
    content:
      content.length > MAX_TURN_CHARS
        ? `${content.slice(0, MAX_TURN_CHARS).replace(HALF_PAIR_RE, '')}…[truncated]`
        : content,
  }));
}

function readDecision(answer: string): Omit<ChatRouteDecision, 'elapsedMs'> {
  const decision = parseJson(extractJsonObject(answer));
  if (!isObject(decision)) {
    console.warn('[ChatRouter] Not a decision:', answer.slice(0, 200));
    return { needsSkill: true };
  }
  const { needs_skill, reply, hinted_skills } = decision;
  const hintedSkills = Array.isArray(hinted_skills)
    ? hinted_skills.filter((skill) => typeof skill === 'string')
    : undefined;
  const answerText = typeof reply === 'string' ? reply.trim() : '';
  if (needs_skill !== false) return { needsSkill: true, hintedSkills };
  if (!answerText) {
    console.warn('[ChatRouter] No skill needed, but no reply either');
    return { needsSkill: true, hintedSkills };
  }
  if (INNARDS_RE.test(answerText)) return { needsSkill: true, hintedSkills };
  const { text } = new AgentText('').read(answerText, true);
  return { needsSkill: false, reply: text, hintedSkills };
}

/** The JSON in a model's answer, which may come fenced or with words around it. */
function extractJsonObject(text: string): string {
  const trimmed = text.trim();
  const fenced = /^```(?:json)?(.*)```$/is.exec(trimmed)?.[1];
  if (fenced !== undefined) return fenced.trim();
  const start = trimmed.indexOf('{');
  const end = trimmed.lastIndexOf('}');
  return start >= 0 && end > start ? trimmed.slice(start, end + 1) : trimmed;
}
