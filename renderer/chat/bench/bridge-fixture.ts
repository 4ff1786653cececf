import type { AgentMessageEvent } from '../../../bridge/agent';

/** Just enough of a main process for a transcript: it says what the bench makes it say. */
let onMessage: (event: AgentMessageEvent) => void = () => {};

export const say = (event: AgentMessageEvent) => onMessage(event);

const member = () => () => {};
const api = new Proxy(
  {
    onMessage(listener: typeof onMessage) {
      onMessage = listener;
      return () => {};
    },
    cron: {
      onConversation: member,
      onMissedRoutines: member,
      onRoutineStart: member,
      start: async () => ({ success: true }),
    },
    getRunningTasks: async () => ({ runningTaskIds: [] }),
    connect: async () => ({ success: true }),
    user: { getProfile: async () => ({ success: false, error: 'None here' }) },
  },
  { get: (known, name) => Reflect.get(known, name) ?? member },
);
Object.assign(window, { api });
