/*
 * Shows how a search was understood and lets the user reword or remove criteria before it starts.
 * The whole editing state is one `Criteria` value: the list plus the criterion whose text is being
 * typed. Each action replaces that value through the functions of the criteria module, which save
 * an open edit first, so typed words survive a click on another row, on a remove button or on
 * Generate. The row count and the request belong to the parent, which gets the final texts through
 * `onConfirm`.
 */
import { ArrowLeft, X } from 'lucide-react';
import { type KeyboardEvent, type ReactNode, useEffect, useRef, useState } from 'react';
import type { DatasetType } from '../../../bridge/datasets';
import { Banner, Button, IconButton } from '../../ui';
import type { DatasetPreview } from '../data/records';
import { RowCountPicker } from '../row-count-picker';
import { type Criterion, edit, remove, saveEdit, startCriteria } from './criteria';
import { entityNoun } from './entity-noun';
import styles from './preview-confirm.module.css';

interface Props {
  query: string;
  tableType: DatasetType;
  customDescription: string;
  rowCount: number;
  preview: DatasetPreview;
  /**
   * While it is true, Back, the rows, their remove buttons and the row count are out of use, so
   * what is shown stays what was sent.
   */
  generating: boolean;
  error: string | null;
  onRowCountChange: (count: number) => void;
  onBack: () => void;
  /**
   * Gets the texts in list order, with an open edit saved. The list may be empty.
   */
  onConfirm: (criteria: string[]) => void;
}

/** How the search was understood, to be put right before it starts. */
export function DatasetPreviewConfirm({
  query,
  tableType,
  customDescription,
  rowCount,
  preview,
  generating,
  error,
  onRowCountChange,
  onBack,
  onConfirm,
}: Props) {
  // The preview is read only on mount. From then on the list here is the one that counts, and ids
  // are the places in the original list: after the first of three is removed, the others still
  // have ids 1 and 2.
  const [criteria, setCriteria] = useState(() => startCriteria(preview.criteria));
  const { list, edited } = criteria;
  const rows = useRef<HTMLOListElement>(null);
  // The effect below depends on the id and not on `edited`, which is a new object after each key
  // press.
  const editedId = edited?.id;
  useEffect(() => {
    if (editedId === undefined) return;
    // Runs when the edit ends or moves to another row, after the field has left the page.
    return () => {
      // Focus falls to the body when the focused field is removed. Only then is it given back to
      // the row's button, so that keyboard users keep their place; focus that is already elsewhere
      // stays there. A criterion that was dropped has no button, and nothing happens.
      if (document.activeElement !== document.body) return;
      rows.current?.querySelector<HTMLElement>(`[data-id="${editedId}"]`)?.focus();
    };
  }, [editedId]);

  const confirm = () => {
    // Setting state does not change `criteria` within this call, so the saved value is kept in a
    // variable and used for both the page and the parent.
    const saved = saveEdit(criteria);
    setCriteria(saved);
    onConfirm(saved.list.map(({ text }) => text));
  };
  return (
    <section className={styles.confirm} aria-label="Search preview">
      <Button variant="ghost" size="sm" disabled={generating} onClick={onBack}>
        <ArrowLeft size={14} aria-hidden />
        Back
      </Button>
      <header>
        <p>Finding {entityNoun(tableType, customDescription)} matching</p>
        <h1>"{query}"</h1>
      </header>

      <Section
        title="Search criteria"
        hint={!generating && list.length > 0 ? 'Click any criterion to edit' : undefined}
      >
        {list.length === 0 && <p className={styles.none}>No criteria defined.</p>}
        <ol className={styles.criteria} ref={rows}>
          {list.map((criterion) => (
            <li key={criterion.id} className={styles.criterion}>
              {criterion.id === edited?.id ? (
                <CriterionField
                  criterion={edited}
                  onChange={(next) => setCriteria({ list, edited: next })}
                  onSave={() => setCriteria(saveEdit)}
                  onCancel={() => setCriteria({ list, edited: null })}
                />
              ) : (
                <>
                  <button
                    type="button"
                    data-id={criterion.id}
                    disabled={generating}
                    onClick={() => setCriteria(edit(criteria, criterion.id))}
                  >
                    {criterion.text}
                  </button>
                  {!generating && (
                    <IconButton
                      label="Remove criterion"
                      className={styles.remove}
                      onClick={() => setCriteria(remove(criteria, criterion.id))}
                    >
                      <X />
                    </IconButton>
                  )}
                </>
              )}
            </li>
          ))}
        </ol>
      </Section>

      {preview.enrichments.length > 0 && (
        <Section title="Columns we'll enrich">
          <ul className={styles.columns}>
            {preview.enrichments.map((description) => (
              <li key={description} className={styles.column}>
                {description}
              </li>
            ))}
          </ul>
        </Section>
      )}

      <Section title="How many to generate?">
        <RowCountPicker
          value={rowCount}
          onChange={onRowCountChange}
          disabled={generating}
          size="md"
        />
      </Section>

      {error && <Banner tone="error">{error}</Banner>}
      <Button
        variant="primary"
        size="lg"
        busy={generating && 'Generating…'}
        disabled={rowCount < 1}
        onClick={confirm}
      >
        Generate {rowCount} {entityNoun(tableType, customDescription, rowCount)}
      </Button>
    </section>
  );
}

/**
 * The typed text is kept by the parent and not in the field, which is how the other buttons can
 * save it.
 */
interface FieldProps {
  criterion: Criterion;
  onChange: (criterion: Criterion) => void;
  onSave: () => void;
  onCancel: () => void;
}

function CriterionField({ criterion, onChange, onSave, onCancel }: FieldProps) {
  const field = useRef<HTMLInputElement>(null);
  useEffect(() => {
    field.current?.focus();
    // Buttons save what was typed themselves. Would the field do it when it loses the focus, the
    // button could move away under the pointer before it is pressed.
    const keepFocus = (event: MouseEvent) => {
      // Cancelling the mouse press keeps the focus in the field, while the click still reaches the
      // button. `closest` also covers a press on an icon inside a button.
      if (event.target instanceof Element && event.target.closest('button')) event.preventDefault();
    };
    // Listens on the document because the buttons lie outside this field, and only for as long as
    // the field is there.
    document.addEventListener('mousedown', keepFocus);
    return () => document.removeEventListener('mousedown', keepFocus);
  }, []);

  const onKeyDown = (event: KeyboardEvent) => {
    // During input by composition, as for Japanese, Enter accepts the suggested characters and
    // must not save the criterion yet.
    if (event.nativeEvent.isComposing) return;
    if (event.key === 'Enter') onSave();
    else if (event.key === 'Escape') onCancel();
    else return;
    // Reached only for Enter and Escape; other keys have returned above and type as usual.
    event.preventDefault();
  };
  return (
    <input
      ref={field}
      aria-label="Criterion"
      value={criterion.text}
      onChange={(event) => onChange({ ...criterion, text: event.target.value })}
      onKeyDown={onKeyDown}
      onBlur={onSave}
    />
  );
}

function Section({ title, hint, children }: { title: string; hint?: string; children: ReactNode }) {
  return (
    <section className={styles.section}>
      <header>
        <h2>{title}</h2>
        {hint && <small>{hint}</small>}
      </header>
      {children}
    </section>
  );
}
