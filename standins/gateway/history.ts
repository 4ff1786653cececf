import { appendFileSync, mkdirSync, readFileSync, renameSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type {
  MessageParam,
  TextBlockParam,
  ToolResultBlockParam,
} from '@anthropic-ai/sdk/resources/messages';
import { parseJson } from '../../bridge/shared/json';

/** What of a long conversation still goes to the model, in bytes of JSON. */
const TEXT_BUDGET = 400_000;
const IMAGE_BUDGET = 12_000_000;

/** The conversations, one file a session, one message a line. */
export class History {
  constructor(private readonly directory: string) {}

  append(sessionKey: string, ...messages: MessageParam[]): void {
    mkdirSync(this.directory, { recursive: true });
    appendFileSync(this.path(sessionKey), linesOf(messages), { mode: 0o600 });
  }

  replaceLast(sessionKey: string, message: MessageParam): void {
    const path = this.path(sessionKey);
    const messages = [...this.read(sessionKey).slice(0, -1), message];
    writeFileSync(`${path}.tmp`, linesOf(messages), { mode: 0o600 });
    renameSync(`${path}.tmp`, path);
  }

  /** The session's latest messages, as many as the model can take, or only so many exchanges. */
  load(sessionKey: string, exchanges = Number.POSITIVE_INFINITY): MessageParam[] {
    const messages = this.read(sessionKey);
    const beginnings = messages.flatMap((message, index) => (isUsersWords(message) ? [index] : []));
    return fit(messages.slice(beginnings.at(-exchanges) ?? 0));
  }

  private read(sessionKey: string): MessageParam[] {
    let lines: string[];
    try {
      lines = readFileSync(this.path(sessionKey), 'utf8').split('\n');
    } catch {
      return [];
    }
    // The last line is empty, and one may have been cut short by a crash.
    return lines.flatMap((line) => (parseJson(line) as MessageParam | undefined) ?? []);
  }

  private path(sessionKey: string): string {
    return join(this.directory, `${encodeURIComponent(sessionKey).replaceAll('.', '%2E')}.jsonl`);
  }
}

const linesOf = (messages: MessageParam[]) =>
  messages.map((message) => `${JSON.stringify(message)}\n`).join('');

/** Keeps the newest messages; what is left begins with words of the user. */
function fit(messages: MessageParam[]): MessageParam[] {
  let text = TEXT_BUDGET;
  let images = IMAGE_BUDGET;
  const kept: MessageParam[] = [];
  for (const message of messages.toReversed()) {
    const light = withoutImages(message, (size) => {
      images -= size;
      return images >= 0;
    });
    text -= light.size;
    // The newest goes in any case: if it is too long by itself, the model API says so.
    if (text < 0 && kept.length > 0) break;
    kept.unshift(light.message);
  }
  return kept.slice(kept.findIndex(isUsersWords));
}

function withoutImages(message: MessageParam, fits: (size: number) => boolean) {
  if (typeof message.content === 'string')
    return { message, size: Buffer.byteLength(message.content) };
  let size = 0;
  const lighten = <Block extends { type: string }>(block: Block): Block | TextBlockParam => {
    // What a tool answered may hold pictures as well.
    const parts =
      block.type === 'tool_result' && (block as unknown as ToolResultBlockParam).content;
    if (Array.isArray(parts)) return { ...block, content: parts.map(lighten) };
    const length = Buffer.byteLength(JSON.stringify(block));
    if (block.type === 'image') {
      return fits(length) ? block : { type: 'text', text: '[An image that was sent earlier]' };
    }
    size += length;
    return block;
  };
  const content = message.content.map(lighten);
  return { message: { ...message, content } as MessageParam, size };
}

function isUsersWords({ role, content }: MessageParam): boolean {
  return (
    role === 'user' &&
    (typeof content === 'string' || !content.some((block) => block.type === 'tool_result'))
  );
}
