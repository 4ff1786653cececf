/*
 * Edits the address of a link in the editor's text. The typed text is completed to an address,
 * then checked, and only then set; an empty one removes the link. Success closes the bar, while a
 * refusal keeps it open with a message until the text changes.
 */
import type { Editor } from '@tiptap/react';
import { type KeyboardEvent, useState } from 'react';
import { Button } from '../../ui';
import styles from './rich-text-editor.module.css';
import { isSafeAddress, linkAddress } from './sanitize';

/**
 * Filled in where there is no link yet. Applying it untouched counts as no address.
 */
const START = 'https://';

/** Takes the address of a link: of the whole one that the cursor stands in, else of the selection. */
export function LinkBar({ editor, onClose }: { editor: Editor; onClose: () => void }) {
  // Read once on opening, so a later move of the cursor doesn't replace what is being typed.
  const [text, setText] = useState<string>(() => editor.getAttributes('link').href ?? START);
  const [isRefused, setIsRefused] = useState(false);

  // Widens the selection to the whole link before a command, as otherwise only a part of it might
  // change. Also gives the focus back to the text.
  const chain = () => editor.chain().focus().extendMarkRange('link');
  const remove = () => {
    chain().unsetLink().run();
    onClose();
  };
  const apply = () => {
    const href = linkAddress(text);
    // Emptiness comes first, so clearing the field removes the link instead of being refused. A
    // false from run() means the editor didn't take the link, which is told like a refused
    // address.
    if (!href || href === START) remove();
    else if (isSafeAddress(href) && chain().setLink({ href }).run()) onClose();
    else setIsRefused(true);
  };
  const onKeyDown = (event: KeyboardEvent) => {
    // An Enter that confirms a word in an input method must not apply the link.
    if (event.nativeEvent.isComposing || !['Enter', 'Escape'].includes(event.key)) return;
    event.preventDefault();
    if (event.key === 'Enter') return apply();
    onClose();
    editor.commands.focus();
  };
  return (
    <div className={styles.link}>
      <input
        // biome-ignore lint/a11y/noAutofocus: it was asked for just now
        autoFocus
        type="url"
        aria-label="Link address"
        aria-invalid={isRefused}
        placeholder="https://example.com"
        value={text}
        onChange={(event) => {
          setText(event.target.value);
          setIsRefused(false);
        }}
        onKeyDown={onKeyDown}
      />
      <Button size="sm" variant="primary" onClick={apply}>
        Apply
      </Button>
      {editor.isActive('link') && (
        <Button size="sm" onClick={remove}>
          Remove
        </Button>
      )}
      <Button size="sm" variant="ghost" onClick={onClose}>
        Cancel
      </Button>
      {isRefused && <p role="alert">Links lead to a website (https) or an e-mail address.</p>}
    </div>
  );
}
