/*
 * Turns a tool call into a short phrase for the reader, and offers the Markdown stripping that the
 * phrases need. A known action type decides the phrase first; failing that, the input and the
 * tool's name are tried in a fixed order. If this yields only the general browser phrase, the
 * agent's own text is searched for something more exact. Shell commands go through a table of
 * program patterns, where the first match wins. Nothing is remembered between calls.
 */
import type { ToolCallEvent } from '../../../../bridge/agent';
import { fieldsOf } from '../../../../bridge/shared/json';
import { hostOf } from '../../../app/addresses';
import { capitalizeFirst } from '../../../app/words';

/** What the agent is doing with a tool, in a few words. */
export function describeToolCall(call: ToolCallEvent, textSoFar: string): string {
  const { tool, input, actionType, target, details } = call;
  const description = getToolDescription(tool, input, actionType, target, details);
  // The comparison relies on the exact words that describeByName returns for a browser tool
  // without an action. If one of the two strings changes alone, the agent's text is no longer
  // consulted.
  return (description === 'Using browser' && extractActionFromText(textSoFar)) || description;
}

function getToolDescription(
  toolName: string,
  input: unknown,
  actionType?: string,
  target?: string,
  details?: string,
): string {
  const fields = readInput(input);
  return (
    describeAction(actionType, fields, stripMarkdown(target), stripMarkdown(details)) ??
    describeByName(toolName, fields)
  );
}

interface Input {
  url?: string;
  elementName?: string;
  coordinate?: string;
  text?: string;
  action?: string;
  direction?: string;
  filePath?: string;
  command?: string;
  query?: string;
}

/** A tool's arguments come from outside: only texts and a pair of numbers are of use. */
function readInput(input: unknown): Input {
  const record = fieldsOf(input);
  const text = (name: string) => (typeof record[name] === 'string' ? record[name] : undefined);
  // Only the first two entries are kept, so [120, 340, 5] becomes "120, 340". An empty list
  // becomes an empty text, which clickAt treats like no coordinate.
  const { coordinate } = record;
  return {
    url: text('url'),
    elementName: text('elementName'),
    coordinate: Array.isArray(coordinate) ? coordinate.slice(0, 2).join(', ') : undefined,
    text: text('text'),
    action: text('action'),
    direction: text('direction'),
    filePath: text('file_path'),
    command: text('command'),
    query: text('query'),
  };
}

function describeAction(
  actionType: string | undefined,
  input: Input,
  target?: string,
  details?: string,
): string | undefined {
  // Where a target is given it goes before what the input says. An action type not listed here
  // gives undefined, which hands the call over to describeByName.
  switch (actionType) {
    case 'navigate':
      if (target) return `Going to ${target}`;
      return input.url ? `Going to ${hostOf(input.url) ?? input.url.slice(0, 40)}` : 'Opening page';
    case 'screenshot':
      return 'Taking screenshot';
    case 'click':
      if (target) return `Clicking ${target}`;
      if (input.elementName) return `Clicking "${stripMarkdown(input.elementName)}"`;
      return clickAt(input);
    case 'type':
      // The filter drops missing details, so that no blank is left at the end.
      return ['Typing', target ?? 'text', details].filter(Boolean).join(' ');
    case 'scroll':
      return `Scrolling ${target ?? 'page'}`;
    case 'wait':
      return target ? `Waiting ${target}` : 'Waiting...';
    case 'file':
      if (target) return details ? `${capitalizeFirst(details)} ${target}` : `File: ${target}`;
      return 'Working with file';
    case 'command':
      return input.command ? describeCommand(input.command) : 'Running command';
    case 'search':
      return target ? `Searching: ${target}` : 'Searching';
    default:
      return undefined;
  }
}

function describeByName(toolName: string, input: Input): string {
  const name = toolName.toLowerCase();
  // Matches any part of the lowercased name, so the order of the checks below matters: a tool
  // named "browser_click" is a click because that is tested before "browser".
  const has = (...words: string[]) => words.some((word) => name.includes(word));

  // An address in the input decides before anything in the name does. Where no host can be had
  // from it, its first 40 characters stand in.
  if (input.url) return `Going to ${hostOf(input.url) ?? input.url.slice(0, 40)}`;
  if (input.action === 'screenshot') return 'Taking screenshot';
  if (input.action?.includes('click') || has('click')) return clickAt(input);
  if (input.action === 'type' || has('type', 'fill')) {
    return input.text ? `Typing "${input.text.slice(0, 35)}"` : 'Entering text';
  }
  if (has('screenshot')) return 'Taking screenshot';
  if (has('scroll')) return `Scrolling ${input.direction ?? 'page'}`;
  if (has('wait')) return 'Waiting...';
  if (has('read') && input.filePath) return `Reading ${fileName(input.filePath)}`;
  if (has('write') && input.filePath) return `Writing ${fileName(input.filePath)}`;
  // "bash" may be part of a longer name, but "exec" must be the whole of it, so "execute_query"
  // doesn't count.
  if ((has('bash') || name === 'exec') && input.command) return describeCommand(input.command);
  if (has('browser', 'computer'))
    return input.action ? `Browser: ${input.action}` : 'Using browser';
  if (has('search')) {
    return input.query ? `Searching: "${input.query.slice(0, 30)}"` : 'Searching web';
  }
  return readableName(toolName) ?? 'Processing...';
}

/** A skill's program by its file or its variable, with one of these commands behind it. */
export const program = (name: string, commands = '') =>
  new RegExp(
    `(?:${name}-query|tindral_${name}_cli)${commands && `\\S{0,20}\\s+(?:${commands})`}`,
    'i',
  );

/** What the programs of the built-in skills are for. */
const PROGRAMS: readonly [RegExp, string][] = [
  [program('leads', 'generate|find-more'), 'Finding leads'],
  [program('leads'), 'Looking at leads'],
  [program('enrich'), 'Enriching data'],
  [program('accounts', 'briefing'), 'Preparing the briefing'],
  [program('accounts'), 'Looking at accounts'],
  [program('linkedin', 'send-'), 'Writing on LinkedIn'],
  [program('linkedin'), 'Looking at LinkedIn'],
  [program('campaigns', 'draft|enroll'), 'Preparing a campaign'],
  [program('campaigns', 'start'), 'Starting the campaign'],
  [program('campaigns', 'pause'), 'Pausing the campaign'],
  [program('campaigns'), 'Looking at campaigns'],
  [program('calendar'), 'Looking at the calendar'],
  [program('meetings'), 'Looking at meetings'],
];

/** What a command does, if it is one of a built-in skill. */
export function describeSkillStep(command: string): string | undefined {
  // The table lists a program's particular commands before the program alone, and that order must
  // stay: "leads-query.js generate" gives "Finding leads", while "leads-query.js list" falls
  // through to "Looking at leads".
  return PROGRAMS.find(([pattern]) => pattern.test(command))?.[1];
}

function describeCommand(command: string): string {
  const step = describeSkillStep(command);
  if (step) return step;
  // Each line is judged by itself, so a telling word on one line doesn't count for a curl on
  // another. Other commands are shown as they are, cut to 40 characters.
  if (!command.split('\n').some(callsTindral)) return `$ ${command.slice(0, 40)}`;
  // These look at the whole command and the first match wins: one with both "generate" and
  // "enrich" in it reads as "Finding leads".
  if (/find.lead|generate/i.test(command)) return 'Finding leads';
  if (/enrich/i.test(command)) return 'Enriching data';
  if (/monitor/i.test(command)) return 'Checking monitors';
  if (/campaign/i.test(command)) return 'Managing campaign';
  return 'Calling Tindral API';
}

function callsTindral(line: string): boolean {
  const curl = line.search(/curl/i);
  // Only what stands from the first curl onward counts, so a folder named "leads" earlier in the
  // line proves nothing.
  return curl >= 0 && /tindral|lead|enrich|monitor/i.test(line.slice(curl));
}

function readableName(toolName: string): string | undefined {
  // The prefix must go while the underscores are still there. "mcp_crm_listDeals" becomes
  // "listDeals" and then "list Deals".
  const name = toolName
    .replace(/^mcp_[a-z_]+_/i, '')
    .replaceAll('_', ' ')
    .replace(/([a-z])([A-Z])/g, '$1 $2')
    .trim();
  // Names of four characters or fewer give undefined, and the caller falls back to
  // "Processing...".
  return name.length > 4 ? capitalizeFirst(name) : undefined;
}

function clickAt(input: Input): string {
  return input.coordinate ? `Clicking at (${input.coordinate})` : 'Clicking element';
}

function fileName(path: string): string {
  // Without a slash lastIndexOf gives -1, so the slice starts at 0 and keeps the whole name.
  return path.slice(path.lastIndexOf('/') + 1);
}

const quoted = (lead: string) => (what: string) => `${lead} "${stripMarkdown(what)}"`;
/**
 * The cut to 30 characters comes before the stripping, so a mark whose partner was cut off stays
 * in the phrase.
 */
const quotedStart = (lead: string) => (what: string) =>
  `${lead} "${stripMarkdown(what.slice(0, 30))}"`;
const goingTo = (what: string) => `Going to ${stripMarkdown(what)}`;

/** What the agent says that it is doing; the first that fits. */
const ACTIONS_IN_TEXT: readonly [RegExp, (what: string) => string][] = [
  [
    /(?:going to|navigating to|opening|visiting)\s+(?:\*\*)?([a-zA-Z0-9.-]+(?:\.[a-z]{2,}))(?:\*\*)?/i,
    goingTo,
  ],
  [
    /(?:going to|navigating to|opening|visiting)\s+(?:\*\*)?([A-Z][a-zA-Z]+)(?:\*\*)?(?:\s|$|\.)/i,
    goingTo,
  ],
  [/click(?:ing|ed)?\s+(?:on\s+)?(?:the\s+)?\*\*([^*]+)\*\*/i, quoted('Clicking')],
  [/click(?:ing|ed)?\s+(?:on\s+)?(?:the\s+)?["']([^"']+)["']/i, quoted('Clicking')],
  [
    /click(?:ing|ed)?\s+(?:on\s+)?(?:the\s+)?([A-Z][a-zA-Z\s]{1,15})\s+(?:button|link|icon|tab)/i,
    quoted('Clicking'),
  ],
  [/typ(?:e|ing|ed)\s+["']([^"']+)["']/i, quotedStart('Typing')],
  [/typ(?:e|ing|ed)\s+\*\*([^*]+)\*\*/i, quotedStart('Typing')],
  [/enter(?:ing|ed)?\s+["']([^"']+)["']/i, quotedStart('Entering')],
  [/tak(?:e|ing|en)\s+(?:a\s+)?screenshot/i, () => 'Taking screenshot'],
  [/scroll(?:ing|ed)?\s+(up|down|left|right)/i, (direction) => `Scrolling ${direction}`],
];

export function extractActionFromText(text: string): string | undefined {
  // The order of the table decides, not the place in the text: 'click "Save" after opening Gmail'
  // gives "Going to Gmail".
  for (const [pattern, describe] of ACTIONS_IN_TEXT) {
    const match = pattern.exec(text);
    // The screenshot pattern captures nothing, hence the empty text in place of a missing group.
    if (match) return describe(match[1] ?? '');
  }
  return undefined;
}

/**
 * The overloads promise a text for a text; a missing one stays undefined, which lets
 * describeAction fall back to its general phrases.
 */
export function stripMarkdown(text: string): string;
export function stripMarkdown(text?: string): string | undefined;
export function stripMarkdown(text?: string): string | undefined {
  // Double marks have to go before single ones: the single pattern run first on "**Save**" would
  // take only the inner pair and leave "*Save*".
  return (
    text
      ?.replace(/\*\*([^*]+)\*\*/g, '$1')
      .replace(/\*([^*]+)\*/g, '$1')
      // Within a word they belong to it.
      .replace(/(?<!\w)__([^_]+)__(?!\w)/g, '$1')
      .replace(/(?<!\w)_([^_]+)_(?!\w)/g, '$1')
      .replace(/`([^`]+)`/g, '$1')
      .replace(/\[([^\][]+)\]\([^)[]+\)/g, '$1')
      .trim()
  );
}
