import Placeholder from '@tiptap/extension-placeholder';
import { EditorContent, useEditor } from '@tiptap/react';
import StarterKit from '@tiptap/starter-kit';
import { type CSSProperties, type Ref, useEffect, useImperativeHandle, useRef } from 'react';
import content from './content.module.css';
import styles from './rich-text-editor.module.css';
import { isSafeAddress, sanitize } from './sanitize';
import { Toolbar } from './toolbar';

export interface RichTextHandle {
  /** Puts a merge field at the selection. */
  insertVariable: (name: string) => void;
  focus: () => void;
}

interface Props {
  ref?: Ref<RichTextHandle>;
  /** The field's name for screen readers. */
  label: string;
  /** HTML; empty for an empty text. */
  value: string;
  onChange: (html: string) => void;
  onFocus?: () => void;
  placeholder?: string;
  /** Of the text's area, in pixels. */
  minHeight?: number;
}

const EMPTY = '<p></p>';

/** Where an e-mail is written. What it hands on is safe HTML. */
export function RichTextEditor({
  ref,
  label,
  value,
  onChange,
  onFocus,
  placeholder = '',
  minHeight = 200,
}: Props) {
  /** The owner's value that the text is the same as. */
  const known = useRef(value);
  const editor = useEditor({
    extensions: [
      StarterKit.configure({
        heading: { levels: [1, 2, 3] },
        code: false,
        codeBlock: false,
        trailingNode: false,
        link: {
          openOnClick: false,
          defaultProtocol: 'https',
          isAllowedUri: isSafeAddress,
          HTMLAttributes: { rel: 'noopener noreferrer', target: '_blank' },
        },
      }),
      Placeholder.configure({ placeholder }),
    ],
    content: value,
    editorProps: {
      attributes: { class: content.content!, role: 'textbox', 'aria-label': label },
    },
    onUpdate: ({ editor }) => {
      const html = editor.getHTML();
      known.current = html === EMPTY ? '' : sanitize(html);
      onChange(known.current);
    },
    onFocus: () => onFocus?.(),
  });

  useEffect(() => {
    // What is being typed is never overwritten.
    if (value === known.current || editor.isFocused) return;
    known.current = value;
    editor.commands.setContent(value, { emitUpdate: false });
  }, [value, editor]);
  useImperativeHandle(
    ref,
    () => ({
      insertVariable: (name) => editor.chain().focus().insertContent(`{{${name}}}`).run(),
      focus: () => editor.commands.focus(),
    }),
    [editor],
  );

  return (
    <div className={styles.editor} style={{ '--min-height': `${minHeight}px` } as CSSProperties}>
      <Toolbar editor={editor} />
      <EditorContent editor={editor} className={styles.area} />
    </div>
  );
}
