/*
 * Judges by patterns whether a run is work worth following, of which type it is, and how it
 * stands. `hasTaskToolCalls` looks at the calls alone; `isTaskStartMessage` also accepts words of
 * doing or a progress. `detectTaskType` and `readSign` walk ordered tables in which the first
 * match wins, so moving a row changes results.
 */
import type { ToolCallRecord } from '../types';
import type { ProjectActivity, ProjectStatus, ProjectType } from './project';
import { addressIn, extractProgress } from './wording';

type Calls = readonly Pick<ToolCallRecord, 'tool' | 'input'>[];

/**
 * Matched anywhere in a tool's name and in either case, as in the two tables below.
 */
const BROWSER_TOOLS =
  /browser|navigate|click|type|screenshot|page|scroll|fill|select|computer|puppeteer|playwright|selenium|webdriver/i;
const WRITE_TOOLS =
  /send|post|create|update|delete|submit|upload|write|publish|tweet|message|email|slack|discord/i;
const READ_ONLY_TOOLS =
  /search|lookup|get|fetch|read|find|query|list|show|check|weather|time|calculate/i;

/** Whether what the agent does, and not only what it says, is work worth following. */
export function hasTaskToolCalls(toolCalls: Calls): boolean {
  // Asked before the read-only names, so "get_message" counts as writing for its "message".
  if (toolCalls.some(({ tool }) => BROWSER_TOOLS.test(tool) || WRITE_TOOLS.test(tool))) return true;
  const [call] = toolCalls;
  // Two or more calls count whatever they are: a single "web_search" is no work, but two of them
  // are.
  if (!call || toolCalls.length > 1) return toolCalls.length > 1;
  return !READ_ONLY_TOOLS.test(call.tool) && addressIn(call.input) !== undefined;
}

/**
 * An article or a number has to follow the verb: "sending 5 invites" matches, "sending love" does
 * not.
 */
const DOING: readonly RegExp[] = [
  /(?:sending|posting|creating|updating|deleting|submitting)\s+(?:the|a|an|\d+)\b/i,
  /(?:sent|posted|created|updated|deleted|submitted)\s+(?:the|a|an|\d+)\b/i,
  /(?:successfully|completed?)\s+(?:sent|posted|created|exported)/i,
];

export function isTaskStartMessage(text: string, toolCalls: Calls): boolean {
  return (
    hasTaskToolCalls(toolCalls) ||
    DOING.some((pattern) => pattern.test(text)) ||
    extractProgress(text) !== undefined
  );
}

/**
 * "Schedule a weekly campaign" fits the first and the last row, and so is a campaign.
 */
const TASK_TYPES: readonly [ProjectType, RegExp][] = [
  ['campaign', /campaign|outreach.*\d|connection\s*request/i],
  ['research', /research|gather.*information|compile.*data/i],
  ['routine', /schedul|recurring|\b(?:daily|weekly|monthly)\b/i],
];

export function detectTaskType(text: string): ProjectType | undefined {
  return TASK_TYPES.find(([, pattern]) => pattern.test(text))?.[0];
}

interface Sign {
  activity: ProjectActivity['type'];
  /** An end is never taken from a text: "done" can be about a first step. */
  status?: ProjectStatus;
}

/**
 * Kept as one shared object because `readSign` recognises its row by identity; an equal copy in
 * the table would not be found.
 */
const UNDER_WAY: Sign = { activity: 'action', status: 'running' };
/**
 * "Starting again after an error" stops at the first row and is not taken for an error.
 */
const SIGNS: readonly [RegExp, Sign][] = [
  [
    /starting|beginning|initiating|launching|(?:let me|i'll|i will)\s+(?:start|begin)/i,
    { activity: 'info', status: 'starting' },
  ],
  [/processing|working on|handling|executing|sending|connecting|reaching/i, UNDER_WAY],
  [
    /completed|finished|\bdone\b|success|\d+\s+(?:sent|processed|completed)/i,
    { activity: 'milestone' },
  ],
  [
    /\berrors?\b|failed|couldn't|unable|problem|rate\s*limit|blocked|denied/i,
    { activity: 'error' },
  ],
  [/waiting|pausing|will\s+continue|resuming\s+in/i, { activity: 'info', status: 'waiting' }],
];

/** What a text says of how the work stands. */
export function readSign(text: string): Sign | undefined {
  // A progress counts as under way on reaching the second row: after words of starting, but ahead
  // of words of completion, failure or waiting.
  return SIGNS.find(
    ([pattern, sign]) => pattern.test(text) || (sign === UNDER_WAY && extractProgress(text)),
  )?.[1];
}
