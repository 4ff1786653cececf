import type { AccountEvent } from '../../bridge/accounts';
import type { ToolCallEvent } from '../../bridge/agent';
import { fieldsOf } from '../../bridge/shared/json';
import { readOutcome } from '../../bridge/shared/tool-outcome';

type Fields = Record<string, unknown>;

/** What the agent did with one of the skills' programs. */
interface ProgramCall extends Pick<ToolCallEvent, 'runId'> {
  input: Fields;
  output: Fields;
}

type Reading = Pick<AccountEvent, 'event_type' | 'source_system' | 'source_record_id'> & {
  profileUrl?: string;
};

/** The programs whose work belongs into the accounts, by any of their names, and what they do. */
const PROGRAMS: { name: RegExp; does: Record<string, (call: ProgramCall) => Reading> }[] = [
  {
    name: /linkedin-query|tindral_linkedin_cli/i,
    does: {
      'send-connection': (call) =>
        readLinkedIn(call, 'linkedin_connect_sent', 'send-connection', 'invitation'),
      'send-message': (call) =>
        readLinkedIn(call, 'linkedin_message_sent', 'send-message', 'message'),
    },
  },
  { name: /enrich-query|tindral_enrich_cli/i, does: { enrich: readEnrichment } },
  { name: /leads-query|tindral_leads_cli/i, does: { generate: readSearch } },
];

/**
 * The account event that a finished call of a tool amounts to, if any. The tool is the program itself,
 * or one that runs commands: then the program, what it is to do and its options stand in the command.
 */
export function matchToolCall(call: ToolCallEvent): AccountEvent | null {
  // A call is reported from its start on: only what has come of it counts, and only if it worked.
  const output = call.output == null ? undefined : readOutcome(call.output);
  if (!output) return null;
  const given = fieldsOf(call.input);
  const program = PROGRAMS.find(({ name }) => name.test(call.tool));
  const command = program ? undefined : readCommand(given);
  const does = (program ?? command?.program)?.does ?? {};
  const subcommand = command?.subcommand ?? first(given, 'subcommand', 'command', 'action');
  if (!Object.hasOwn(does, subcommand)) return null;

  // What a command was to do is told like the input of any other tool.
  const input = { ...command?.options, ...given };
  const { profileUrl, ...event } = does[subcommand]!({ input, output, runId: call.runId });
  return {
    ...event,
    occurred_at: new Date(call.timestamp).toISOString(),
    payload: { input, output, runId: call.runId },
    identifiers: profileUrl ? [{ type: 'linkedin_url', value: profileUrl }] : [],
  };
}

function readLinkedIn(
  { input, output, runId }: ProgramCall,
  event_type: string,
  subcommand: string,
  what: string,
): Reading {
  const profileUrl = first(input, 'url', 'linkedin_url', 'profileUrl');
  // One run may write to many people.
  const fallback = [runId, subcommand, profileUrl].filter(Boolean).join(':');
  const source_record_id = first(output, `${what}_id`, `${what}Id`, 'id') || fallback;
  return { event_type, source_system: 'linkedin', source_record_id, profileUrl };
}

function readEnrichment({ input, runId }: ProgramCall): Reading {
  const table = first(input, 'table_id', 'tableId');
  const column = first(input, 'column', 'column_name');
  const source_record_id = table && column ? `${table}:${column}:${runId}` : runId;
  return { event_type: 'lead_enriched', source_system: 'research', source_record_id };
}

function readSearch({ input, output, runId }: ProgramCall): Reading {
  const names = ['table_id', 'tableId'] as const;
  const source_record_id =
    first(output, ...names) || first(fieldsOf(output.data), ...names) || first(input, ...names);
  return {
    event_type: 'lead_discovered',
    source_system: 'research',
    source_record_id: source_record_id || runId,
  };
}

/** All up to the end of one command. Behind a backslash and in quotes nothing ends it. */
const LINE = /^(?:\\[\s\S]|"(?:\\[\s\S]|[^"\\])*"|'[^']*'|[^\\"'\n;&|]+)*/;
/** One word of it, which may be put together of several quotations: 'It'\''s'. */
const WORD = /(?:\\[^\n]|"(?:\\[\s\S]|[^"\\])*"|'[^']*'|[^\s\\"'])+/g;

const unquoted = (word: string) =>
  word.replace(
    /\\(.)|'([^']*)'|"((?:\\[\s\S]|[^"\\])*)"/g,
    (_, escaped, single, double) => escaped ?? single ?? double.replace(/\\(["\\$`])/g, '$1'),
  );

/** Finds the first of the programs in a command line, and the words behind it. */
function readCommand({ command }: Fields) {
  if (typeof command !== 'string') return undefined;
  const [found] = PROGRAMS.map((program) => ({ program, at: command.search(program.name) }))
    .filter(({ at }) => at >= 0)
    .sort((a, b) => a.at - b.at);
  if (!found) return undefined;
  const [line = ''] = LINE.exec(command.slice(found.at).replace(/^\S+/, '')) ?? [];
  const [subcommand = '', ...words] = (line.match(WORD) ?? []).map(unquoted);
  const options = words.flatMap((word, index) => {
    const [, name, value = words[index + 1]] = /^--([a-z][\w-]*)(?:=(.*))?$/is.exec(word) ?? [];
    return name ? [[name.replaceAll('-', '_'), value]] : [];
  });
  return { program: found.program, subcommand, options: Object.fromEntries(options) as Fields };
}

/** The first of these fields that holds anything, if that is a text. */
function first(from: Fields, ...names: string[]): string {
  return toStr(names.map((name) => from[name]).find(Boolean));
}

function toStr(value: unknown): string {
  return typeof value === 'string' ? value : '';
}
