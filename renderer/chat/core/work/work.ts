import { isOpen, type Project } from './project';

/** One piece of the agent's work, as screens show it. */
export interface Work
  extends Pick<
    Project,
    | 'id'
    | 'conversationId'
    | 'requestId'
    | 'request'
    | 'name'
    | 'type'
    | 'status'
    | 'currentAction'
    | 'progress'
  > {
  startedAt: Date;
  /** Absent while it is under way or paused. */
  endedAt?: Date;
  /** When something was last heard of it. */
  updatedAt: Date;
  /** What happened on the way, oldest first. */
  activities: Project['activity'];
}

/** A project as screens show it. In a conversation at work, nothing waits, whatever the agent has said. */
export function workOf(project: Project, working: ReadonlySet<string>): Work {
  const { id, conversationId, requestId, request, name, type, currentAction, progress } = project;
  const isAtWork = project.status === 'waiting' && working.has(conversationId);
  const status = isAtWork ? 'running' : project.status;
  const isUnderWay = isOpen(project) || status === 'paused';
  return {
    id,
    conversationId,
    requestId,
    request,
    name,
    type,
    status,
    currentAction,
    progress,
    startedAt: project.createdAt,
    updatedAt: project.updatedAt,
    endedAt: isUnderWay ? undefined : (project.completedAt ?? project.updatedAt),
    activities: project.activity,
  };
}

export interface ActionHistoryEntry {
  tool: string;
  timestamp: number;
  description: string;
}

const MAX_ACTIONS = 50;
/** What reaches beyond this computer, or leaves something behind. */
const SIGNIFICANT =
  /search|send|email|linkedin|create|write|export|leads|enrich|(?:starting|pausing) the campaign/i;
/** What it did on the way there would push out what was found. */
const BROWSER_TOOL = /browser|computer|navigate|click|type|scroll/i;

/** What the agent did lately, in all conversations, newest first. */
export function actionHistory(work: readonly Work[]): ActionHistoryEntry[] {
  return work
    .flatMap(({ activities }) => activities)
    .flatMap(({ type, tool, content: description, timestamp }) =>
      tool && type === 'action' ? [{ tool, description, timestamp: timestamp.getTime() }] : [],
    )
    .filter(
      ({ tool, description }) =>
        !BROWSER_TOOL.test(tool) && SIGNIFICANT.test(`${tool} ${description.replace(/^\$.*/, '')}`),
    )
    .sort((a, b) => b.timestamp - a.timestamp)
    .slice(0, MAX_ACTIONS);
}
