import { request, sig } from './define';

export const network = {
  importZip: request('network:import-zip', sig<() => unknown>()),
  pickCsv: request('network:pick-csv', sig<() => unknown>()),
  uploadDatasetCsv: request('network:upload-dataset-csv', sig<(params: unknown) => unknown>()),
};
