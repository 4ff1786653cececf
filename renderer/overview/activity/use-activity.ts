import { isToday } from 'date-fns';
import {
  type ConversationTask,
  lastUse,
  latestFirst,
  type ProjectAction,
  useChat,
  useRunningTasks,
  useTasks,
  useWork,
  type Work,
} from '../../chat';

/** Something that the agent works on, or would if the user let it. */
export type ActivityItem = Pick<
  Work,
  'id' | 'conversationId' | 'requestId' | 'name' | 'currentAction' | 'progress'
> & {
  /** Nothing but an answer is being written: it can be stopped, not paused. */
  isTalk?: boolean;
};

/** The agent's work by how it stands, and the conversations that it finished with today. */
export function useActivity() {
  const work = useWork();
  const tasks = useTasks();
  const running = useRunningTasks();
  const having = (...states: Work['status'][]): ActivityItem[] =>
    work.filter(({ status }) => states.includes(status));
  const atWork = having('starting', 'running');
  const open = new Set([...atWork, ...having('waiting')].map((one) => one.conversationId));
  const talks = tasks.filter(({ id }) => running.has(id) && !open.has(id)).map(talkOf);
  return {
    attention: having('needs_attention', 'failed'),
    running: [...atWork, ...talks],
    paused: having('paused'),
    waiting: having('waiting'),
    doneToday: latestFirst(
      tasks.filter(
        (task) => task.messageCount > 0 && !running.has(task.id) && isToday(lastUse(task)),
      ),
    ),
  };
}

const talkOf = ({ id, name }: ConversationTask): ActivityItem => ({
  id,
  conversationId: id,
  requestId: '',
  name,
  currentAction: '',
  isTalk: true,
});

/** Does with an item what the user wants; fails when the agent refuses. */
export function useAct() {
  const { projects, stop } = useChat();
  return async ({ id, isTalk }: ActivityItem, action: ProjectAction): Promise<void> => {
    if (isTalk) return stop(id);
    const answer = await projects.act(id, action);
    if (!answer.success) throw new Error(answer.error);
  };
}
