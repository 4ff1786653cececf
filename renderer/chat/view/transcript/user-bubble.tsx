import { Pencil } from 'lucide-react';
import { type UserMessage, useChat } from '../../core';
import { focusComposer } from '../composer/focus-composer';
import { CopyButton } from '../copy-button';
import smallButton from '../small-button.module.css';
import styles from './message-block.module.css';
import { Time } from './time';

export function UserBubble({ message, text }: { message: UserMessage; text: string }) {
  const { composer } = useChat();
  const edit = () => {
    composer.setText(text);
    focusComposer();
  };
  return (
    <>
      <div className={styles.bubble}>
        <p>{text}</p>
        <Time at={message.timestamp} />
      </div>
      <div className={styles.actions}>
        <CopyButton text={text} label="Copy message" />
        <button
          type="button"
          className={smallButton.button}
          aria-label="Edit message"
          onClick={edit}
        >
          <Pencil aria-hidden />
          Edit
        </button>
      </div>
    </>
  );
}
