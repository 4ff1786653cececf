/*
 * Takes a wish, typed or chosen from the starters, and hands it to a new conversation. Both ways
 * go through `begin`, which then empties the box and brings up the chat. Without a connection the
 * box is locked and the starters are gone.
 */
import { useState } from 'react';
import { useUI } from '../../app/ui-state';
import {
  notConnectedYet,
  Pills,
  PromptBox,
  STARTERS,
  useChat,
  useConnection,
  useFocusWhen,
} from '../../chat';
import styles from './home-view.module.css';

const INPUT_ID = 'home-input';

/** Where a day begins: say who you want to reach, and a conversation takes it from there. */
export function HomeView({ greeting, isShown }: { greeting: string; isShown: boolean }) {
  const ui = useUI();
  const { conversations, send } = useChat();
  const { status } = useConnection();
  const isConnected = status === 'connected';
  const [text, setText] = useState('');
  // Waits for the connection as well, since the box is locked until then.
  useFocusWhen(isShown && isConnected, INPUT_ID);

  const begin = (wish: string) => {
    // Blank text stops here, before a conversation is made for it.
    if (!wish.trim()) return;
    // Has to come before `send`, which isn't told which conversation the text is for.
    conversations.createTask();
    void send(wish.trim());
    setText('');
    ui.setActiveSidebarItem('chat');
  };

  return (
    <section className={styles.home} aria-label="Home">
      <h1>{greeting}</h1>
      <p>Describe who you want to reach.</p>
      <PromptBox
        id={INPUT_ID}
        label="Describe who you want to reach."
        text={text}
        placeholder={notConnectedYet(status) ?? 'Heads of sales at fintech companies in London'}
        isLocked={!isConnected}
        onChange={setText}
        onSubmit={() => begin(text)}
      />
      {isConnected && <Pills pills={STARTERS} onChoose={({ prompt }) => begin(prompt)} />}
    </section>
  );
}
