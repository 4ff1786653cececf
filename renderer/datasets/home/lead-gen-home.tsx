/*
 * Takes a wish from the form to a finished dataset in two steps. `ask` sends the wish and its type
 * for a preview; once that is stored, the confirm page replaces the form, and its criteria come
 * back through `generate`. The form's state lives in `LeadGenHome`, above both pages, so going
 * back finds the wish as it was. A CSV file is a second way to a dataset, with a dialog of its
 * own, and both ways end in `arrival`.
 */
import { useMutation } from '@tanstack/react-query';
import { Upload } from 'lucide-react';
import { type KeyboardEvent, useEffect, useRef, useState } from 'react';
import type { DatasetType } from '../../../bridge/datasets';
import { once } from '../../../bridge/shared/once';
import { getFriendlyErrorMessage } from '../../app/friendly-errors';
import { useTellingMutation } from '../../app/late-answers';
import { generateEnhancedLeadTable, previewDataset } from '../../app/rest';
import { Button, PillButtons } from '../../ui';
import { type DatasetPreview, readNewDataset, readPreview } from '../data/records';
import { CsvImportDialog } from '../import/csv-import-dialog';
import { useCsvPick } from '../import/use-csv-pick';
import { RowCountPicker } from '../row-count-picker';
import { LEAD_GEN_EXAMPLES } from './examples';
import styles from './home.module.css';
import { DatasetPreviewConfirm } from './preview-confirm';
import { RecentLinks } from './recent-links';
import { TypeDropdown } from './type-dropdown';
import { useArrival } from './use-arrival';

/** Where a day begins: say who you want to reach, see how it was understood, and let it be found. */
export function LeadGenHome({ greeting }: { greeting: string }) {
  const [query, setQuery] = useState('');
  const [tableType, setTableType] = useState<DatasetType>('companies');
  const [customDescription, setCustomDescription] = useState('');
  // The preview request does not use this number, so changing it leaves a pending preview alone.
  const [rowCount, setRowCount] = useState(5);
  // Decides which page is shown: the form while it is null, the confirm page otherwise.
  const [preview, setPreview] = useState<DatasetPreview | null>(null);
  const [isTypeMissing, setIsTypeMissing] = useState(false);
  const csv = useCsvPick();
  const arrival = useArrival();

  const { pick } = csv;
  const wish = query.trim();
  // Three cases: undefined when the type is not custom, an empty string when it is custom but not
  // described yet, and the description otherwise. `ask` relies on the difference between the first
  // two.
  const customType = tableType === 'custom' ? customDescription.trim() : undefined;
  const asking = useMutation({
    mutationFn: async () => readPreview(await previewDataset(wish, tableType, customType)),
  });
  /** Whoever changes the wish meanwhile is not shown how the one before was understood. */
  const changing =
    <Value,>(set: (value: Value) => void) =>
    (value: Value) => {
      // A reset mutation no longer calls the `onSuccess` given to `mutate`, so a late answer to
      // the old wish cannot open the confirm page.
      if (asking.isPending) asking.reset();
      set(value);
    };
  const generating = useTellingMutation({
    // `isReworded` is taken out here because it only shapes the key and is no part of the request.
    // With unchanged criteria the key ends in `false`, whatever their wording; with changed ones
    // it holds the criteria themselves. The row count is part of `search`, so the same wish for 5
    // and for 10 rows makes two keys.
    mutationFn: async ({ criteria, isReworded, ...search }: Search) =>
      readNewDataset(
        // Each preview words the same wish anew; what the user has reworded is another wish.
        await once(`generate ${JSON.stringify([search, isReworded && criteria])}`, () =>
          generateEnhancedLeadTable({ ...search, criteria }),
        ),
      ),
    notDone: ({ search_query }) => `The dataset “${search_query}” could not be made.`,
    onSuccess: ({ table_id }, { search_query }) => arrival.made(table_id, search_query),
  });
  // The form is not on screen while a preview is, so the wish and the type read here are still
  // those that were previewed. The criteria come from the confirm page, and comparing them with
  // the preview's own tells whether the user has changed, removed or emptied one.
  const generate = (criteria: string[]) => {
    if (generating.isPending) return;
    generating.mutate({
      search_query: wish,
      criteria,
      table_type: tableType,
      ...(customType && { custom_type_description: customType }),
      row_count: rowCount,
      isReworded: JSON.stringify(criteria) !== JSON.stringify(preview?.criteria),
    });
  };

  const ask = () => {
    if (!wish || asking.isPending) return;
    // Set on each attempt, so the message about a missing description goes away with the next
    // valid one. An undefined `customType` passes, since the other types need no description.
    setIsTypeMissing(customType === '');
    if (customType === '') asking.reset();
    else asking.mutate(undefined, { onSuccess: setPreview });
  };

  if (preview) {
    return (
      <DatasetPreviewConfirm
        query={query}
        tableType={tableType}
        customDescription={customDescription}
        rowCount={rowCount}
        preview={preview}
        generating={generating.isPending || generating.isSuccess}
        error={generating.error && getFriendlyErrorMessage(generating.error).message}
        onRowCountChange={setRowCount}
        onBack={() => {
          // Shows the form again. The reset in the next line clears the error of a failed attempt,
          // which would otherwise appear on the next preview too.
          setPreview(null);
          generating.reset();
        }}
        onConfirm={generate}
      />
    );
  }

  // The missing description comes first, as it belongs to the latest attempt.
  const previewError = isTypeMissing
    ? 'Describe the custom entity type first.'
    : asking.error && getFriendlyErrorMessage(asking.error).message;
  return (
    <section className={styles.home} aria-label="Home">
      <h1>{greeting}</h1>
      <p className={styles.invitation}>Describe who you want to reach.</p>
      <div className={styles.box}>
        <DescribeField value={query} onChange={changing(setQuery)} onSubmit={ask} />
        <div className={styles.controls}>
          <TypeDropdown
            value={tableType}
            onChange={changing(setTableType)}
            customValue={customDescription}
            onCustomChange={changing(setCustomDescription)}
          />
          <RowCountPicker value={rowCount} onChange={setRowCount} />
          <Button
            variant="ghost"
            size="sm"
            title="Import a dataset from a CSV file"
            onClick={csv.choose}
          >
            <Upload size={13} aria-hidden />
            Import CSV
          </Button>
          <Button
            variant="primary"
            size="sm"
            className={styles.preview}
            disabled={!wish}
            busy={asking.isPending && 'Analyzing…'}
            onClick={ask}
          >
            Preview
          </Button>
        </div>
      </div>
      {[previewError, csv.error].map(
        (error) =>
          error && (
            <p key={error} className={styles.error} role="alert">
              {error}
            </p>
          ),
      )}
      <PillButtons label="Examples" className={styles.examples}>
        {LEAD_GEN_EXAMPLES.map((example) => (
          <button
            key={example.title}
            type="button"
            title={example.query}
            onClick={() => {
              // Going through `changing` drops a pending preview, so the type can be set directly
              // in the next line.
              changing(setQuery)(example.query);
              setTableType(example.type);
            }}
          >
            {example.title}
          </button>
        ))}
      </PillButtons>
      <RecentLinks />
      {pick && (
        <CsvImportDialog
          key={pick.filePath}
          pick={pick}
          onClose={csv.drop}
          onCreated={(tableId, title) => {
            // The import goes on after its dialog is closed. If the user has moved on from this
            // file by then, the dataset is only announced, and a dialog open for another file
            // stays.
            if (csv.hasMovedOnFrom(pick)) return arrival.announce(tableId, title);
            csv.drop();
            arrival.made(tableId, title);
          }}
        />
      )}
    </section>
  );
}

/**
 * The fields of the request in the names the API uses, plus `isReworded`, which is not sent.
 */
interface Search {
  search_query: string;
  criteria: string[];
  table_type: DatasetType;
  custom_type_description?: string;
  row_count: number;
  /** Whether the user has changed how the search was understood. */
  isReworded: boolean;
}

interface FieldProps {
  value: string;
  onChange: (text: string) => void;
  onSubmit: () => void;
}

function DescribeField({ value, onChange, onSubmit }: FieldProps) {
  const field = useRef<HTMLTextAreaElement>(null);
  // Runs on each mount, so also when the form comes back from the preview. With a custom type, the
  // effect of the type's own field runs later and takes the focus.
  useEffect(() => field.current?.focus(), []);
  const onKeyDown = (event: KeyboardEvent) => {
    // Enter alone makes a new line; with Cmd or Ctrl it submits. An empty wish is turned away by
    // `ask`.
    if (event.key !== 'Enter' || !(event.metaKey || event.ctrlKey)) return;
    event.preventDefault();
    onSubmit();
  };
  return (
    <textarea
      ref={field}
      rows={3}
      aria-label="Describe who you want to reach."
      placeholder="e.g. VPs of Sales at Series B SaaS companies in the US"
      value={value}
      onChange={(event) => onChange(event.target.value)}
      onKeyDown={onKeyDown}
    />
  );
}
