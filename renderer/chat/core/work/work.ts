import { isOpen, type Project } from './project';

/** One piece of the agent's work, as screens show it. */
export interface Work
  extends Pick<
    Project,
    'id' | 'conversationId' | 'name' | 'type' | 'status' | 'currentAction' | 'progress'
  > {
  startedAt: Date;
  /** Absent while it is under way or paused. */
  endedAt?: Date;
  /** What happened on the way, oldest first. */
  activities: Project['activity'];
}

export function workOf(project: Project): Work {
  const { id, conversationId, name, type, status, currentAction, progress } = project;
  const isUnderWay = isOpen(project) || status === 'paused';
  return {
    id,
    conversationId,
    name,
    type,
    status,
    currentAction,
    progress,
    startedAt: project.createdAt,
    endedAt: isUnderWay ? undefined : (project.completedAt ?? project.updatedAt),
    activities: project.activity,
  };
}
