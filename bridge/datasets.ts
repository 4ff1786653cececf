import type { NetworkImportResult } from './accounts';
import { request, sig } from './define';
import type { FileOutcome } from './results';

export const network = {
  importZip: request('network:import-zip', sig<() => FileOutcome<NetworkImportResult>>()),
  pickCsv: request('network:pick-csv', sig<() => unknown>()),
  uploadDatasetCsv: request('network:upload-dataset-csv', sig<(params: unknown) => unknown>()),
};
