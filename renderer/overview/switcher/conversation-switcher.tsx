/*
 * Shows the conversations in a popover, where they can be sought, turned around and opened.
 * `Conversations` filters and sorts them anew on each render, cuts the list to the visible number
 * and gives the rows to `usePaletteList`, which supplies the props and key handling of the search
 * field. The search text, the direction and the visible number are local state; the conversations
 * and what is running come from the chat hooks.
 */
import { ArrowDownUp, Plus, Search } from 'lucide-react';
import { type ReactElement, useState } from 'react';
import { dateFormat } from '../../app/date-format';
import { timeAgo } from '../../app/relative-time';
import { capitalizeFirst, counted, searchFor } from '../../app/words';
import {
  type Conversation,
  focusComposer,
  hasContent,
  lastUse,
  latestFirst,
  useActiveConversationId,
  useChat,
  useConversations,
  useRunningConversations,
} from '../../chat';
import {
  Button,
  PaletteList,
  type PaletteRow,
  Popover,
  RingSpinner,
  usePaletteList,
} from '../../ui';
import { MarkedText } from '../marked-text';
import styles from './conversation-switcher.module.css';

const INITIAL_VISIBLE = 10;
const LOAD_MORE_COUNT = 10;

/** All conversations under the button that names the open one. */
export function ConversationSwitcher({ trigger }: { trigger: ReactElement }) {
  const [isOpen, setIsOpen] = useState(false);
  // Closes from inside, after a choice or a new conversation, and moves the focus on to the
  // composer. When the popover itself reports a change, `setIsOpen` runs alone and the focus is
  // not sent there.
  const close = () => {
    setIsOpen(false);
    focusComposer();
  };
  return (
    <Popover
      label="Conversations"
      align="start"
      trigger={trigger}
      open={isOpen}
      onOpenChange={setIsOpen}
    >
      <Conversations onClose={close} />
    </Popover>
  );
}

function Conversations({ onClose }: { onClose: () => void }) {
  const { conversations } = useChat();
  const activeConversationId = useActiveConversationId();
  const running = useRunningConversations();
  const [search, setSearch] = useState('');
  const [isOldestFirst, setIsOldestFirst] = useState(false);
  // Counts rows for the sorted list, not for one order: turning the list around keeps it, a new
  // search text resets it. With 23 found, 10 are shown and 13 remain; one click later it is 20 and
  // 3.
  const [visible, setVisible] = useState(INITIAL_VISIBLE);

  const found = findConversations(useConversations(), search, activeConversationId);
  // Turned around before it is cut, so "Oldest" begins with the oldest of all that was found and
  // not with the ten newest in reverse.
  const sorted = isOldestFirst ? found.toReversed() : found;
  // A single letter already filters, but it isn't marked in the names, where it would light up
  // nearly everywhere. `detail` shows the first message because the search looks there as well, so
  // a row can match without a mark in its name.
  const rows = sorted.slice(0, visible).map(
    (conversation): PaletteRow => ({
      id: conversation.id,
      label: <MarkedText text={conversation.name} marks={search.length > 1 ? [search] : []} once />,
      detail: conversation.firstUserMessage,
      isCurrent: conversation.id === activeConversationId,
      end: <Notes conversation={conversation} isRunning={running.has(conversation.id)} />,
      onChoose: () => conversations.switchTo(conversation.id),
    }),
  );
  const list = usePaletteList([{ id: 'conversations', rows }], onClose, {
    wraps: false,
    // Enter must not leave the open conversation before anything was sought.
    startsUnmarked: search.trim() === '',
  });
  // Each change of the text, "Clear" included, has to go through here: the rows are different ones
  // afterwards, so the visible number and the list's own position start over together.
  const look = (text: string) => {
    setSearch(text);
    setVisible(INITIAL_VISIBLE);
    list.restart();
  };
  // Creates first and closes second, since closing also focuses the composer, which should by then
  // belong to the new conversation.
  const begin = () => {
    conversations.create();
    onClose();
  };

  return (
    <div className={styles.switcher}>
      <header className={styles.head}>
        <div>
          <h2>Tasks</h2>
          <p role="status">{counted(found.length, 'conversation')}</p>
        </div>
        <Button size="sm" variant="ghost" onClick={() => setIsOldestFirst(!isOldestFirst)}>
          <ArrowDownUp size={13} aria-hidden />
          {isOldestFirst ? 'Oldest' : 'Newest'}
        </Button>
        <Button size="sm" variant="primary" onClick={begin}>
          <Plus size={13} aria-hidden />
          New
        </Button>
      </header>
      <search className={styles.search}>
        <Search size={15} aria-hidden />
        <input
          {...list.fieldProps}
          // biome-ignore lint/a11y/noAutofocus: whoever opens it wants to find something
          autoFocus
          aria-label="Search tasks"
          placeholder="Search tasks..."
          spellCheck={false}
          value={search}
          onChange={(event) => look(event.target.value)}
          onKeyDown={list.onKeyDown}
        />
        {search && (
          <Button size="sm" variant="link" onClick={() => look('')}>
            Clear
          </Button>
        )}
      </search>
      <PaletteList
        label="Conversations"
        className={styles.list}
        list={list}
        stacked
        empty={search ? 'No tasks found' : 'No tasks yet'}
      />
      {found.length > visible && (
        <button
          type="button"
          className={styles.more}
          onClick={() => setVisible(visible + LOAD_MORE_COUNT)}
        >
          Show more ({found.length - visible} remaining)
        </button>
      )}
      <footer className={styles.keys} aria-hidden>
        ↑↓ navigate · Enter select · Esc close
      </footer>
    </div>
  );
}

/** What has something to read, and the open one; the latest first. */
function findConversations(
  conversations: readonly Conversation[],
  search: string,
  activeConversationId: string | undefined,
): Conversation[] {
  // The matcher is built once for the text and then asked for each conversation, with its name and
  // first message. The open conversation is spared the test for content but not the search, so it
  // disappears when the text doesn't fit it.
  const isFound = searchFor(search);
  return latestFirst(
    conversations.filter(
      (conversation) =>
        (hasContent(conversation) || conversation.id === activeConversationId) &&
        isFound(conversation.name, conversation.firstUserMessage),
    ),
  );
}

function Notes({ conversation, isRunning }: { conversation: Conversation; isRunning: boolean }) {
  // One time serves three readers: the machine-readable attribute, the full date on hover and the
  // relative words on screen.
  const time = lastUse(conversation);
  return (
    <span className={styles.notes}>
      {isRunning && <RingSpinner size="sm" />}
      {conversation.hasUnread && <i role="img" aria-label="New reply" />}
      <time dateTime={time} title={dayAndTime(time)}>
        {capitalizeFirst(timeAgo(time, 7))}
      </time>
    </span>
  );
}

/**
 * Needed at render time only, when the module has long been evaluated, so it may stand below the
 * component that uses it.
 */
const dayAndTime = dateFormat({
  weekday: 'short',
  month: 'short',
  day: 'numeric',
  hour: '2-digit',
  minute: '2-digit',
});
