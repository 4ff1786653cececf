import type {
  ContentBlock,
  ContentBlockParam,
  MessageParam,
  ToolResultBlockParam,
  ToolUseBlock,
} from '@anthropic-ai/sdk/resources/messages';
import { messageOf } from '../../bridge/shared/message-of';
import type { Browser } from './browser';
import type { AgentConfig } from './config';
import { BROKEN_OFF, type History } from './history';
import { callModel, statusOf } from './model-client';
import { listSkills, type Skill } from './skills';
import { systemPrompt } from './system-prompt';
import { prepareToolCall, tools } from './tools';
import type { Outcome } from './tools/tool';

/** What someone asked, and where. */
export interface Turn {
  runId: string;
  sessionKey: string;
  text: string;
  images: { mimeType: string; content: string }[];
  /** As it stood when the message came in: it names the conversation to the backend. */
  config: AgentConfig;
  /** How much of what was said before goes to the model; all that it can take unless told otherwise. */
  exchanges?: number;
}

interface TurnContext {
  stateDir: string;
  history: History;
  browser: Browser;
  signal: AbortSignal;
  /** Tells those who watch, in the words of the protocol. */
  emit: (stream: 'assistant' | 'tool', data: Record<string, unknown>) => void;
  log: (line: string) => void;
}

const MAX_STEPS = 50;
/** Each event carries the whole text so far, so more of them would only cost time. */
const TEXT_INTERVAL_MS = 30;

/** Answers one message: asks the model and runs the tools it wants until it is done. */
export async function runTurn(turn: Turn, context: TurnContext): Promise<string> {
  const { history, signal } = context;
  const { config, sessionKey } = turn;
  const skills = listSkills(config);
  const system = systemPrompt(config.workspace, skills, turn.text);
  history.append(sessionKey, usersWords(turn));
  const messages = history.load(sessionKey, turn.exchanges);
  const answered: string[] = [];

  for (let step = 0; step < MAX_STEPS; step++) {
    const text = new GrowingText((whole) => context.emit('assistant', { text: whole }));
    const call = { system, messages, tools, signal, onText: (piece: string) => text.add(piece) };
    const reply = await callModel(context.stateDir, config, call).catch((error) => {
      text.close();
      // A picture that the model can't read would be refused again with every later message.
      if (step === 0 && turn.images.length > 0 && isRefusal(error))
        history.replaceLast(sessionKey, usersWords({ ...turn, images: [] }));
      if (text.whole.trim()) {
        const content = `${text.whole}\n\n${BROKEN_OFF}`;
        history.append(sessionKey, { role: 'assistant', content });
      }
      throw error;
    });
    text.flush();
    answered.push(text.whole);
    // A call that was cut off at the length limit lacks some of its arguments.
    const wantsTools = reply.stop_reason === 'tool_use';
    const content = reply.content.flatMap((block) => asParam(block, wantsTools));
    if (!wantsTools) {
      // A message without content would be refused, and what has no answer counts as broken off.
      const isDone = reply.stop_reason !== 'max_tokens';
      if (content.length === 0)
        content.push({ type: 'text', text: isDone ? '(nothing to add)' : BROKEN_OFF });
      history.append(sessionKey, { role: 'assistant', content });
      return answered.join('\n\n').trim();
    }
    const calls = reply.content.filter((block) => block.type === 'tool_use');
    const asked: MessageParam = { role: 'assistant', content };
    // First, so that what may have been done is known even if the gateway ends meanwhile.
    history.append(sessionKey, asked);
    const results = await runTools(calls, skills, turn, context);
    const answer: MessageParam = { role: 'user', content: results };
    history.append(sessionKey, answer);
    signal.throwIfAborted();
    messages.push(asked, answer);
  }
  throw new Error(`The agent stopped after ${MAX_STEPS} steps without an answer.`);
}

function usersWords({ text, images }: Turn): MessageParam {
  const pictures = images.map(({ mimeType, content }) => ({
    type: 'image' as const,
    source: { type: 'base64' as const, media_type: mimeType as 'image/png', data: content },
  }));
  const words = text.trim() ? text : pictures.length === 0 && '(empty message)';
  return {
    role: 'user',
    content: [...pictures, ...(words ? [{ type: 'text' as const, text: words }] : [])],
  };
}

function isRefusal(error: unknown): boolean {
  return statusOf(error) === 400;
}

function asParam(block: ContentBlock, withCalls: boolean): ContentBlockParam[] {
  if (block.type === 'text') return block.text.trim() ? [{ type: 'text', text: block.text }] : [];
  if (block.type !== 'tool_use' || !withCalls) return [];
  return [{ type: 'tool_use', id: block.id, name: block.name, input: block.input }];
}

async function runTools(
  calls: ToolUseBlock[],
  skills: Skill[],
  turn: Turn,
  { stateDir, browser, emit, log, signal }: TurnContext,
): Promise<ToolResultBlockParam[]> {
  const results: ToolResultBlockParam[] = [];
  for (const { id, name, input } of calls) {
    const result = { type: 'tool_result' as const, tool_use_id: id };
    let shown = { name, args: input as object };
    const note = (phase: 'start' | 'end', tool: string) =>
      log(`embedded run tool ${phase}: runId=${turn.runId} tool=${tool} toolCallId=${id}`);
    try {
      const { sessionKey, config } = turn;
      const context = { stateDir, sessionKey, skills, env: config.env, browser };
      const call = prepareToolCall(name, input, context);
      shown = { name: call.name, args: call.args };
      emit('tool', { ...shown, phase: 'start' });
      note('start', call.name);
      const outcome = await call.run(signal);
      emit('tool', { ...shown, result: outcome.shown, phase: 'result' });
      results.push({ ...result, content: contentOf(outcome) });
    } catch (error) {
      const why = signal.aborted ? 'This was stopped before it had finished.' : messageOf(error);
      emit('tool', { ...shown, result: { error: why }, phase: 'result' });
      results.push({ ...result, content: why, is_error: true });
    }
    note('end', shown.name);
  }
  return results;
}

function contentOf({ text, picture }: Outcome): ToolResultBlockParam['content'] {
  if (!picture) return text || '(no output)';
  const source = { type: 'base64', media_type: 'image/jpeg', data: picture } as const;
  return [
    { type: 'text', text },
    { type: 'image', source },
  ];
}

/** One model answer as it grows, told at most every 30 ms. */
class GrowingText {
  whole = '';
  private told = 0;
  private timer: NodeJS.Timeout | undefined;
  private lastTold = 0;

  constructor(private readonly tell: (whole: string) => void) {}

  add(piece: string): void {
    this.whole += piece;
    const wait = this.lastTold + TEXT_INTERVAL_MS - Date.now();
    if (wait <= 0) this.flush();
    else this.timer ??= setTimeout(() => this.flush(), wait);
  }

  flush(): void {
    this.close();
    if (this.whole.length === this.told) return;
    this.told = this.whole.length;
    this.lastTold = Date.now();
    this.tell(this.whole);
  }

  close(): void {
    clearTimeout(this.timer);
    this.timer = undefined;
  }
}
