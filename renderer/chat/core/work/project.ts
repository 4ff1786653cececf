import type { AgentMessage, ToolCallRecord } from '../types';

export type ProjectStatus =
  'starting' | 'running' | 'waiting' | 'paused' | 'completed' | 'needs_attention' | 'failed';

export interface ProjectActivity {
  id: string;
  timestamp: Date;
  type: 'info' | 'action' | 'milestone' | 'error';
  content: string;
  details?: string;
  /** The tool that an action was done with. */
  tool?: string;
}

interface Step {
  name: string;
  status: 'pending' | 'running' | 'completed';
}

/** What a project holds besides, by its type. */
export type ProjectKind =
  | {
      type: 'campaign';
      channel: 'email' | 'linkedin';
      settings: { dailyLimit: number; timezone: string; pauseOnRateLimit: boolean };
      results: Record<'sent' | 'accepted' | 'replied' | 'meetings' | 'errors', number>;
      prospectCount: number;
    }
  | { type: 'research'; subject: string; steps: Step[] }
  | { type: 'routine'; steps: Step[]; runCount: number }
  | { type: 'task'; description: string; category: 'automation' | 'batch' };

export type ProjectType = ProjectKind['type'];

export interface Progress {
  current: number;
  total: number;
}

/** Work that the agent does for one request of the user's. */
export type Project = ProjectKind & {
  id: string;
  conversationId: string;
  /** The message that asked for it. */
  requestId: string;
  /** What was asked for, in the user's words. */
  request?: string;
  name: string;
  status: ProjectStatus;
  progress?: Progress;
  /** What it is at, in a few words. */
  currentAction: string;
  createdAt: Date;
  updatedAt: Date;
  /** When the agent ended it. One that the user has put aside has none. */
  completedAt?: Date;
  attachments: never[];
  activity: ProjectActivity[];
};

/** Whether the agent is still at it. */
export function isOpen({ status }: Pick<Project, 'status'>): boolean {
  return status === 'starting' || status === 'running' || status === 'waiting';
}

const MAX_ACTIVITIES = 50;
const MAX_CONTENT = 150;

/** Adds an entry, unless the last one says the same. */
export function withActivity(
  project: Project,
  { content: text, ...rest }: Pick<ProjectActivity, 'type' | 'content'>,
  now: Date,
): Project {
  const content = text.slice(0, MAX_CONTENT);
  if (project.activity.at(-1)?.content === content) return project;
  return withEntry(project, { id: crypto.randomUUID(), timestamp: now, ...rest, content });
}

/** Enters what is done with a tool. Told again as failed, the same call is an error where it began. */
export function withCall(
  project: Project,
  { tool, timestamp, failed }: Pick<ToolCallRecord, 'tool' | 'timestamp' | 'failed'>,
  description: string,
): Project {
  const content = description.slice(0, MAX_CONTENT);
  return withEntry(project, {
    id: `${timestamp} ${tool} ${content}`,
    timestamp: new Date(timestamp),
    type: failed ? 'error' : 'action',
    content,
    tool,
  });
}

function withEntry(project: Project, entry: ProjectActivity): Project {
  const index = project.activity.findIndex(({ id }) => id === entry.id);
  const activity =
    index < 0
      ? [...project.activity, entry].slice(-MAX_ACTIVITIES)
      : project.activity.with(index, entry);
  return { ...project, activity };
}

export function unfinished(project: Project): Project {
  const { completedAt: _, ...rest } = project;
  return rest as Project;
}

export const putAside = (project: Project): Project => ({
  ...unfinished(project),
  status: 'completed',
});

/** Work that is gone on with is as if it had never ended. */
export function reopened(project: Project): Project {
  return isOpen(project) ? project : { ...unfinished(project), status: 'running' };
}

/** A run that failed may begin anew by itself, say with another model. */
export function isTriedAgain({ status }: Project, run: AgentMessage): boolean {
  return status === 'needs_attention' && run.status === 'progress';
}
