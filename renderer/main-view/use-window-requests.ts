import { useEffect } from 'react';
import { useUI } from '../app/ui-state';
import { useChat } from '../chat';

/** What is asked of the main view from elsewhere: by other screens, or by a notification. */
export function useWindowRequests(): void {
  const ui = useUI();
  const { conversations } = useChat();
  useEffect(
    () =>
      window.api.cron.onShowConversation(({ id }) => {
        conversations.switchTask(id);
        ui.setActiveSidebarItem('chat');
      }),
    [ui, conversations],
  );
  useEffect(() => {
    const openMeeting = (event: Event) => {
      const { meetingId } = detailOf(event);
      if (meetingId) ui.openMeeting(meetingId);
    };
    const ask = (event: Event) => {
      const { message } = detailOf(event);
      if (message) ui.sendMessage(message);
    };
    window.addEventListener('open-meeting', openMeeting);
    window.addEventListener('ask-tindral-meeting', ask);
    return () => {
      window.removeEventListener('open-meeting', openMeeting);
      window.removeEventListener('ask-tindral-meeting', ask);
    };
  }, [ui]);
}

function detailOf(event: Event): Partial<Record<'meetingId' | 'message', string>> {
  return (event as CustomEvent).detail ?? {};
}
