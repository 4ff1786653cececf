import { useUI } from '../app/ui-state';
import { useChat } from '../chat';

/** Asks the agent in the open conversation, or in a new one where it is busy there. */
export function useAsk(): (prompt: string) => void {
  const ui = useUI();
  const { conversations, activity } = useChat();
  return (prompt) => {
    const taskId = conversations.activeTaskId.value;
    if (taskId && activity.working.value.has(taskId)) conversations.createTask();
    ui.sendMessage(prompt);
  };
}
