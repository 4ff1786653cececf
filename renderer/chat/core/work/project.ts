import type { AgentMessage } from '../types';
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
  { content: text, ...rest }: Pick<ProjectActivity, 'type' | 'content' | 'tool'>,
  now: Date,
): Project {
  const content = text.slice(0, MAX_CONTENT);
  const last = project.activity.at(-1);
  if (last?.content === content && last.type === rest.type) return project;
  const entry = { id: crypto.randomUUID(), timestamp: now, ...rest, content };
  return { ...project, activity: [...project.activity, entry].slice(-MAX_ACTIVITIES) };
}

/** An action that has come to nothing is told as an error, where it began. */
export function withFailure(
  project: Project,
  { content, tool }: Pick<ProjectActivity, 'content' | 'tool'>,
  now: Date,
): Project {
  const begun = project.activity.findLast(
    (entry) =>
      entry.type === 'action' &&
      entry.tool === tool &&
      entry.content === content.slice(0, MAX_CONTENT),
  );
  if (!begun) return withActivity(project, { type: 'error', content, tool }, now);
  const activity = project.activity.map((entry) =>
    entry === begun ? { ...begun, type: 'error' as const } : entry,
  );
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
