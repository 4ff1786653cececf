/*
 * Offers a list of commands and narrows it to those whose label contains the typed text. Two fixed
 * commands come first, then the conversations that have content, then one command for each skill.
 * The list is cut only after filtering, so this order decides what is seen when many match.
 */
import { MessageCircle, Settings, SquarePen, Zap } from 'lucide-react';
import { type ReactNode, useState } from 'react';
import { useUI } from '../app/ui-state';
import { hasContent, recentFirst, useChat, useTasks } from '../chat';
import { useSkills } from '../skills';
import { Palette } from '../ui';

interface Command {
  id: string;
  label: string;
  icon: ReactNode;
  onChoose: () => void;
}

/**
 * With nothing typed, the two fixed commands leave six places, so skills appear only if
 * conversations don't fill those.
 */
const MOST_SHOWN = 8;

/** Everything that can be done from anywhere, found by typing. */
export function CommandBar({ onClose }: { onClose: () => void }) {
  const [query, setQuery] = useState('');
  // An empty or blank query trims to '', which every label includes, so nothing is filtered out.
  const commands = useCommands()
    .filter(({ label }) => label.toLowerCase().includes(query.trim().toLowerCase()))
    .slice(0, MOST_SHOWN);
  return (
    <Palette
      label="Commands"
      placeholder="Search commands, conversations and skills"
      query={query}
      onQueryChange={setQuery}
      groups={[{ id: 'commands', rows: commands }]}
      onClose={onClose}
    />
  );
}

function useCommands(): Command[] {
  const ui = useUI();
  const { conversations } = useChat();
  const tasks = useTasks();
  const { skills = [] } = useSkills();
  // Wraps an action so that the chat is in front before it runs.
  const inChat = (action: () => void) => () => {
    ui.setActiveSidebarItem('chat');
    action();
  };
  return [
    {
      id: 'new',
      label: 'New conversation',
      icon: <SquarePen aria-hidden />,
      onChoose: inChat(() => conversations.createTask()),
    },
    {
      id: 'settings',
      label: 'Settings',
      icon: <Settings aria-hidden />,
      onChoose: ui.openSettings,
    },
    ...recentFirst(tasks.filter(hasContent)).map(({ id, name }) => ({
      id,
      label: name,
      icon: <MessageCircle aria-hidden />,
      onChoose: inChat(() => conversations.switchTask(id)),
    })),
    ...skills.map((skill) => ({
      id: `skill-${skill.id}`,
      label: `Run ${skill.name}`,
      icon: <Zap aria-hidden />,
      onChoose: () => ui.sendMessage(skill),
    })),
  ];
}
