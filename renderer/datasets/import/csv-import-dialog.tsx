/*
 * Turns a picked CSV file into a dataset. The dialog starts from values guessed from the file, and
 * `start` passes what the user has settled on to `importCsv`, which uploads the file and then asks
 * for a dataset made from that upload. The request runs as a mutation whose callbacks get the
 * values it was started with, so what is typed later does not change what they report.
 */
import { useState } from 'react';
import type { CsvPick, CsvUploadParams, DatasetType } from '../../../bridge/datasets';
import { once } from '../../../bridge/shared/once';
import { briefErrorText } from '../../app/friendly-errors';
import { useTellingMutation } from '../../app/late-answers';
import { generateEnhancedLeadTable } from '../../app/rest';
import { counted } from '../../app/words';
import { Banner, Button, Dialog, ScrollTable, Select, TextField } from '../../ui';
import { readNewDataset } from '../data/records';
import { ENTITY_TYPES } from '../home/type-dropdown';
import styles from './csv-import-dialog.module.css';
import { readRowCount, suggestIdentifierIdx } from './fields';

interface Props {
  pick: CsvPick;
  onClose: () => void;
  onCreated: (tableId: string, title: string) => void;
}

/** How a file becomes a dataset. The import goes on when the dialog is closed. */
export function CsvImportDialog({ pick, onClose, onCreated }: Props) {
  const { filePath, fileName, columns, previewRows, rowCount } = pick;
  // "Leads.CSV" becomes "Leads"; the case of the ending does not matter.
  const [title, setTitle] = useState(fileName.replace(/\.csv$/i, ''));
  const [entity, setEntity] = useState<DatasetType>('companies');
  const [customDescription, setCustomDescription] = useState('');
  const [identifierIdx, setIdentifierIdx] = useState(() => suggestIdentifierIdx(columns));
  // A file of 400 rows starts at 25 and one of 10 at 10. An empty file starts at 0, which
  // `isValid` refuses.
  const [count, setCount] = useState(Math.min(25, rowCount));

  const name = title.trim();
  // Undefined means that no description is needed, an empty string that it is still missing.
  // `isValid` refuses only the latter.
  const description = entity === 'custom' ? customDescription.trim() : undefined;
  const importing = useTellingMutation({
    // The key holds all that is sent and the preview rows too. A file at the same path whose first
    // rows have changed is therefore another import.
    mutationFn: (file: CsvUploadParams) =>
      once(`import ${JSON.stringify([file, previewRows])}`, () => importCsv(file)),
    notDone: ({ title }) => `The dataset “${title}” could not be made.`,
    // The title comes from what was sent, as the field may have changed since.
    onSuccess: ({ table_id }, file) => onCreated(table_id, file.title),
  });
  const start = () =>
    importing.mutate({
      filePath,
      title: name,
      entity,
      entityDescription: description,
      count,
      identifierIdx,
    });
  // The upper limit is the number of rows in the file, not the 25 it starts with.
  const isValid = name !== '' && description !== '' && count >= 1 && count <= rowCount;

  return (
    <Dialog
      open
      wide
      onClose={onClose}
      title={`Import ${fileName}`}
      description={`${counted(rowCount, 'row')} · ${counted(columns.length, 'column')}`}
      actions={
        <>
          <Button disabled={importing.isPending} onClick={onClose}>
            Cancel
          </Button>
          <Button
            variant="primary"
            disabled={!isValid}
            busy={importing.isPending && 'Importing…'}
            onClick={start}
          >
            Import
          </Button>
        </>
      }
    >
      <div className={styles.fields}>
        <TextField label="Title" value={title} onChange={setTitle} />
        <div className={styles.pair}>
          <Select label="Entity type" value={entity} options={ENTITY_TYPES} onChange={setEntity} />
          <RowsField value={count} most={rowCount} onChange={setCount} />
        </div>
        {entity === 'custom' && (
          <TextField
            label="Describe the custom entity"
            placeholder="e.g. podcasts"
            value={customDescription}
            onChange={setCustomDescription}
          />
        )}
        <fieldset className={styles.identifier}>
          <legend>Identifier column</legend>
          {columns.map((column, index) => (
            <button
              // biome-ignore lint/suspicious/noArrayIndexKey: columns are known by their place
              key={index}
              type="button"
              aria-pressed={index === identifierIdx}
              onClick={() => setIdentifierIdx(index)}
            >
              {column || `(column ${index + 1})`}
            </button>
          ))}
          <p>The column whose value uniquely identifies each row (e.g. URL, website).</p>
        </fieldset>
        {previewRows.length > 0 && (
          <Preview columns={columns} rows={previewRows} identifierIdx={identifierIdx} />
        )}
        {importing.error && <Banner tone="error">{briefErrorText(importing.error)}</Banner>}
      </div>
    </Dialog>
  );
}

/**
 * The order matters: the second request needs the `import_id` that the first one returns. If the
 * upload fails, no dataset is asked for.
 */
async function importCsv(file: CsvUploadParams) {
  const uploaded = await window.api.network.uploadDatasetCsv(file);
  // A failed upload comes back as a value. Throwing turns it into an error of the mutation, which
  // the dialog shows in its banner.
  if (!uploaded.success) throw new Error(uploaded.error || 'Upload failed');
  // The path and the identifier column go with the upload only; these four are needed again for
  // the dataset.
  const { title, entity, entityDescription, count } = file;
  // There is no search to run, so query and criteria are null and `upload_id` names the source of
  // the rows.
  return readNewDataset(
    await generateEnhancedLeadTable({
      search_query: null,
      criteria: null,
      table_type: entity,
      ...(entityDescription && { custom_type_description: entityDescription }),
      row_count: count,
      upload_id: uploaded.data.import_id,
      title,
    }),
  );
}

interface RowsFieldProps {
  value: number;
  most: number;
  onChange: (count: number) => void;
}

/** Its text may be empty while one types; the number behind it never is. */
function RowsField({ value, most, onChange }: RowsFieldProps) {
  // Null means that the field shows the number. It holds text only while that text cannot be read
  // as a count.
  const [text, setText] = useState<string | null>(null);
  return (
    <TextField
      label={`Rows to import (max ${most})`}
      type="number"
      min={1}
      max={most}
      value={text ?? value}
      onChange={(typed) => {
        // With 40 as the most, typing 999 gives 40, which the field shows at once. Clearing the
        // field gives null: it stays empty, the parent keeps its last number, and leaving the
        // field brings that number back.
        const count = readRowCount(typed, most);
        setText(count === null ? typed : null);
        if (count !== null) onChange(count);
      }}
      onBlur={() => setText(null)}
    />
  );
}

interface PreviewProps {
  columns: string[];
  rows: string[][];
  identifierIdx: number;
}

/**
 * Cells follow the columns and not the row, so a short row ends in empty cells and surplus values
 * are not shown. The heading of the identifier column carries a data attribute, which the others
 * lack because undefined leaves it out.
 */
function Preview({ columns, rows, identifierIdx }: PreviewProps) {
  return (
    <ScrollTable label="Preview" className={styles.preview}>
      <thead>
        <tr>
          {columns.map((column, index) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: columns are known by their place
            <th key={index} data-identifier={index === identifierIdx || undefined}>
              {column}
            </th>
          ))}
        </tr>
      </thead>
      <tbody>
        {rows.map((row, number) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: rows are known by their place
          <tr key={number}>
            {columns.map((_, index) => (
              // biome-ignore lint/suspicious/noArrayIndexKey: columns are known by their place
              <td key={index}>{row[index]}</td>
            ))}
          </tr>
        ))}
      </tbody>
    </ScrollTable>
  );
}
