import { isToday } from 'date-fns';
import { accepted } from '../../app/answers';
import {
  type Conversation,
  lastUse,
  latestFirst,
  type ProjectAction,
  useChat,
  useConversations,
  useRunningConversations,
  useWork,
  type Work,
} from '../../chat';

/** Something that the agent works on, or would if the user let it. */
export type ActivityItem = Pick<
  Work,
  'id' | 'conversationId' | 'name' | 'currentAction' | 'progress'
> & {
  /** The message that asked for it. */
  requestId?: string;
  /** Nothing but an answer is being written: it can be stopped, not paused. */
  isTalk?: boolean;
};

/** The agent's work by how it stands, and the conversations that it finished with today. */
export function useActivity() {
  const work = useWork();
  const conversations = useConversations();
  const running = useRunningConversations();
  const having = (...states: Work['status'][]): ActivityItem[] =>
    work.filter(({ status }) => states.includes(status));
  const atWork = having('starting', 'running');
  const waiting = having('waiting');
  const isIn = (items: readonly ActivityItem[], id: string) =>
    items.some(({ conversationId }) => conversationId === id);
  const talks = conversations.filter(
    ({ id }) => running.has(id) && !isIn([...atWork, ...waiting], id),
  );
  const unfinished = having('needs_attention', 'paused');
  const isUnfinished = ({ id }: Conversation) => running.has(id) || isIn(unfinished, id);
  return {
    attention: having('needs_attention', 'failed'),
    running: [...atWork, ...talks.map(talkOf)],
    paused: having('paused'),
    waiting,
    doneToday: latestFirst(
      conversations.filter(
        (conversation) =>
          conversation.messageCount > 0 &&
          !isUnfinished(conversation) &&
          isToday(lastUse(conversation)),
      ),
    ),
  };
}

const talkOf = ({ id, name }: Conversation): ActivityItem => ({
  id,
  conversationId: id,
  name,
  currentAction: '',
  isTalk: true,
});

/** Does with an item what the user wants; fails when the agent refuses. */
export function useAct() {
  const { projects, stop } = useChat();
  return async ({ id, isTalk }: ActivityItem, action: ProjectAction): Promise<void> => {
    if (isTalk) return stop(id);
    await accepted(projects.act(id, action));
  };
}
