/*
 * Gathers what the user can do into five groups of rows for the `Palette` and narrows them as the
 * query changes. The query lives in `CommandBar`. Each group has a hook that turns its source into
 * `CommandItem`s, and `rowOf` turns those into palette rows whose `onChoose` is the item's action.
 * Four groups are filtered here by `matches`, while messages arrive already searched.
 */
import {
  Clock,
  FileSearch,
  Globe,
  Mail,
  MessageCircle,
  Monitor,
  Plus,
  Search,
  Settings,
  TextAlignStart,
} from 'lucide-react';
import { type ReactNode, useState } from 'react';
import { commandKey } from '../../app/keys';
import { useUI, useUIState } from '../../app/ui-state';
import {
  type Conversation,
  DEFAULT_NAME,
  hasContent,
  latestFirst,
  useActiveConversationId,
  useChat,
  useConversations,
} from '../../chat';
import { useRoutines } from '../../routines';
import { Palette, type PaletteRow } from '../../ui';
import { type CommandItem, matches } from './commands';
import { useConversationSearch } from './use-conversation-search';

/**
 * These limits apply to what was found, not to what is searched: a match far down the list of
 * conversations can still show up.
 */
const MAX_CONVERSATIONS = 8;
const MAX_MESSAGES = 5;
const MAX_JOBS = 6;
/**
 * Characters taken from a first message that stands in for a title. A real name is not cut.
 */
const MAX_LABEL = 60;

/** Everything that can be done from anywhere, found by typing. */
export function CommandBar({ onClose }: { onClose: () => void }) {
  const [query, setQuery] = useState('');
  // Filtering comes before the cut, so `most` counts matches. An empty query matches each item,
  // and the bar then opens with the quick actions, the commands, up to eight conversations and up
  // to six jobs.
  const section = (id: string, label: string, items: CommandItem[], most = items.length) => {
    const found = items.filter((item) => matches(item, query)).slice(0, most);
    return { id, label, rows: found.map(rowOf) };
  };
  // The hooks are called right in this list, so they must run unconditionally and in the same
  // order on each render. Messages bypass `section`: their search has applied the query and the
  // limit, and a second filter could drop a snippet that lacks some word of the query.
  const groups = [
    section('action', 'Quick Actions', useQuickActions()),
    section('command', 'Commands', useCommands()),
    section('task', 'Conversations', useConversationItems(), MAX_CONVERSATIONS),
    { id: 'message', label: 'Messages', rows: useMessageItems(query).map(rowOf) },
    section('job', 'Cron Jobs', useJobItems(), MAX_JOBS),
  ];
  return (
    <Palette
      label="Commands"
      placeholder="Type a command or search..."
      query={query}
      onQueryChange={setQuery}
      groups={groups}
      empty="No results"
      onClose={onClose}
    />
  );
}

/**
 * An item without a shortcut leaves `end` undefined, so no empty key cap is drawn.
 */
const rowOf = ({ id, label, subtitle, icon, shortcut, isCurrent, action }: CommandItem) =>
  ({
    id,
    label,
    detail: subtitle,
    icon,
    isCurrent,
    end: shortcut && <kbd>{shortcut}</kbd>,
    onChoose: action,
  }) satisfies PaletteRow;

function useQuickActions(): CommandItem[] {
  const { sendMessage: ask } = useUI();
  // Label and subtitle are both searched, so "emails" finds "Draft a message" through its
  // subtitle. The prompt is not searched.
  const item = (id: string, label: string, subtitle: string, icon: ReactNode, prompt: string) => ({
    id,
    label,
    subtitle,
    icon,
    action: () => ask(prompt),
  });
  return [
    item(
      'research',
      'Research something',
      'Web search and analysis',
      <Search aria-hidden />,
      'Research a topic and summarize what you find',
    ),
    item(
      'browse',
      'Browse the web',
      'Open and navigate websites',
      <Globe aria-hidden />,
      'Open a website and help me navigate it',
    ),
    item(
      'draft',
      'Draft a message',
      'Compose emails or messages',
      <Mail aria-hidden />,
      'Help me draft a message',
    ),
    item(
      'automate',
      'Automate a task',
      'Create scheduled automation',
      <Monitor aria-hidden />,
      'Help me automate a repetitive task',
    ),
  ];
}

function useCommands(): CommandItem[] {
  const ui = useUI();
  const { isActivityOpen } = useUIState();
  const { conversations } = useChat();
  return [
    {
      id: 'settings',
      label: 'Settings',
      subtitle: 'Connections, preferences',
      icon: <Settings aria-hidden />,
      action: ui.openSettings,
    },
    {
      id: 'new-conv',
      label: 'New conversation',
      icon: <Plus aria-hidden />,
      // Making the conversation is one step and showing the chat another: the bar can be opened
      // while a different sidebar item is active.
      action: () => {
        conversations.create();
        ui.setActiveSidebarItem('chat');
      },
    },
    {
      id: 'sidebar',
      label: 'Toggle sidebar',
      icon: <TextAlignStart aria-hidden />,
      shortcut: `${commandKey()}\\`,
      // `showActivity` is given the wanted state, so the toggle is made here by negating the state
      // of the current render.
      action: () => ui.showActivity(!isActivityOpen),
    },
  ];
}

function useConversationItems(): CommandItem[] {
  const ui = useUI();
  const { conversations } = useChat();
  const activeConversationId = useActiveConversationId();
  // `section` keeps the first eight matches, so the order set here decides which conversations
  // survive the cut.
  return latestFirst(useConversations().filter(hasContent)).map((conversation) => ({
    id: `task-${conversation.id}`,
    label: titleOf(conversation),
    subtitle:
      conversation.lastMessageAt && new Date(conversation.lastMessageAt).toLocaleDateString(),
    icon: <MessageCircle aria-hidden />,
    isCurrent: conversation.id === activeConversationId,
    action: () => {
      conversations.switchTo(conversation.id);
      ui.setActiveSidebarItem('chat');
    },
  }));
}

/** One that has no title yet is known by how it began. */
function titleOf({ id, name, firstUserMessage }: Conversation): string {
  // With the default name, the first 60 characters of the first message are used. If there is no
  // such message the default name stays, and an empty name falls back to the id.
  return (name === DEFAULT_NAME && firstUserMessage?.slice(0, MAX_LABEL)) || name || id;
}

function useMessageItems(query: string): CommandItem[] {
  const ui = useUI();
  const { showMessage } = useChat();
  // Results come in later through state, so the rows of the previous query stay until the new
  // search has ended. A query shorter than two characters gives an empty list.
  return useConversationSearch(query, MAX_MESSAGES).map(
    ({ conversationId, conversationName, messageId, snippet }) => ({
      id: `msg-${conversationId}-${messageId}`,
      label: snippet,
      subtitle: `in ${conversationName}`,
      icon: <FileSearch aria-hidden />,
      action: () => {
        showMessage(conversationId, messageId);
        ui.setActiveSidebarItem('chat');
      },
    }),
  );
}

function useJobItems(): CommandItem[] {
  const ui = useUI();
  const { runRoutine } = useChat();
  // Until the routines have loaded there is no data, and the group is simply empty.
  const { routines = [] } = useRoutines().data ?? {};
  return routines
    .filter(({ enabled }) => enabled)
    .map((routine) => ({
      id: `cron-${routine.id}`,
      label: routine.name,
      subtitle: routine.description,
      icon: <Clock aria-hidden />,
      // The chat is opened at once, without waiting for the outcome of the run.
      action: () => {
        void runRoutine(routine);
        ui.setActiveSidebarItem('chat');
      },
    }));
}
