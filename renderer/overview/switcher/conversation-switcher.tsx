import { ArrowDownUp, Plus, Search } from 'lucide-react';
import { type ReactElement, useState } from 'react';
import { dateFormat } from '../../app/date-format';
import { timeAgo } from '../../app/relative-time';
import { capitalizeFirst, counted, searchFor } from '../../app/words';
import {
  type ConversationTask,
  focusComposer,
  hasContent,
  lastUse,
  latestFirst,
  useActiveTaskId,
  useChat,
  useRunningTasks,
  useTasks,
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
  const activeTaskId = useActiveTaskId();
  const running = useRunningTasks();
  const [search, setSearch] = useState('');
  const [isOldestFirst, setIsOldestFirst] = useState(false);
  const [visible, setVisible] = useState(INITIAL_VISIBLE);

  const found = findConversations(useTasks(), search, activeTaskId);
  const sorted = isOldestFirst ? found.toReversed() : found;
  const rows = sorted.slice(0, visible).map(
    (task): PaletteRow => ({
      id: task.id,
      label: <MarkedText text={task.name} marks={search.length > 1 ? [search] : []} once />,
      detail: task.firstUserMessage,
      isCurrent: task.id === activeTaskId,
      end: <Notes task={task} isRunning={running.has(task.id)} />,
      onChoose: () => conversations.switchTask(task.id),
    }),
  );
  const list = usePaletteList([{ id: 'conversations', rows }], onClose, {
    wraps: false,
    // Enter must not leave the open conversation before anything was sought.
    startsUnmarked: search.trim() === '',
  });
  const look = (text: string) => {
    setSearch(text);
    setVisible(INITIAL_VISIBLE);
    list.restart();
  };
  const begin = () => {
    conversations.createTask();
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
  tasks: readonly ConversationTask[],
  search: string,
  activeTaskId: string | undefined,
): ConversationTask[] {
  const isFound = searchFor(search);
  return latestFirst(
    tasks.filter(
      (task) =>
        (hasContent(task) || task.id === activeTaskId) && isFound(task.name, task.firstUserMessage),
    ),
  );
}

function Notes({ task, isRunning }: { task: ConversationTask; isRunning: boolean }) {
  const time = lastUse(task);
  return (
    <span className={styles.notes}>
      {isRunning && <RingSpinner size="sm" />}
      {task.hasUnread && <i role="img" aria-label="New reply" />}
      <time dateTime={time} title={dayAndTime(time)}>
        {capitalizeFirst(timeAgo(time, 7))}
      </time>
    </span>
  );
}

const dayAndTime = dateFormat({
  weekday: 'short',
  month: 'short',
  day: 'numeric',
  hour: '2-digit',
  minute: '2-digit',
});
