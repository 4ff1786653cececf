/*
 * Subscribes to requests to show a conversation, switches to it and brings up the chat; the
 * subscription's return value serves as the effect's cleanup.
 */
import { useEffect } from 'react';
import { useUI } from '../app/ui-state';
import { useChat } from '../chat';

/** What notifications ask of the main view. */
export function useWindowRequests(): void {
  const ui = useUI();
  const { conversations } = useChat();
  useEffect(
    () =>
      window.api.cron.onShowConversation(({ id }) => {
        conversations.switchTo(id);
        ui.setActiveSidebarItem('chat');
      }),
    [ui, conversations],
  );
}
