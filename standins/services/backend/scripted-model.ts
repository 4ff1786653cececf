import { randomUUID } from 'node:crypto';
import { longReply, markdownReply, NO_MODEL, tryThese } from './scripted-texts';

export type Block =
  | { type: 'text'; text: string }
  | { type: 'tool_use'; id: string; name: string; input: Record<string, unknown> };

interface ContentPart {
  type: string;
  text?: string;
  content?: string | ContentPart[];
  is_error?: boolean;
}
export interface ModelRequest {
  model: string;
  max_tokens: number;
  stream?: boolean;
  system?: string | ContentPart[];
  messages: { role: string; content: string | ContentPart[] }[];
  tools?: unknown[];
}

/** Answers when no model is connected: enough to see every road, and honest about what it is. */
export function scriptedAnswer(request: ModelRequest, forRouter = false): Block[] {
  const { messages, system, max_tokens, tools } = request;
  const last = messages.at(-1)!;
  const words = textOf(last.content).trim();
  const isNew = !messages.some(
    ({ role, content }) => role === 'assistant' && textOf(content).includes(NO_MODEL),
  );
  const say = (text: string): Block[] => [
    { type: 'text', text: isNew ? `> ${NO_MODEL}\n\n${text}` : text },
  ];

  if (max_tokens <= 30 && !system) return [{ type: 'text', text: titleFor(words) }];
  if (forRouter) {
    const reply = smallTalk(words);
    const [answer] = reply ? say(reply) : [];
    const decision = answer?.type === 'text' ? { needs_skill: false, reply: answer.text } : null;
    return [{ type: 'text', text: JSON.stringify(decision ?? { needs_skill: true }) }];
  }

  const result = Array.isArray(last.content)
    ? last.content.findLast(({ type }) => type === 'tool_result')
    : undefined;
  if (result) return say(afterScript(textOf(result.content ?? ''), result.is_error));
  if (words.startsWith('[SYSTEM]')) return say(onSystemMessage(words));
  const script = tools?.length ? scriptFor(words) : undefined;
  if (script) return [...say(script.text), script.call];
  if (/\b(long (reply|answer|text|story)|essay|in depth)\b/i.test(words)) return say(longReply());
  if (/\b(markdown|table|code|example|compare|list)\b/i.test(words)) return say(markdownReply);
  return say(smallTalk(words) ?? `I can't work that out without a model. ${tryThese}`);
}

function textOf(content: string | ContentPart[]): string {
  if (typeof content === 'string') return content;
  return content.map(({ text }) => text ?? '').join('\n');
}

function smallTalk(words: string): string | undefined {
  if (/^(hi|hey|hello|good (morning|afternoon|evening))\b.{0,20}$/i.test(words))
    return `Hello! ${tryThese}`;
  if (/^(thanks|thank you|thx|great|perfect)\b.{0,20}$/i.test(words))
    return "You're welcome. What's next?";
  if (/^(who are you|what can you do)\b/i.test(words))
    return `I'm Tindral, your sales research assistant. ${tryThese}`;
  return undefined;
}

/** Requests that a built-in skill serves become a call of its script. */
function scriptFor(words: string): { text: string; call: Block } | undefined {
  const run = (text: string, skill: string, script: string, ...args: string[]) => {
    const input = { skill, script, args };
    const id = `toolu_${randomUUID()}`;
    return { text, call: { type: 'tool_use' as const, id, name: 'run_skill_script', input } };
  };
  const accounts = (text: string, ...args: string[]) =>
    run(text, 'tindral-accounts', 'accounts-query.mjs', ...args);

  const named = /\b(?:accounts?|contacts?|crm)\b.*\b(?:for|named|called|about)\s+(.+)/i.exec(words);
  if (named) return accounts('Let me look that up.', 'search', '--query', bare(named[1]!));
  if (/\b(accounts|contacts|crm)\b/i.test(words))
    return accounts('Let me look at your accounts.', 'list', '--limit', '10');
  const wanted = /\b(?:find|get|generate|search for|look for|build)\s+(?:me\s+)?(.+)/i.exec(words);
  if (!wanted) return undefined;
  const query = bare(wanted[1]!);
  const type = /\b(people|founders?|ceos?|ctos?|vps?|heads?|managers?|engineers?|leads)\b/i;
  return run(
    `I'll search for ${query}.`,
    'tindral-leads',
    'leads-query.mjs',
    ...['generate', '--query', query, '--type', type.test(query) ? 'people' : 'companies'],
    ...['--count', /\b(\d{1,3})\b/.exec(query)?.[1] ?? '10'],
  );
}

const bare = (text: string) => text.replace(/[\s.!?]+$/, '');

function afterScript(output: string, failed = false): string {
  if (failed) return `That didn't work: ${output}\n\nNothing was changed. Shall I try again?`;
  const signal = output.match(/<<tindral:.*>>/g)?.at(-1);
  if (signal)
    return `The search is running. I'll show you the results here as soon as they are in.\n\n${signal}`;
  const record = parse(output.split(/^<</m)[0]!) as
    | { accounts?: Record<string, unknown>[]; total?: number }
    | undefined;
  if (!record?.accounts) return `Done.\n\n\`\`\`json\n${output}\n\`\`\``;
  if (record.accounts.length === 0) return 'There is no account like that yet. Shall I add one?';
  return `Here is what I found (${record.accounts.length} of ${record.total}):\n\n${table(record.accounts)}\n\nYou can open them in the [Accounts tab](tindral://tab/accounts).`;
}

/** The application reports finished work on its own, with the rows that came of it. */
function onSystemMessage(words: string): string {
  const id = /dataset ([0-9a-f-]{36})/i.exec(words)?.[1];
  const link = id ? `\n\n[Open the dataset](tindral://dataset/${id})` : '';
  const rows = parse(/results:\n(\[[\s\S]*?\])(\n\n|$)/i.exec(words)?.[1] ?? '');
  const found = Array.isArray(rows)
    ? rows.map((row) => (row.data ?? row.cells ?? row) as Record<string, unknown>)
    : [];
  if (found.length === 0)
    return `Nothing matched this time. Try a wider region or fewer conditions.${link}`;
  return `The results are in: ${found.length} found.\n\n${table(found)}${link}\n\nNext, I can add a column to these rows or draft a first message.`;
}

function table(rows: Record<string, unknown>[]): string {
  const all = [...new Set(rows.flatMap(Object.keys))];
  const columns = all.filter((name) => !/^id$|_is_loading$/.test(name)).slice(0, 5);
  const line = (cells: unknown[]) =>
    `| ${cells.map((cell) => String(cell ?? '').replace(/[|\n]/g, ' ')).join(' | ')} |`;
  return [
    line(columns),
    line(columns.map(() => '---')),
    ...rows.map((row) => line(columns.map((name) => row[name]))),
  ].join('\n');
}

function parse(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return undefined;
  }
}

const SMALL_WORDS = /^(a|an|and|at|by|for|from|in|my|of|on|or|the|to|with)$/i;
const OPENING =
  /^(please|hey|hi|hello|can you|could you|would you|i want to|i need to|i'd like to|help me)\b[\s,]*/i;

/** Two to six words that name the message's topic. */
function titleFor(prompt: string): string {
  let message = /User message:\s*"([\s\S]*)"\s*$/.exec(prompt)?.[1] ?? prompt;
  if (smallTalk(message)) return /^th/i.test(message) ? 'Thank You Message' : 'Casual Greeting';
  while (OPENING.test(message)) message = message.replace(OPENING, '');
  const words = message.match(/[\p{L}\p{N}][\p{L}\p{N}'’&-]*/gu)?.slice(0, 6) ?? [];
  while (SMALL_WORDS.test(words.at(-1) ?? '')) words.pop();
  if (words.length === 0) return 'Help Request';
  if (words.length === 1) words.push('Question');
  return words
    .map((word, index) =>
      index > 0 && SMALL_WORDS.test(word)
        ? word.toLowerCase()
        : word.charAt(0).toUpperCase() + word.slice(1),
    )
    .join(' ');
}
