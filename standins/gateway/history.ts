import { appendFileSync, mkdirSync, readFileSync, renameSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type {
  ContentBlockParam,
  MessageParam,
  ToolResultBlockParam,
} from '@anthropic-ai/sdk/resources/messages';
import { parseJson } from '../../bridge/shared/json';

/** What of a long conversation still goes to the model, in bytes of JSON. */
const TEXT_BUDGET = 400_000;
const IMAGE_BUDGET = 12_000_000;
/** What stays of a tool's old answer or an old file: ids, outcome and columns stand in front. */
const SHORT_TEXT = 1_000;
/** A text file, as it stands in the message that it came with. */
const ATTACHED = /(?<=^|\n\n)(\[Attached: [^\n]*\]\n(`{3,})\n)([\s\S]*?)(?=\n\2(?:\n\n|$))/g;

/** Stands behind what was stopped, failed or ended with the gateway, or the model would take it up again. */
export const BROKEN_OFF =
  "This was broken off before I had finished. I don't go on with it unless I am asked for it again.";
const UNKNOWN =
  "It isn't known whether this was done. Look, or ask the user, before it is done again.";
const ANSWER_LEFT_OUT = '… [The rest of this old answer is left out. Look again if you need it.]';
const FILE_LEFT_OUT =
  '… [The rest of this old file is left out. Ask the user to attach it again if you need it.]';
const NEW_FILE_LEFT_OUT =
  '… [The rest of this file is left out, since it is too long for you to read. Tell the user so. "Import CSV" on Home makes a dataset of a CSV.]';
const BEGINNING_LEFT_OUT =
  "[The beginning of this conversation is left out, since it has become too long. You don't know any more what was asked or ruled out there: ask the user where it may matter.]";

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
    return fit(withEnds(messages.slice(beginnings.at(-exchanges) ?? 0)));
  }

  private read(sessionKey: string): MessageParam[] {
    let lines: string[];
    try {
      lines = readFileSync(this.path(sessionKey), 'utf8').split('\n');
    } catch {
      return [];
    }
    // Some are empty, and one may have been cut short by a crash.
    return lines.flatMap((line) => (parseJson(line) as MessageParam | undefined) ?? []);
  }

  private path(sessionKey: string): string {
    return join(this.directory, `${encodeURIComponent(sessionKey).replaceAll('.', '%2E')}.jsonl`);
  }
}

/** Each begins its line: one that a crash has cut short takes no other with it. */
const linesOf = (messages: MessageParam[]) =>
  messages.map((message) => `\n${JSON.stringify(message)}`).join('');

/** Whatever was not answered by the time of the user's next words ends with a word of the assistant. */
function withEnds(messages: MessageParam[]): MessageParam[] {
  return messages.flatMap((message, index) => {
    const before = messages[index - 1];
    if (!before || !isUsersWords(message)) return [message];
    const lost = resultsLostBehind(before);
    if (before.role === 'assistant' && lost.length === 0) return [message];
    return [...lost, { role: 'assistant', content: BROKEN_OFF }, message];
  });
}

/** The model API refuses a call without its result. */
function resultsLostBehind({ content }: MessageParam): MessageParam[] {
  const results = [content].flat().flatMap((part): ToolResultBlockParam[] => {
    if (typeof part === 'string' || part.type !== 'tool_use') return [];
    return [{ type: 'tool_result', tool_use_id: part.id, content: UNKNOWN, is_error: true }];
  });
  return results.length > 0 ? [{ role: 'user', content: results }] : [];
}

/** Keeps what was said: old answers of tools and old files are cut first, and only then do the oldest messages go. */
function fit(messages: MessageParam[]): MessageParam[] {
  let words = 0;
  const kept: { message: MessageParam; whole: number; short: MessageParam; size: number }[] = [];
  for (const message of withoutOldImages(messages.toReversed())) {
    const short = shorten(message);
    const whole = sizeOf(message);
    // Old messages leave the newest at least half of the room, if it needs that.
    const least = kept.length > 0 ? 0 : Math.min(whole, TEXT_BUDGET / 2);
    const size = Math.max(sizeOf(short), least);
    // The newest goes in any case: if it is too long by itself, the model API says so.
    if (words + size > TEXT_BUDGET && kept.length > 0) break;
    words += size;
    kept.push({ message, whole, short, size });
  }
  let room = TEXT_BUDGET - words;
  const fitting = kept.map(({ message, whole, short, size }, index) => {
    const share = (room + size) / whole;
    room -= whole - size;
    if (room >= 0) return message;
    return index > 0 ? short : shorten(message, share);
  });
  if (kept.length === messages.length) return fitting.reverse();
  const first = fitting.findLastIndex(isUsersWords);
  return [{ role: 'user', content: BEGINNING_LEFT_OUT }, ...fitting.slice(0, first + 1).reverse()];
}

/** The size of a message but for its images. */
function sizeOf({ content }: MessageParam): number {
  const text = JSON.stringify(content, (_, part) => (part?.type === 'image' ? undefined : part));
  return Buffer.byteLength(text);
}

/** Of a new file, such a share is kept as there is room for. */
function shorten(message: MessageParam, share = 0): MessageParam {
  return withParts(message, (part, isToolsAnswer) => {
    if (part.type !== 'text') return part;
    const note = share > 0 ? NEW_FILE_LEFT_OUT : FILE_LEFT_OUT;
    const text = isToolsAnswer
      ? cut(part.text, ANSWER_LEFT_OUT)
      : part.text.replace(ATTACHED, (_, head, _fence, file) => head + cut(file, note, share));
    return { ...part, text };
  });
}

function cut(text: string, note: string, share = 0): string {
  if (text.length <= SHORT_TEXT) return text;
  const length = Math.max(SHORT_TEXT, text.length * share);
  // Half an emoji at the cut would be refused.
  return text.slice(0, length).replace(/[\ud800-\udbff]$/, '') + note;
}

function withoutOldImages(newestFirst: MessageParam[]): MessageParam[] {
  let room = IMAGE_BUDGET;
  const lighten = (part: Part): Part => {
    if (part.type !== 'image') return part;
    room -= Buffer.byteLength(JSON.stringify(part));
    return room < 0 ? { type: 'text', text: '[An image that was sent earlier]' } : part;
  };
  return newestFirst.map((message) => withParts(message, lighten));
}

type Part =
  Exclude<ToolResultBlockParam['content'], string | undefined>[number] | ContentBlockParam;

/** Changes what a message holds, and what the answers of tools in it hold. */
function withParts(
  message: MessageParam,
  change: (part: Part, isToolsAnswer: boolean) => Part,
): MessageParam {
  if (typeof message.content === 'string') return message;
  const content = message.content.map((block) => {
    if (block.type !== 'tool_result') return change(block, false);
    // An empty text would be refused.
    const parts = [block.content || []]
      .flat()
      .map((part) => change(typeof part === 'string' ? { type: 'text', text: part } : part, true));
    return { ...block, content: parts };
  });
  return { ...message, content } as MessageParam;
}

function isUsersWords({ role, content }: MessageParam): boolean {
  return (
    role === 'user' &&
    (typeof content === 'string' || !content.some((block) => block.type === 'tool_result'))
  );
}
