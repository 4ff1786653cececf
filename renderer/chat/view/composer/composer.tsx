/*
 * Ties the draft, the staged files, the slash menu and the state of connection and work together
 * around one `PromptBox`. Text flows from `useDraft` into the box and back through
 * `composer.setText`; keys pass through the slash menu before the box treats Enter as sending. The
 * field is locked while the agent works or the connection is missing, and placeholder, hint and
 * action button change with the same two states. Refused files and refused skills are told in
 * banners above the field.
 */
import { Square, X } from 'lucide-react';
import { useEffect } from 'react';
import { commandKeyName } from '../../../app/keys';
import { useSlashMenu } from '../../../skills';
import { Banner, Button, IconButton } from '../../../ui';
import {
  type ConnectionStatus,
  useActiveConversationId,
  useChat,
  useConnection,
  useDraft,
  useIsWorking,
  useMessageIds,
  useRefusedSkill,
  useStagedFiles,
} from '../../core';
import { ConnectButton, isTrying } from '../connect-button';
import { AttachMenu } from './attach-menu';
import { AttachmentPreviewStaging } from './attachment-preview-staging';
import attachmentStyles from './attachments.module.css';
import styles from './composer.module.css';
import { COMPOSER_INPUT_ID, focusComposer, useFocusWhen } from './focus-composer';
import { PromptBox } from './prompt-box';
import boxStyles from './prompt-box.module.css';
import { VoiceWaitlistPopover } from './voice-waitlist-popover';

/** Where the user writes to the agent, and stops it. */
export function Composer({ isShown }: { isShown: boolean }) {
  const { composer, stop } = useChat();
  const text = useDraft();
  const { staged, error } = useStagedFiles();
  const isWorking = useIsWorking();
  const { status } = useConnection();
  const isConnected = status === 'connected';
  // Enabled under the same condition that leaves the field unlocked. When its `onKeyDown` returns
  // true the box does nothing more with that key, so an Enter used by the menu doesn't send as
  // well.
  const slash = useSlashMenu({
    text,
    isEnabled: isConnected && !isWorking,
    onRun: composer.runSkill,
    // The prompt replaces the whole draft. The focus is set in the next animation frame, so the
    // cursor goes behind the new text and not the old.
    onInsert: (prompt) => {
      composer.setText(prompt);
      focusComposer();
    },
  });
  // The conversation id serves as the subject: switching conversations focuses the field again
  // even though the first argument stays true throughout.
  useFocusWhen(isShown && isConnected, COMPOSER_INPUT_ID, useActiveConversationId());
  useLostFocus(isShown, isWorking);

  return (
    <div className={styles.composer} data-demo-tour="chat-input">
      {slash.menu}
      {error && (
        <Banner tone="error" className={attachmentStyles.error}>
          {error}
        </Banner>
      )}
      <RefusedSkill />
      <PromptBox
        id={COMPOSER_INPUT_ID}
        label="Message"
        text={text}
        placeholder={placeholder(isWorking, status)}
        isLocked={!isConnected || isWorking}
        onChange={composer.setText}
        onSubmit={composer.submit}
        onKeyDown={slash.onKeyDown}
        fieldProps={slash.fieldProps}
        onPaste={(event) => {
          // Without images the event is left alone, and the browser pastes the text itself. With
          // images the default is stopped and they are staged, unless a document is already there:
          // then only a message is given and the document stays.
          const images = pastedImages(event.clipboardData);
          if (images.length === 0) return;
          event.preventDefault();
          if (staged.some(({ kind }) => kind === 'file'))
            composer.files.tell('Remove the staged file before pasting an image.');
          else composer.files.add(images);
        }}
        attached={
          staged.length > 0 && (
            <AttachmentPreviewStaging staged={staged} onRemove={composer.files.remove} />
          )
        }
        before={<AttachMenu />}
        after={!isWorking && <VoiceWaitlistPopover />}
        action={
          isWorking ? (
            <button
              type="button"
              id="msg-stop"
              className={boxStyles.stop}
              aria-label="Stop agent (Esc)"
              onClick={() => void stop()}
            >
              <Square aria-hidden />
              Stop
            </button>
          ) : undefined
        }
      />
      <Hint isWorking={isWorking} />
    </div>
  );
}

/** A skill that couldn't be run is not written anew: one press runs the same once more. */
function RefusedSkill() {
  const { composer } = useChat();
  const conversationId = useActiveConversationId();
  const skill = useRefusedSkill();
  // Dismissing needs the conversation's id, so nothing is shown without one.
  if (!conversationId || !skill) return null;
  return (
    <Banner
      tone="warning"
      className={attachmentStyles.error}
      action={
        <>
          <Button size="sm" onClick={() => composer.retrySkill(skill)}>
            Try again
          </Button>
          <IconButton label="Dismiss" onClick={() => composer.forgetSkill(conversationId)}>
            <X />
          </IconButton>
        </>
      }
    >
      “{skill.name}” wasn't run.
    </Banner>
  );
}

/** "Stop" and the suggestions go with a change of the work; the focus that they had is taken up. */
function useLostFocus(isShown: boolean, isWorking: boolean): void {
  // biome-ignore lint/correctness/useExhaustiveDependencies: the change is the reason
  useEffect(() => {
    // Browsers fall back to the body when the focused element is removed. Finding the body active
    // therefore means that no other field or button holds the focus, and taking it disturbs
    // nobody.
    if (isShown && document.activeElement === document.body) focusComposer();
  }, [isShown, isWorking]);
}

/** Cells of a spreadsheet come as text and as a picture: the text is what was meant. */
function pastedImages(clipboard: DataTransfer): File[] {
  // An empty list tells the paste handler to let the paste run its normal course. Text of nothing
  // but white space doesn't count, so a picture that comes with a blank string is still taken.
  if (clipboard.getData('text/plain').trim()) return [];
  return [...clipboard.files].filter(({ type }) => type.startsWith('image/'));
}

function placeholder(isWorking: boolean, status: ConnectionStatus): string {
  // Work is tested before the connection, so a connection lost during work still shows the line
  // about stopping.
  if (isWorking) return 'Agent is working — press Esc to stop';
  if (status === 'connected') return `Ask anything, or ${commandKeyName()}+K for commands...`;
  return isTrying(status) ? 'Connecting...' : 'Not connected';
}

/** The keys that matter now, or what keeps the user from writing. */
function Hint({ isWorking }: { isWorking: boolean }) {
  const { status, error } = useConnection();
  const isEmpty = useMessageIds().length === 0;
  // The order matters: first the cases told elsewhere, which leave an empty line, then an attempt
  // under way, and only then the button to connect. A user is thus not asked to connect while that
  // is being tried.
  if (status !== 'connected') {
    // One place tells it: an empty conversation and the notice over a full one do so themselves.
    if (isEmpty || error) return <p className={styles.hint} />;
    if (isTrying(status)) {
      return <p className={styles.hint}>The connection was lost. Trying to get it back...</p>;
    }
    return (
      <p className={styles.hint}>
        Not connected. <ConnectButton variant="link">Connect Now</ConnectButton>
      </p>
    );
  }
  return (
    <p className={styles.hint} aria-hidden>
      {isWorking ? (
        <>
          Press <kbd>Esc</kbd> to stop
        </>
      ) : (
        <>
          <kbd>↵</kbd> to send · <kbd>⇧↵</kbd> new line · <kbd>/</kbd> commands
        </>
      )}
    </p>
  );
}
