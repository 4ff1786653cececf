import { MessageCircle, Search, Settings, SquarePen } from 'lucide-react';
import { Dialog as Radix } from 'radix-ui';
import { type KeyboardEvent, type ReactNode, useId, useState } from 'react';
import { useUI } from '../app/ui-state';
import { hasContent, recentFirst, useChat, useTasks } from '../chat';
import { useFocusReturn } from '../ui';
import styles from './command-bar.module.css';

interface Command {
  id: string;
  label: string;
  icon: ReactNode;
  run: () => void;
}

const MOST_SHOWN = 8;

/** Everything that can be done from anywhere, found by typing. */
export function CommandBar({ onClose }: { onClose: () => void }) {
  const [query, setQuery] = useState('');
  const [chosen, setChosen] = useState(0);
  const listId = useId();
  const focusReturn = useFocusReturn();
  const commands = useCommands()
    .filter(({ label }) => label.toLowerCase().includes(query.trim().toLowerCase()))
    .slice(0, MOST_SHOWN);

  const run = (command: Command | undefined) => {
    if (!command) return;
    onClose();
    command.run();
  };
  const onKeyDown = (event: KeyboardEvent) => {
    const step = { ArrowDown: 1, ArrowUp: -1 }[event.key];
    if (step && commands.length > 0) {
      event.preventDefault();
      setChosen((chosen + step + commands.length) % commands.length);
    } else if (event.key === 'Enter' && !event.nativeEvent.isComposing) {
      event.preventDefault();
      run(commands[chosen]);
    }
  };

  return (
    <Radix.Root open onOpenChange={onClose}>
      <Radix.Portal>
        <Radix.Overlay className={styles.overlay} />
        <Radix.Content className={styles.bar} aria-describedby={undefined} {...focusReturn}>
          <Radix.Title className={styles.title}>Commands</Radix.Title>
          <label className={styles.search}>
            <Search aria-hidden />
            <input
              role="combobox"
              aria-expanded
              aria-controls={listId}
              aria-activedescendant={commands[chosen] && `${listId}-${chosen}`}
              aria-label="Search commands and conversations"
              placeholder="Search commands and conversations"
              value={query}
              onChange={(event) => {
                setQuery(event.target.value);
                setChosen(0);
              }}
              onKeyDown={onKeyDown}
            />
          </label>
          <div id={listId} role="listbox" aria-label="Commands" className={styles.list}>
            {commands.map((command, index) => (
              <div
                key={command.id}
                id={`${listId}-${index}`}
                role="option"
                tabIndex={-1}
                aria-selected={index === chosen}
                onPointerMove={() => setChosen(index)}
                onClick={() => run(command)}
                onKeyDown={onKeyDown}
              >
                {command.icon}
                <span>{command.label}</span>
              </div>
            ))}
            {commands.length === 0 && <p>Nothing found</p>}
          </div>
        </Radix.Content>
      </Radix.Portal>
    </Radix.Root>
  );
}

function useCommands(): Command[] {
  const ui = useUI();
  const { conversations } = useChat();
  const tasks = useTasks();
  const inChat = (action: () => void) => () => {
    ui.setActiveSidebarItem('chat');
    action();
  };
  return [
    {
      id: 'new',
      label: 'New conversation',
      icon: <SquarePen aria-hidden />,
      run: inChat(() => conversations.createTask()),
    },
    { id: 'settings', label: 'Settings', icon: <Settings aria-hidden />, run: ui.openSettings },
    ...recentFirst(tasks.filter(hasContent)).map(({ id, name }) => ({
      id,
      label: name,
      icon: <MessageCircle aria-hidden />,
      run: inChat(() => conversations.switchTask(id)),
    })),
  ];
}
