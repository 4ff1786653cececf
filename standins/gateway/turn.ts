import type {
  ContentBlock,
  ContentBlockParam,
  ToolResultBlockParam,
  ToolUseBlock,
} from '@anthropic-ai/sdk/resources/messages';
import type { AgentConfig } from './config';
import type { History } from './history';
import { callModel } from './model-client';
import { listSkills, type Skill } from './skills';
import { systemPrompt } from './system-prompt';
import { prepareToolCall, tools } from './tools';

/** What someone asked, and where. */
export interface Turn {
  runId: string;
  sessionKey: string;
  text: string;
  images: { mimeType: string; content: string }[];
  /** As it stood when the message came in: it names the conversation to the backend. */
  config: AgentConfig;
}

export interface TurnContext {
  stateDir: string;
  history: History;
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
  history.append(sessionKey, { role: 'user', content: usersWords(turn) });
  const messages = history.load(sessionKey);
  const answered: string[] = [];

  for (let step = 0; step < MAX_STEPS; step++) {
    const text = new GrowingText((whole) => context.emit('assistant', { text: whole }));
    try {
      const reply = await callModel(context.stateDir, config, {
        system,
        messages,
        tools,
        signal,
        onText: (piece) => text.add(piece),
      });
      text.flush();
      const content = reply.content.flatMap(asParam);
      const calls = reply.content.filter((block) => block.type === 'tool_use');
      if (calls.length === 0) {
        if (content.length > 0) history.append(sessionKey, { role: 'assistant', content });
        return [...answered, text.whole].join('\n\n').trim();
      }
      const results = await runTools(calls, skills, turn, context);
      // A call and its result are kept together or not at all: the model refuses one without the other.
      const exchange = [
        { role: 'assistant' as const, content },
        { role: 'user' as const, content: results },
      ];
      history.append(sessionKey, ...exchange);
      messages.push(...exchange);
      answered.push(text.whole);
    } catch (error) {
      text.close();
      if (text.whole.trim())
        history.append(sessionKey, {
          role: 'assistant',
          content: [{ type: 'text', text: text.whole }],
        });
      throw error;
    }
  }
  throw new Error(`The agent stopped after ${MAX_STEPS} steps without an answer.`);
}

function usersWords({ text, images }: Turn): ContentBlockParam[] {
  const pictures = images.map(({ mimeType, content }) => ({
    type: 'image' as const,
    source: { type: 'base64' as const, media_type: mimeType as 'image/png', data: content },
  }));
  return text.trim() || pictures.length === 0
    ? [...pictures, { type: 'text', text: text.trim() ? text : '(empty message)' }]
    : pictures;
}

function asParam(block: ContentBlock): ContentBlockParam[] {
  if (block.type === 'text') return block.text ? [{ type: 'text', text: block.text }] : [];
  if (block.type !== 'tool_use') return [];
  return [{ type: 'tool_use', id: block.id, name: block.name, input: block.input }];
}

async function runTools(
  calls: ToolUseBlock[],
  skills: Skill[],
  turn: Turn,
  { emit, log, signal }: TurnContext,
): Promise<ToolResultBlockParam[]> {
  const results: ToolResultBlockParam[] = [];
  for (const { id, name, input } of calls) {
    const result = { type: 'tool_result' as const, tool_use_id: id };
    let shown = { name, args: input as object };
    const note = (phase: 'start' | 'end', tool: string) =>
      log(`embedded run tool ${phase}: runId=${turn.runId} tool=${tool} toolCallId=${id}`);
    try {
      const call = prepareToolCall(name, input, skills, turn.config.env);
      shown = { name: call.name, args: call.args };
      emit('tool', { ...shown, phase: 'start' });
      note('start', call.name);
      const outcome = await call.run(signal);
      emit('tool', { ...shown, result: outcome.shown, phase: 'result' });
      results.push({ ...result, content: outcome.text || '(no output)' });
    } catch (error) {
      signal.throwIfAborted();
      const why = error instanceof Error ? error.message : String(error);
      emit('tool', { ...shown, result: { error: why }, phase: 'result' });
      results.push({ ...result, content: why, is_error: true });
    }
    note('end', shown.name);
  }
  return results;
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
