/*
 * Picks the program that a request or a skill needs and puts its JSON answer into Markdown.
 * firstCall and firstOfRun start the work; when the last message holds a tool result, afterTool
 * lets the field that is present decide how to show it, or whether a found meeting needs a second
 * call. presentResults brings rows that arrive inside a message to the same showRows. No state is
 * kept between turns: the dataset to enrich is read from links in earlier messages, so those links
 * and DATASET must agree in form.
 */
import { type ModelMessage, partsOf, textOf } from './model-messages';
import {
  answerFrom,
  askMeetings,
  beginMeetings,
  type Day,
  type Event,
  goOnWithMeetings,
  type Meeting,
  showEvents,
} from './scripted-meetings';
import { type SkillRun, showSteps, whenOf } from './scripted-runs';
import {
  ACCOUNTS,
  CAMPAIGNS,
  ENRICH,
  LEADS,
  runScript,
  type Step,
  toolCall,
} from './scripted-step';

/** Requests that a built-in skill serves become a call of its program. */
export function firstCall(words: string, messages: ModelMessage[]): Step | undefined {
  // The greedy middle part runs to the last of these small words: "contacts for the deal named
  // Acme" searches for Acme. It must come before the plain test below, which would list accounts
  // instead.
  const named = /\b(?:accounts?|contacts?|crm)\b.*\b(?:for|named|called|about)\s+(.+)/i.exec(words);
  if (named)
    return runScript('Let me look that up.', ACCOUNTS, 'search', '--query', bare(named[1]!));
  if (/\b(accounts|contacts|crm)\b/i.test(words))
    return runScript('Let me look at your accounts.', ACCOUNTS, 'list', '--limit', '10');

  const meetings = askMeetings(words);
  if (meetings) return meetings;

  if (/\b(list|my|our) campaigns?\b/i.test(words))
    return runScript('Let me look at your campaigns.', CAMPAIGNS, 'list');

  if (/\b(routines?|scheduled|automations?)\b/i.test(words))
    return { text: 'Let me look at your schedule.', call: toolCall('list_routines', {}) };

  // Takes what follows the first of these small words, so "Add their work e-mail." becomes the
  // column "Work e-mail".
  const column = /\b(?:add|enrich|fill in)\b.*?\b(?:their|the|with|for)\s+(.+)/i.exec(words);
  // The latest dataset linked in the conversation is the one that gets the column. With none, the
  // request falls through to the search for leads.
  const table = messages.map(({ content }) => DATASET.exec(textOf(content))?.[1]).findLast(Boolean);
  if (column && table) {
    const name = bare(column[1]!).replace(/^./, (letter) => letter.toUpperCase());
    const args = ['--table-id', table, '--column-name', name];
    return { ...runScript(`I'll look up: ${name}.`, ENRICH, 'enrich', ...args), changes: true };
  }

  const wanted = /\b(?:find|get|generate|search for|look for|build)\s+(?:me\s+)?(.+)/i.exec(words);
  if (!wanted) return undefined;
  const query = bare(wanted[1]!).replace(/ for me$/i, '');
  const people = /\b(people|founders?|ceos?|ctos?|vps?|heads?|managers?|engineers?|leads)\b/i;
  const type = people.test(query) ? 'people' : 'companies';
  // A number of up to three digits is the count: "25 founders in Berlin" asks for 25 people. In
  // "companies founded in 2015" the year is too long to match, and the count stays 10.
  const count = /\b(\d{1,3})\b/.exec(query)?.[1] ?? '10';
  const args = ['--query', query, '--type', type, '--count', count];
  return { ...runScript(`I'll search for ${query}.`, LEADS, 'generate', ...args), changes: true };
}

/** How the work on a skill or a routine begins. Copies of a built-in skill name the same program. */
export function firstOfRun(skill: SkillRun): Step {
  const uses = (program: string) => skill.instructions.includes(program);
  // Looks at the first command after a program's name. It has to precede the tests below, because
  // instructions for a briefing that also name ACCOUNTS would otherwise get the plain list.
  if (/_CLI" (\w+)/.exec(skill.instructions)?.[1] === 'briefing')
    return runScript('Let me see what is new.', ACCOUNTS, 'briefing');
  if (uses(CAMPAIGNS)) return runScript('Let me look at your campaigns.', CAMPAIGNS, 'list');
  if (uses(ACCOUNTS))
    return runScript('Let me look at your accounts.', ACCOUNTS, 'list', '--limit', '10');
  if (uses(ENRICH))
    return { text: 'What shall I add? Find some leads, then say "Add their e-mail".' };
  if (uses(LEADS))
    return { text: 'What shall I look for? Say "Find fintech companies in Berlin".' };
  return beginMeetings(skill.instructions) ?? { text: showSteps(skill) };
}

const DATASET = /tindral:\/\/dataset\/([0-9a-f-]{36})/;

/** Goes on from what a program answered; nothing when the last message is not such an answer. */
export function afterTool(messages: ModelMessage[]): Step | undefined {
  const result = partsOf(messages.at(-1)).findLast(({ type }) => type === 'tool_result');
  if (!result) return undefined;
  const output = textOf(result.content ?? '');
  if (result.is_error) return { text: `That didn't work: ${output}` };

  // The JSON ends where a line begins with "<<"; what follows are signals, which would make the
  // parsing fail.
  const record = parse(output.split(/^<</m)[0]!);
  // The last signal wins over whatever the record holds, since the work it announces is still
  // going on.
  const signal = output.match(/<<tindral:.*>>/g)?.at(-1);
  if (signal)
    return {
      text: `${signal}\nThis takes a moment. What comes of it will appear here by itself.`,
    };
  if (record.message_id) return { text: 'Your message is sent.' };
  if (record.invitation_id) return { text: 'Your invitation is sent.' };
  // An empty list still counts as present here, so a search without hits reaches showRows and its
  // own sentence for that.
  if (record.rows) return { text: showRows(record) };
  if (record.campaigns) return { text: showCampaigns(record.campaigns) };
  if (record.accounts) return { text: showAccounts(record) };
  if (record.routines) return { text: showRoutines(record.routines) };
  if (record.events) return { text: showEvents(record as Day) };
  // This may call the program once more for the whole meeting; its transcript then comes back to
  // the next test.
  if (record.meetings) return goOnWithMeetings(record.meetings, messages);
  if (record.transcript) return { text: answerFrom(record as Meeting, messages) };
  if (record.news) return { text: showBriefing(record) };
  return { text: `Done.\n\n\`\`\`json\n${output}\n\`\`\`` };
}

/** Presents what the application says has come of a search or of a new column. */
export function presentResults(message: string): string | undefined {
  const table_id = /\bdataset ([0-9a-f-]{36})/.exec(message)?.[1];
  if (!table_id) return undefined;
  const json = /^(?:Partial results|Results):\n(.*)$/m.exec(message)?.[1] ?? '[]';
  const rows = (JSON.parse(json) as { data: Record<string, unknown> }[]).map(({ data }) => data);
  // The total is the number after the slash for a new column: "Enriched: 18/20" gives 20, "Found:
  // 40" gives 40. At most 25 rows are shown beside it.
  const total = Number(/^(?:Found: |Enriched: \d+\/)(\d+)/m.exec(message)?.[1] ?? 0);
  return showRows({ rows: rows.slice(0, 25), total, table_id });
}

/**
 * One shape for the answers of the different programs. Everything is optional, and afterTool tells
 * them apart by which field is there.
 */
interface Answer {
  table_id?: string;
  message_id?: string;
  invitation_id?: string;
  column_name?: string;
  status?: string;
  total?: number;
  rows?: Record<string, unknown>[];
  accounts?: Record<string, unknown>[];
  campaigns?: Record<string, unknown>[];
  news?: Contact[];
  waiting?: Contact[];
  datasets?: { id: string; name: string }[];
  routines?: Routine[];
  events?: Event[];
  meetings?: Meeting[];
  transcript?: string[];
}

interface Routine {
  name: string;
  description: string;
  enabled: boolean;
  schedule: string;
}

interface Contact {
  name: string;
  company?: string;
  date: string;
  /** Such as "email_received: Re: Your offer". */
  what: string;
  /** Whether they did something towards the user, and whether the user has replied to that. */
  from_them?: boolean;
  written_back?: boolean;
}

/**
 * firstCall must understand this wording as a request for a column, and it finds the table by the
 * link that showRows puts into the same answer.
 */
const MORE = '\n\nTo know more about them, say "Add their work e-mail".';

function showRows({ rows = [], total, table_id }: Answer): string {
  const link = `[Open the dataset](tindral://dataset/${table_id})`;
  if (rows.length === 0)
    return `Nothing matched this time. Try a wider region or fewer conditions.\n\n${link}`;
  const hasMail = rows.some((row) => Object.keys(row).some((name) => /mail/i.test(name)));
  const shown = rows.length === total ? `all ${total}` : `the first ${rows.length} of ${total}`;
  return `Here are ${shown}:\n\n${table(rows)}\n\n${link}${hasMail ? '' : MORE}`;
}

function showAccounts({ accounts = [], total }: Answer): string {
  if (accounts.length === 0) return 'There is no account like that yet. Shall I add one?';
  return `Here is what I found (${accounts.length} of ${total}):\n\n${table(accounts)}\n\nYou can open them in the [Accounts tab](tindral://tab/accounts).`;
}

function showCampaigns(campaigns: Record<string, unknown>[]): string {
  if (campaigns.length === 0) return 'There are no campaigns yet. Shall I draft one?';
  // The id moves into the link and is no column of its own. Square brackets in a name would end
  // the link text too early, so they go.
  const linked = campaigns.map(({ id, name, ...rest }) => ({
    name: `[${String(name).replace(/[[\]]/g, '')}](tindral://campaign/${id})`,
    ...rest,
  }));
  return `These are your campaigns:\n\n${table(linked)}\n\nYou can open them under [Campaigns](tindral://tab/campaigns).`;
}

function showBriefing({ news = [], waiting = [], datasets = [] }: Answer): string {
  const contact = ({ name, company, date }: Contact) =>
    `- **${name}**${company ? `, ${company}` : ''} · ${dayAndMonth(date)}`;
  const event = (one: Contact) => {
    // Splits before each colon and keeps it, so that only the type is reworded: "email_received:
    // Re: Your offer" becomes "Email received: Re: Your offer".
    const [type = '', ...about] = one.what.split(/(?=:)/);
    return `${contact(one)} · ${heading(type)}${about.join('').replace(/\s+/g, ' ')}`;
  };
  const parts = [
    ['Who got back to you', news.filter((one) => one.from_them).map(event)],
    ['What else moved', news.filter((one) => !one.from_them).map(event)],
    ['Waiting to hear from you', waiting.map(contact)],
    ['New datasets', datasets.map(({ id, name }) => `- [${name}](tindral://dataset/${id})`)],
  ] as const;
  const told = parts.filter(([, lines]) => lines.length > 0);
  if (told.length === 0) return 'There is no news today.';
  // Whoever got in touch and has no reply yet comes before those who wait. If both are missing,
  // the advice is left out.
  const answered = news.find((one) => one.from_them && !one.written_back);
  const first = answered ?? waiting[0];
  const sections = told.map(([title, lines]) => `### ${title}\n\n${lines.join('\n')}`);
  const advice = first
    ? [`**First today:** ${answered ? 'get back' : 'write'} to ${first.name}.`]
    : [];
  return ['Here is your briefing.', ...sections, ...advice].join('\n\n');
}

function showRoutines(routines: Routine[]): string {
  const link = 'You can change that under [Scheduled](tindral://tab/routines).';
  if (routines.length === 0) return `Nothing runs on a schedule yet. ${link}`;
  const lines = routines.map(
    ({ name, description, enabled, schedule }) =>
      `- **${name}**, ${enabled ? whenOf(schedule) : 'switched off'}${description && `: ${description}`}`,
  );
  return `This runs on a schedule:\n\n${lines.join('\n')}\n\n${link}`;
}

/**
 * A bare date is read as midnight UTC, so it is also written in UTC; a zone to the west would show
 * the day before.
 */
const dayAndMonth = (date: string) =>
  new Date(date).toLocaleDateString('en-GB', { day: 'numeric', month: 'short', timeZone: 'UTC' });

/** Five columns at most. The newest stands near the front, where a narrow window shows it. */
function table(rows: Record<string, unknown>[]): string {
  // Rows may differ in their keys, so the columns are gathered from all of them, in the order in
  // which they first appear.
  const all = [...new Set(rows.flatMap(Object.keys))].filter((name) => name !== 'id');
  // The first three stay, the last comes fourth, and the fifth is the next in line: a to g become
  // a, b, c, g, d.
  const columns = [...all.slice(0, 3), ...all.slice(3).slice(-1), ...all.slice(3, -1)].slice(0, 5);
  // A pipe or a line break inside a cell would break the Markdown table, so each becomes a space.
  const line = (cells: unknown[]) =>
    `| ${cells.map((cell) => String(cell ?? '').replace(/[|\n]/g, ' ')).join(' | ')} |`;
  return [
    line(columns.map(heading)),
    line(columns.map(() => '---')),
    ...rows.map((row) => line(columns.map((name) => row[name]))),
  ].join('\n');
}

/** `last_activity` becomes "Last activity". */
function heading(column: string): string {
  const words = column.replaceAll('_', ' ');
  return words.charAt(0).toUpperCase() + words.slice(1);
}

const bare = (text: string) => text.replace(/[\s.!?]+$/, '');

function parse(text: string): Answer {
  try {
    // A plain null and text that isn't JSON both become an empty record, which afterTool then
    // shows as raw output.
    return JSON.parse(text) ?? {};
  } catch {
    return {};
  }
}
