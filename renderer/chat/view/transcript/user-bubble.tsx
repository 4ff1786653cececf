/*
 * Shows a message that the user sent, with its images and time, and lets them copy it or take it
 * up again in the composer. The text is first read as a running skill: if it is one, the
 * instructions are folded behind a short command, and copying and editing use those instructions
 * instead of the whole text.
 */
import { Pencil } from 'lucide-react';
import { type RunningSkill, readRunningSkill } from '../../../../bridge/shared/running-skill';
import { type UserMessage, useChat } from '../../core';
import { focusComposer } from '../composer/focus-composer';
import { CopyButton } from '../copy-button';
import { MessageImageGrid } from '../media/message-image-grid';
import smallButton from '../small-button.module.css';
import styles from './message-block.module.css';
import { Time } from './time';

export function UserBubble({ message, text: whole }: { message: UserMessage; text: string }) {
  const { composer } = useChat();
  const skill = readRunningSkill(whole);
  // When this is empty, as it may be for a message with images alone, both the paragraph and the
  // buttons are left out.
  const text = skill?.instructions ?? whole;
  const edit = () => {
    composer.takeUp(text);
    focusComposer();
  };
  return (
    <>
      <div className={styles.bubble}>
        {skill ? <SkillRun skill={skill} /> : text && <p>{text}</p>}
        {message.attachments && <MessageImageGrid attachments={message.attachments} />}
        <Time at={message.timestamp} />
      </div>
      <div className={styles.actions}>
        {text && (
          <>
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
          </>
        )}
      </div>
    </>
  );
}

/** The short command that the user gave, with the instructions behind it folded away. */
function SkillRun({ skill }: { skill: RunningSkill }) {
  // A shortcut that is just the slash would tell nothing, so the skill's name stands in for it.
  return (
    <details className={styles.skill}>
      <summary>{skill.shortcut === '/' ? skill.name : skill.shortcut}</summary>
      <p>{skill.instructions}</p>
    </details>
  );
}
