/*
 * Draws the head of the chat: the name of the open conversation, which opens the switcher, and the
 * buttons beside it. The title holds up to two marks. The one before the name tells of the agent's
 * work, the one after it of unread replies in other conversations.
 */
import { Activity, ChevronDown, Search, SquarePen } from 'lucide-react';
import { useUI } from '../../app/ui-state';
import {
  focusComposer,
  NotificationBell,
  useActiveConversationId,
  useChat,
  useConnection,
  useConversations,
  useWork,
} from '../../chat';
import { ConversationSwitcher } from '../../overview';
import { IconButton } from '../../ui';
import styles from './chat-header.module.css';

interface Props {
  onSearch: () => void;
}

/** Which conversation is open, and the way to the others and to everything else. */
export function ChatHeader({ onSearch }: Props) {
  const ui = useUI();
  const { conversations } = useChat();
  const all = useConversations();
  const activeConversationId = useActiveConversationId();
  // Undefined while no conversation has the active id; the title is then drawn without a name
  // instead of failing.
  const active = all.find(({ id }) => id === activeConversationId);
  // Unread replies in the open conversation don't count, because the mark says that they are
  // elsewhere.
  const hasNews = all.some(({ id, hasUnread }) => hasUnread && id !== activeConversationId);
  // The conversation is created before the composer gets the focus, so that typing can begin at
  // once.
  const begin = () => {
    conversations.create();
    focusComposer();
  };

  return (
    <header className={styles.header}>
      <h1 className={styles.heading}>
        <ConversationSwitcher
          trigger={
            <button
              type="button"
              className={styles.title}
              aria-label={`${active?.name ?? ''} – conversations`}
            >
              <WorkDot />
              <span className={styles.current}>{active?.name}</span>
              {hasNews && (
                <span className={styles.dot} role="img" aria-label="New replies elsewhere" />
              )}
              <ChevronDown aria-hidden />
            </button>
          }
        />
      </h1>
      <div className={styles.actions}>
        <IconButton label="Search everything" onClick={onSearch}>
          <Search aria-hidden />
        </IconButton>
        <IconButton label="Activity" onClick={() => ui.showActivity(true)}>
          <Activity aria-hidden />
        </IconButton>
        <IconButton label="New conversation" onClick={begin}>
          <SquarePen aria-hidden />
        </IconButton>
        <NotificationBell />
      </div>
    </header>
  );
}

/** Whether the agent is at work somewhere, or something there went wrong. */
function WorkDot() {
  const work = useWork();
  const isConnected = useConnection().status === 'connected';
  // True as soon as one piece of work is in one of the given states.
  const has = (...states: string[]) => work.some(({ status }) => states.includes(status));
  // Outranks work that is under way: with one item running and another at `needs_attention`, the
  // label asks for attention and `data-warns` is set.
  const needsUser = has('needs_attention');
  // Without a connection nothing is shown, whatever states the work was last in.
  if (!isConnected || !(needsUser || has('running', 'starting'))) return null;
  const label = needsUser ? 'Something needs your attention' : 'At work';
  return (
    <span
      className={styles.work}
      data-warns={needsUser || undefined}
      role="img"
      aria-label={label}
    />
  );
}
