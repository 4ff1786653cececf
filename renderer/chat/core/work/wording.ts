/*
 * Finds short wordings for a project in free text and tool calls: its name, its description and
 * how far it is. Goals, platforms and progress are sought with ordered lists of patterns, so the
 * order of a list decides when several fit. `nameProject` starts from the request and falls back
 * to `extractTaskName`, which tries a goal, counted things, progress, the tools and at last a
 * fixed name. Nothing is kept between calls.
 */
import { capitalizeFirst } from '../../../app/words';
import type { ToolCallRecord } from '../types';
import type { Progress, ProjectType } from './project';

type Calls = readonly Pick<ToolCallRecord, 'tool' | 'input'>[];

const MAX_GOAL = 50;
const MAX_NAME = 60;
const MAX_ACTION = 100;
/** A request can be a whole letter: what it is about stands at its beginning. */
const MAX_SEARCHED = 1_000;

/** What a request or a reply is after; the first pattern that fits. */
const GOALS: readonly [RegExp, string][] = [
  [
    /\b(?:find|search\s+for|look\s+for|locate|identify|discover)\s+(.{5,60}?)(?:\s+on\s+\w+|\s+at\s+\w+|\s+in\s+\w+|\s+using\s+|[.,!?\n]|$)/i,
    'Find ',
  ],
  [
    /\b(?:research|analyze|investigate|explore|study)\s+(.{5,50}?)(?:\s+on\s+|\s+at\s+|[.,!?\n]|$)/i,
    'Research ',
  ],
  [
    /\b(?:get|gather|collect|compile)\s+(?:information\s+(?:on|about)\s+)?(.{5,50}?)(?:\s+from\s+|\s+on\s+|[.,!?\n]|$)/i,
    'Gather ',
  ],
  [/\b(?:send|deliver)\s+(.{5,40}?)(?:\s+to\s+.{3,20})?(?:[.,!?\n]|$)/i, 'Send '],
  [/\b(?:connect\s+with|reach\s+out\s+to|contact)\s+(.{5,50}?)(?:[.,!?\n]|$)/i, 'Connect with '],
  [
    /\b(?:help\s+(?:me|you)\s+(?:to\s+)?|i\s+need\s+to\s+|i\s+want\s+to\s+|please\s+)(.{5,50}?)(?:[.,!?\n]|$)/i,
    '',
  ],
  [/\b(?:create|build|make|generate)\s+(.{5,40}?)(?:\s+for\s+|\s+with\s+|[.,!?\n]|$)/i, 'Create '],
  [/\b(?:export|download)\s+(.{5,40}?)(?:\s+from\s+|\s+to\s+|[.,!?\n]|$)/i, 'Export '],
  [/\b(?:check|verify|review|audit)\s+(.{5,40}?)(?:[.,!?\n]|$)/i, 'Review '],
];

/**
 * The order of `GOALS` counts, not the place in the text: "Create a list and find designers in
 * Berlin" gives "Find designers", because the pattern with "find" is tried first.
 */
export function extractGoal(text: string): string | undefined {
  const searched = text.slice(0, MAX_SEARCHED);
  for (const [pattern, lead] of GOALS) {
    const what = pattern.exec(searched)?.[1]?.trim();
    // An empty lead means that the caught words bring their own verb, so they only need a capital.
    if (what) return cleanGoal(lead ? lead + what : capitalizeFirst(what));
  }
  return undefined;
}

function cleanGoal(goal: string): string {
  // The article goes only from the very start. A goal with a lead word keeps it, as in "Find the
  // best offers".
  const clean = goal
    .replace(/^(?:the|a|an|some|any)\s+/i, '')
    .replace(/\s+/g, ' ')
    .replace(/[.,;:!?]+$/, '')
    .trim();
  return cutAtWord(clean, MAX_GOAL);
}

function cutAtWord(text: string, length: number): string {
  // One character more than allowed is taken, to see whether a word ends right at the limit.
  // "alpha beta gamma" cut to 10 keeps "alpha beta", cut to 9 only "alpha". A single long word has
  // no blank to cut at, so the last `slice` cuts it hard.
  return text.length <= length
    ? text
    : text
        .slice(0, length + 1)
        .replace(/\s+\S*$/, '')
        .slice(0, length);
}

/** By address first, since that can't be mistaken, then by what is said. */
const PLATFORMS: readonly [name: string, address: RegExp | undefined, words: RegExp][] = [
  ['LinkedIn', /\blinkedin\.com/i, /linkedin/i],
  ['Gmail', /\b(?:gmail|mail\.google)\.com/i, /gmail|google\s*mail/i],
  ['Salesforce', /\bsalesforce\.com/i, /salesforce/i],
  ['Twitter', /\b(?:twitter|(?<![\w.-])x)\.com/i, /twitter|\btweet/i],
  ['Facebook', /\bfacebook\.com/i, /facebook/i],
  ['Instagram', /\binstagram\.com/i, /instagram/i],
  ['Slack', undefined, /\bslack\b/i],
  ['Discord', undefined, /\bdiscord\b/i],
];

export function detectPlatform(text: string, toolCalls: Calls = []): string | undefined {
  // An address that the agent works with outweighs any mention in the text. Slack and Discord have
  // no address pattern and are found by words alone.
  for (const { input } of toolCalls) {
    const address = addressIn(input);
    const found = address && PLATFORMS.find(([, pattern]) => pattern?.test(address));
    if (found) return found[0];
  }
  // With several platforms in the text, the list decides: "Slack and Gmail" gives Gmail.
  return PLATFORMS.find(([, , words]) => words.test(text.slice(0, MAX_SEARCHED)))?.[0];
}

/** A tool's input as far as it is needed here. */
export function addressIn(input: unknown): string | undefined {
  if (!input || typeof input !== 'object') return undefined;
  // Only direct string values are looked at, not nested ones. The whole value comes back, cut to
  // its beginning, not just the address within it.
  return Object.values(input)
    .filter((value) => typeof value === 'string')
    .map((value) => value.slice(0, MAX_SEARCHED))
    .find((value) => /https?:\/\/|\.com|\.org|\.io/i.test(value));
}

/** What says nothing of the work: the answer to a question, or thanks. */
const ACKNOWLEDGEMENT =
  /^(?:ok|okay|sure|got it|yes|no|yeah|yep|nope|thanks|thank you|cool|nice|good|great|alright|hmm|right)\b/i;

/**
 * Only the beginning counts, so "Okay, now find designers" is one too. Leading blanks prevent a
 * match, so trim first.
 */
export const isAcknowledgement = (text: string): boolean => ACKNOWLEDGEMENT.test(text);

/** Names a project after what the user asked for, or else after what the agent is seen doing. */
export function nameProject(
  request: string,
  text: string,
  type: ProjectType | undefined,
  toolCalls: Calls,
): string {
  const asked = request.trim();
  const isUsable = asked.length >= 10 && /\s/.test(asked) && !isAcknowledgement(asked);
  if (!isUsable) return extractTaskName(text, type, toolCalls);

  const goal = extractGoal(asked);
  // The platform the agent is seen using goes before the one the user named.
  if (goal) return onPlatform(goal, detectPlatform(text, toolCalls) ?? detectPlatform(asked));
  const [firstLine = ''] = asked.split('\n');
  const plain = firstLine
    .replace(/^(?:hey|hi|hello|please|can you|could you|i want you to|i need you to)\s+/i, '')
    .replace(/[.!?]+$/, '')
    .trim();
  if (plain.length < 10) return extractTaskName(text, type, toolCalls);
  // The three characters less leave room for the dots, so the name stays within `MAX_NAME`.
  return capitalizeFirst(plain.length > MAX_NAME ? `${cutAtWord(plain, MAX_NAME - 3)}...` : plain);
}

const NAMES: Record<ProjectType, string> = {
  campaign: 'Outreach campaign',
  research: 'Research task',
  routine: 'Scheduled routine',
  task: 'Automation task',
};
const COUNTED = /(\d+)\s*(connection|request|message|email|lead|prospect|people|contact|item)s?\b/i;

export function extractTaskName(
  text: string,
  type: ProjectType | undefined,
  toolCalls: Calls,
): string {
  const platform = detectPlatform(text, toolCalls);
  const goal = extractGoal(text);
  if (goal) return onPlatform(goal, platform);
  // The singular is caught without its "s", which is added again below: "Sent 20 emails" yields
  // "20" and "email", and becomes "Send 20 emails".
  const [, number, thing = ''] = COUNTED.exec(text) ?? [];
  if (number) {
    const things = thing.toLowerCase() === 'people' ? 'people' : `${thing.toLowerCase()}s`;
    const verb = /\bsen[dt]/i.test(text) ? 'Send' : 'Process';
    return onPlatform(`${verb} ${number} ${things}`, platform);
  }
  const progress = extractProgress(text);
  if (progress) return onPlatform(`Batch task (${progress.total} items)`, platform);
  return nameByTools(toolCalls, platform) ?? onPlatform(type ? NAMES[type] : 'Task', platform);
}

function nameByTools(toolCalls: Calls, platform: string | undefined): string | undefined {
  // Any call counts, wherever it stands. The order of the checks decides, so one search among many
  // clicks makes it a search.
  const uses = (words: RegExp) => toolCalls.some(({ tool }) => words.test(tool));
  if (uses(/search|lookup|find/i)) return platform ? `Search on ${platform}` : 'Search task';
  if (uses(/send|post|message/i)) return onPlatform('Send messages', platform);
  if (uses(/export/i)) return 'Export data';
  if (uses(/navigate|browser|click/i)) return `${platform ?? 'Browser'} task`;
  return undefined;
}

function onPlatform(name: string, platform: string | undefined): string {
  // Keeps a name such as "Send LinkedIn messages" from naming the platform twice.
  const isNamed = platform && name.toLowerCase().includes(platform.toLowerCase());
  return platform && !isNamed ? `${name} on ${platform}` : name;
}

const PROGRESS: readonly RegExp[] = [
  // Not within a date.
  /(?<![\d/])(\d+)\s*(?:of|out of|\/)\s*(\d+)(?![\d/])/gi,
  /(?:sent|processed)\s+(\d+).{0,80}?(?:of|total[:\s]+)(\d+)/gi,
  /(\d+)\s*(?:connections?|requests?|messages?).{0,80}?(?:of|total[:\s]+)(\d+)/gi,
];

/** How far the work is by a text's latest word. */
export function extractProgress(text: string): Progress | undefined {
  for (const pattern of PROGRESS) {
    // The last sensible pair of a pattern wins: "3 of 10 done, now 5 of 10" gives 5 of 10, while
    // "12 of 10" is passed over. Later patterns are tried only when this one has no such pair.
    // `matchAll` works on a copy of the pattern, so the shared `g` patterns carry no position into
    // the next call.
    const found = [...text.matchAll(pattern)]
      .map(([, current, total]) => ({ current: Number(current), total: Number(total) }))
      .findLast(({ current, total }) => total > 0 && current <= total);
    if (found) return found;
  }
  return undefined;
}

const ANNOUNCEMENT = /^(?:i'll|let me|i will|i'm going|okay|sure|alright|now i)\b/i;

export function extractTaskDescription(text: string, toolCalls: Calls): string {
  const progress = extractProgress(text);
  const tools = [...new Set(toolCalls.map(({ tool }) => tool).filter(Boolean))];
  // Without tools the second part is 0, which `filter(Boolean)` drops along with the missing ones.
  const parts = [
    progress && `Progress: ${progress.current} of ${progress.total}`,
    tools.length > 3 ? `Using ${tools.length} tools` : tools.length && `Using: ${tools.join(', ')}`,
    firstStatement(text),
  ];
  return parts.filter(Boolean).join(' • ') || 'Task in progress';
}

/** The first sentence that says something, and doesn't only announce it. */
export function firstStatement(text: string): string | undefined {
  // A mark ends a sentence only before a blank or the end, so "example.com" stays whole. From "Let
  // me look. Found 12 designers." comes "Found 12 designers".
  return text
    .split(/[.!?\n]+(?:\s|$)|\n+/)
    .map((sentence) => sentence.trim())
    .find((sentence) => sentence.length > 10 && !ANNOUNCEMENT.test(sentence))
    ?.slice(0, MAX_ACTION);
}
