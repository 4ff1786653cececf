/*
 * Decides whether an agent's run amounts to a project, and keeps the project's record in step with
 * what the agent says. `createProjectFromMessage` weighs text and tool calls, settles name and
 * type, and passes them to `newProject`, where `kindOf` adds the fields that only one type has.
 * `updateProjectFromMessage` takes each later text and returns a new record, in which whatever the
 * text does not mention stays as it was.
 */
import { readRunningSkill } from '../../../../bridge/shared/running-skill';
import { workStartedBy } from '../messages/started-work';
import type { ToolCallRecord, UserMessage } from '../types';
import { detectTaskType, hasTaskToolCalls, isTaskStartMessage, readSign } from './detect';
import { type Project, type ProjectKind, type ProjectType, withActivity } from './project';
import {
  extractGoal,
  extractProgress,
  extractTaskDescription,
  firstStatement,
  nameProject,
} from './wording';

/**
 * In characters. A shorter text makes no project, even beside tool calls that count as work,
 * unless a campaign was started.
 */
const SHORTEST_TEXT = 20;

interface Run {
  id: string;
  text: string;
  toolCalls: readonly ToolCallRecord[];
}

/** The project that a run is for its user's request; nothing when it only talks. */
export function createProjectFromMessage(
  conversationId: string,
  request: UserMessage,
  { id, text, toolCalls }: Run,
  now: Date,
): Project | undefined {
  // A campaign goes on whatever becomes of the run, so it needs no words to count.
  const isSending = toolCalls.some((call) => workStartedBy(call)?.kind === 'campaign');
  const saysEnough = text.length >= SHORTEST_TEXT && isTaskStartMessage(text, toolCalls);
  if (!isSending && !saysEnough) return undefined;
  const isAtWork = isSending || hasTaskToolCalls(toolCalls);
  // The words come first; a started campaign settles the type only where no pattern fits them.
  const type = detectTaskType(text) ?? (isSending ? 'campaign' : undefined);
  if (!isAtWork && !type) return undefined;
  const skill = readRunningSkill(request.content);
  return newProject(
    { id, conversationId, requestId: request.id },
    {
      name: skill?.name ?? nameProject(request.content, text, type, toolCalls),
      type: type ?? 'task',
      text,
      action: extractTaskDescription(text, toolCalls),
      isAutomation: isAtWork,
    },
    now,
  );
}

interface Beginning {
  name: string;
  type: ProjectType;
  text: string;
  action: string;
  isAutomation: boolean;
}

export function newProject(
  ids: Pick<Project, 'id' | 'conversationId' | 'requestId'>,
  { name, type, text, action, isAutomation }: Beginning,
  now: Date,
): Project {
  // One moment is used for the record and its first activity, so their times are equal.
  return {
    ...ids,
    name,
    status: 'running',
    progress: extractProgress(text),
    currentAction: action,
    createdAt: now,
    updatedAt: now,
    attachments: [],
    activity: [
      { id: crypto.randomUUID(), timestamp: now, type: 'info', content: name, details: action },
    ],
    ...kindOf(type, name, text, isAutomation),
  };
}

/**
 * Returns the fields that depend on the type, together with the type itself, so the two cannot
 * drift apart.
 */
function kindOf(type: ProjectType, name: string, text: string, isAutomation: boolean): ProjectKind {
  switch (type) {
    case 'campaign':
      // LinkedIn is assumed unless the text mentions email. The number of prospects is the total
      // that the text's progress names, or 0 without one.
      return {
        type,
        channel: /email/i.test(text) ? 'email' : 'linkedin',
        settings: {
          dailyLimit: 50,
          timezone: Intl.DateTimeFormat().resolvedOptions().timeZone,
          pauseOnRateLimit: true,
        },
        results: { sent: 0, accepted: 0, replied: 0, meetings: 0, errors: 0 },
        prospectCount: extractProgress(text)?.total ?? 0,
      };
    case 'research':
      return {
        type,
        subject: name,
        steps: [
          { name: 'Gathering information', status: 'running' },
          { name: 'Analyzing data', status: 'pending' },
          { name: 'Compiling report', status: 'pending' },
        ],
      };
    case 'routine':
      return { type, steps: [], runCount: 0 };
    case 'task':
      return { type, description: text, category: isAutomation ? 'automation' : 'batch' };
  }
}

/** What the agent newly says about a project that it is at. */
export function updateProjectFromMessage(project: Project, text: string, now: Date): Project {
  const sign = readSign(text);
  // A copy, so the project that was passed in stays untouched. A sign may come without a status,
  // as a milestone or an error does, and then the old status stays.
  const next: Project = {
    ...project,
    status: sign?.status ?? project.status,
    progress: extractProgress(text) ?? project.progress,
    currentAction: extractGoal(text) ?? statementOf(text) ?? project.currentAction,
  };
  // Merged into a new object, so counts that the text does not name are kept, and so are those of
  // the project passed in.
  if (next.type === 'campaign') next.results = { ...next.results, ...readResults(text) };
  return sign ? withActivity(next, { type: sign.activity, content: text }, now) : next;
}

/** A step in the browser is told by the step itself. */
const STEP =
  /^(?:navigating|clicking|scrolling|typing|filling|selecting|waiting for|loading|screenshot)/i;

function statementOf(text: string): string | undefined {
  // Text such as "Clicking the button" gives nothing here, so the caller falls back to the action
  // it already had.
  return STEP.test(text.trim()) ? undefined : firstStatement(text);
}

const RESULTS = {
  sent: /(?:sent|delivered)\s*:?\s*(\d+)/i,
  accepted: /(?:accepted|connected)\s*:?\s*(\d+)/i,
  replied: /(?:replied|responses?)\s*:?\s*(\d+)/i,
  meetings: /(?:meetings?|scheduled)\s*:?\s*(\d+)/i,
};

function readResults(text: string): Partial<Record<keyof typeof RESULTS, number>> {
  const found = Object.entries(RESULTS).flatMap(([name, pattern]) => {
    // The number has to follow its word: "Sent: 12, replied 3" gives sent 12 and replied 3. The
    // count is still text at this point, so "0" passes the check and a zero is recorded.
    const count = pattern.exec(text)?.[1];
    return count ? [[name, Number(count)]] : [];
  });
  return Object.fromEntries(found);
}
