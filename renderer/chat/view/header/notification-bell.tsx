/*
 * Shows how many notifications are unread and opens a popover that lists them. The list hands a
 * press back to `answer`, which dismisses the item and then leads on to its conversation, a
 * routine or a proposed prompt. The popover reports its own opening and closing to `open`, which
 * marks the items read on closing.
 */
import { Bell } from 'lucide-react';
import { useState } from 'react';
import { useUI } from '../../../app/ui-state';
import { IconButton, Popover } from '../../../ui';
import {
  type NotificationItem,
  type NotificationResponse,
  useChat,
  useNotifications,
} from '../../core';
import { focusComposer } from '../composer/focus-composer';
import { NotificationList } from './notification-list';
import styles from './notifications.module.css';

/** Tells how much ended while the user was elsewhere, and what it was. */
export function NotificationBell() {
  const ui = useUI();
  const { notifications, conversations, composer, runRoutine } = useChat();
  const items = useNotifications();
  const [isOpen, setIsOpen] = useState(false);
  // Counted anew at each render, so there is no second number to keep in step. With 12 unread the
  // badge says "9+", while the label tells the full 12.
  const unread = items.filter(({ read }) => !read).length;

  const answer = (
    { id, conversationId }: NotificationItem,
    { prompt, routine }: NotificationResponse,
  ) => {
    notifications.dismiss(id);
    // With nowhere to go and nothing to run or propose, the press was a plain dismissal: the
    // popover stays open for the other items.
    if (!conversationId && !prompt && !routine) return;
    if (conversationId) conversations.switchTo(conversationId);
    if (routine) void runRoutine(routine);
    if (prompt) composer.propose(prompt);
    ui.setActiveSidebarItem('chat');
    setIsOpen(false);
    focusComposer();
  };
  const open = (isOpening: boolean) => {
    setIsOpen(isOpening);
    // What is new still shows as such while the list is open for the first time.
    if (!isOpening) notifications.markAllRead();
  };
  return (
    <Popover
      label="Notifications"
      open={isOpen}
      onOpenChange={open}
      trigger={
        <IconButton
          className={styles.bell}
          label={unread > 0 ? `Notifications, ${unread} new` : 'Notifications'}
        >
          <Bell aria-hidden />
          {unread > 0 && !isOpen && (
            <span className={styles.badge} aria-hidden>
              {unread > 9 ? '9+' : unread}
            </span>
          )}
        </IconButton>
      }
    >
      <NotificationList items={items} onAnswer={answer} onDismiss={notifications.dismiss} />
    </Popover>
  );
}
