/*
 * Shows the AI notes of a meeting as an overview and sections of items, with each text in an
 * editable field. No copy of the notes is kept here: an edit goes up from item to section to the
 * whole, each level building a new object around the changed part, and is seen once the parent
 * passes it back as data. The only state is which section or item was added last, so that its
 * field takes the focus, and whether a deletion is being asked about. Sections and items are known
 * by their index alone, which is why deletions have to tidy up that state.
 */
import { Plus, X } from 'lucide-react';
import { useState } from 'react';
import { Button, ConfirmDialog, IconButton } from '../../ui';
import type { AiNotes } from '../data/records';
import styles from './ai-notes-view.module.css';
import { EditableText, EditableTextarea } from './editable-text';

type Section = AiNotes['sections'][number];

interface Props {
  data: AiNotes;
  /** Gets the whole notes after each change. */
  onUpdate: (notes: AiNotes) => void;
}

/** The notes of a meeting, as an outline that is edited where it stands. */
export function AiNotesView({ data, onUpdate }: Props) {
  const { overview, sections } = data;
  /** The section that the user has added last: they write its first note next. */
  const [added, setAdded] = useState<number>();
  // Spreads the old notes first, so that the overview and whatever else they hold survive a change
  // of sections.
  const setSections = (next: Section[]) => onUpdate({ ...data, sections: next });
  return (
    <div className={styles.notes}>
      <EditableTextarea
        label="Overview"
        placeholder="Add an overview..."
        value={overview}
        onChange={(text) => onUpdate({ ...data, overview: text })}
      />
      {sections.map((section, index) => (
        <SectionView
          // biome-ignore lint/suspicious/noArrayIndexKey: sections have nothing else of their own
          key={index}
          section={section}
          isNew={index === added}
          onChange={(next) => setSections(sections.with(index, next))}
          onDelete={() => {
            // The stored index would be wrong once the list has moved: of three sections with
            // index 2 just added, deleting the first puts the new one at 1.
            setAdded(undefined);
            setSections(sections.toSpliced(index, 1));
          }}
        />
      ))}
      <Button
        variant="ghost"
        size="sm"
        onClick={() => {
          // The length before the addition is the index of the new section: with two sections it
          // is 2. The single empty item gives the user a field to write in at once.
          setAdded(sections.length);
          setSections([...sections, { title: 'New Section', items: [''] }]);
        }}
      >
        <Plus size={14} aria-hidden />
        Add section
      </Button>
    </div>
  );
}

interface SectionProps {
  section: Section;
  isNew: boolean;
  /**
   * Gets the whole section after each change; the parent puts it back at its index.
   */
  onChange: (section: Section) => void;
  onDelete: () => void;
}

/**
 * The flag isNew only seeds the state when the section is mounted, and then points at item 0. From
 * there on, the section's own additions and deletions decide.
 */
function SectionView({ section, isNew, onChange, onDelete }: SectionProps) {
  const { title, items } = section;
  /** The item that the user has added last: they write it next. */
  const [added, setAdded] = useState(isNew ? 0 : undefined);
  // Becomes true only if some item has text. A section whose items are [''] is deleted without a
  // question, as empty strings do not count.
  const [isAsking, setIsAsking] = useState(false);
  const setItems = (next: string[]) => onChange({ ...section, items: next });
  return (
    <section className={styles.section}>
      <div className={styles.title}>
        <EditableText
          label="Section title"
          value={title}
          onChange={(text) => onChange({ ...section, title: text })}
        />
        <IconButton
          label="Delete section"
          aria-label={`Delete section: ${title}`}
          onClick={() => (items.some(Boolean) ? setIsAsking(true) : onDelete())}
        >
          <X />
        </IconButton>
        <ConfirmDialog
          open={isAsking}
          danger
          title={`Delete “${title}”?`}
          confirmLabel="Delete"
          onConfirm={() => {
            // This component may outlive its section: after section 0 of two is deleted, the one
            // with key 0 goes on to show the former section 1. Left open, the dialog would ask
            // about that one.
            setIsAsking(false);
            onDelete();
          }}
          onCancel={() => setIsAsking(false)}
        >
          Its notes are deleted for good.
        </ConfirmDialog>
      </div>
      <ul>
        {items.map((item, index) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: items are texts, of which two may be equal
          <li key={index}>
            <EditableText
              label="Note"
              placeholder="Add note..."
              autoFocus={index === added}
              value={item}
              onChange={(text) => setItems(items.with(index, text))}
            />
            <IconButton
              label="Delete item"
              aria-label={`Delete item: ${item}`}
              onClick={() => {
                // As with sections, the items after this one move up, and the stored index would
                // then mean a different item.
                setAdded(undefined);
                setItems(items.toSpliced(index, 1));
              }}
            >
              <X />
            </IconButton>
          </li>
        ))}
      </ul>
      <Button
        variant="ghost"
        size="sm"
        className={styles.add}
        onClick={() => {
          // With three items this is 3, the index of the empty one appended next, whose field
          // takes the focus as it mounts.
          setAdded(items.length);
          setItems([...items, '']);
        }}
      >
        <Plus size={14} aria-hidden />
        Add item
      </Button>
    </section>
  );
}
