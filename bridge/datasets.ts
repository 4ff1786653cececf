import type { NetworkImportResult } from './accounts';
import { request, sig } from './define';
import type { FileOutcome, Outcome } from './results';

/** The beginning of a CSV file, enough to decide how it is taken over. */
export interface CsvPick {
  filePath: string;
  fileName: string;
  fileSize: number;
  /** The cells of the first row. */
  columns: string[];
  previewRows: string[][];
  /** How many rows follow the first, empty ones left out. */
  rowCount: number;
}

export type DatasetType = 'companies' | 'people' | 'custom';

export interface CsvUploadParams {
  /** As the pick named it: no other file is sent. */
  filePath: string;
  title: string;
  entity: DatasetType;
  /** What a custom type is. */
  entityDescription?: string;
  count: number;
  /** The column that tells one row from another. */
  identifierIdx: number;
}

/** Files that go to the backend without passing through the page. */
export const network = {
  /** Asks for the archive of a LinkedIn account's data, and sends it. */
  importZip: request('network:import-zip', sig<() => FileOutcome<NetworkImportResult>>()),
  pickCsv: request('network:pick-csv', sig<() => FileOutcome<CsvPick>>()),
  uploadDatasetCsv: request(
    'network:upload-dataset-csv',
    sig<(params: CsvUploadParams) => Outcome<{ data: { import_id: string } }>>(),
  ),
};
