/*
 * Renders the formatting bar of a rich text editor from a table of tools. Each tool pairs a step
 * on a tiptap command chain with an optional test of the selection. The bar gathers the titles of
 * the tools whose test holds, and a button shows as pressed when its title is among them. A press
 * starts a chain that focuses the editor, lets the tool add its step and then runs it. Link stands
 * outside the table: its button opens a bar below instead of running a command.
 */
import { type Editor, useEditorState } from '@tiptap/react';
import {
  Bold,
  Heading1,
  Heading2,
  Heading3,
  Italic,
  Link,
  List,
  ListOrdered,
  type LucideIcon,
  Minus,
  Quote,
  RemoveFormatting,
  Strikethrough,
  Underline,
} from 'lucide-react';
import { Toolbar as Controls } from 'radix-ui';
import { useState } from 'react';
import { LinkBar } from './link-bar';
import styles from './rich-text-editor.module.css';

type Chain = ReturnType<Editor['chain']>;

interface Tool {
  /**
   * Doubles as React key and as the entry in the list of active tools, so no two tools may share
   * one, nor may a tool be called "Link".
   */
  title: string;
  icon: LucideIcon;
  /**
   * Adds its steps and returns the chain unrun; the button runs it once at the end.
   */
  run: (chain: Chain) => Chain;
  /** Whether the selection is of this kind. */
  isActive?: (editor: Editor) => boolean;
}

const mark = (title: string, icon: LucideIcon, name: string): Tool => ({
  title,
  icon,
  run: (chain) => chain.toggleMark(name),
  isActive: (editor) => editor.isActive(name),
});

/**
 * The level is part of the test, so in a second-level heading only "Heading 2" is pressed.
 */
const heading = (level: 1 | 2 | 3, icon: LucideIcon): Tool => ({
  title: `Heading ${level}`,
  icon,
  run: (chain) => chain.toggleHeading({ level }),
  isActive: (editor) => editor.isActive('heading', { level }),
});

/**
 * The first title of a group is also the key of its span, so no group may be empty.
 */
const GROUPS: Tool[][] = [
  [
    mark('Bold', Bold, 'bold'),
    mark('Italic', Italic, 'italic'),
    mark('Underline', Underline, 'underline'),
    mark('Strikethrough', Strikethrough, 'strike'),
  ],
  [heading(1, Heading1), heading(2, Heading2), heading(3, Heading3)],
  [
    {
      title: 'Bulleted list',
      icon: List,
      run: (chain) => chain.toggleBulletList(),
      isActive: (editor) => editor.isActive('bulletList'),
    },
    {
      title: 'Numbered list',
      icon: ListOrdered,
      run: (chain) => chain.toggleOrderedList(),
      isActive: (editor) => editor.isActive('orderedList'),
    },
    {
      title: 'Quote',
      icon: Quote,
      run: (chain) => chain.toggleBlockquote(),
      isActive: (editor) => editor.isActive('blockquote'),
    },
    { title: 'Horizontal rule', icon: Minus, run: (chain) => chain.setHorizontalRule() },
  ],
];

const CLEAR: Tool = {
  title: 'Clear formatting',
  icon: RemoveFormatting,
  // Both steps are needed: the first strips inline marks, the second turns blocks into plain
  // paragraphs. A bold heading would otherwise stay a heading or stay bold.
  run: (chain) => chain.unsetAllMarks().clearNodes(),
};

export function Toolbar({ editor }: { editor: Editor }) {
  const [isLinking, setIsLinking] = useState(false);
  const active = useEditorState({
    editor,
    // With the caret in a bold word of a bulleted list this gives ['Bold', 'Bulleted list']. A
    // tool without a test is never in it.
    selector: () =>
      GROUPS.flat()
        .filter((tool) => tool.isActive?.(editor))
        .map(({ title }) => title)
        .concat(editor.isActive('link') ? 'Link' : []),
  });
  // The spread comes first so that the boolean isActive replaces the tool's function of the same
  // name.
  const button = (tool: Tool) => (
    <ToolButton
      key={tool.title}
      {...tool}
      isActive={active.includes(tool.title)}
      onPress={() => tool.run(editor.chain().focus()).run()}
    />
  );
  return (
    <>
      <Controls.Root className={styles.toolbar} aria-label="Formatting">
        {GROUPS.map((tools) => (
          <span key={tools[0]!.title}>{tools.map(button)}</span>
        ))}
        <span>
          <ToolButton
            title="Link"
            icon={Link}
            isActive={active.includes('Link')}
            onPress={() => setIsLinking(true)}
          />
          {button(CLEAR)}
        </span>
      </Controls.Root>
      {isLinking && <LinkBar editor={editor} onClose={() => setIsLinking(false)} />}
    </>
  );
}

interface ButtonProps {
  title: string;
  icon: LucideIcon;
  isActive: boolean;
  onPress: () => void;
}

function ToolButton({ title, icon: Icon, isActive, onPress }: ButtonProps) {
  return (
    <Controls.Button
      title={title}
      aria-label={title}
      aria-pressed={isActive}
      // The text keeps its focus and selection.
      onMouseDown={(event) => event.preventDefault()}
      onClick={onPress}
    >
      <Icon size={15} aria-hidden />
    </Controls.Button>
  );
}
