import { openAsBlob } from 'node:fs';
import { stat } from 'node:fs/promises';
import { basename } from 'node:path';
import { dialog, type FileFilter } from 'electron';
import type { BridgeRequests } from '../../bridge';
import { getApiClient } from '../backend/api-client';
import { handle } from '../shell/channels';
import { outcomeOf } from '../shell/outcome';
import { readCsvStart } from './read-csv';

const MAX_FILE_MB = 50;
export const MAX_FILE_SIZE = MAX_FILE_MB * 1024 * 1024;

/** The CSV files that the user picked since the application started: no others are sent. */
const picked = new Set<string>();

export function registerDatasetChannels(): void {
  handle('network:import-zip', importZip);
  handle('network:pick-csv', pickCsv);
  handle('network:upload-dataset-csv', uploadDatasetCsv);
}

export const importZip: BridgeRequests['network:import-zip'] = () =>
  answering('import-zip', async () => {
    const path = await choose({ name: 'LinkedIn Export', extensions: ['zip'] });
    if (!path) return { success: false, cancelled: true };
    return { success: true, data: await upload('/user-network/import', path, 'application/zip') };
  });

export const pickCsv: BridgeRequests['network:pick-csv'] = () =>
  answering('pick-csv', async () => {
    const filePath = await choose({ name: 'CSV', extensions: ['csv'] });
    if (!filePath) return { success: false, cancelled: true };
    const fileSize = await sizeOf(filePath);
    const start = await readCsvStart(filePath);
    if (!start) return { success: false, error: 'CSV is empty' };
    picked.add(filePath);
    return { success: true, data: { filePath, fileName: basename(filePath), fileSize, ...start } };
  });

export const uploadDatasetCsv: BridgeRequests['network:upload-dataset-csv'] = (params) =>
  answering('upload-dataset-csv', async () => {
    const { filePath, title, entity, entityDescription, count, identifierIdx } = params;
    if (!picked.has(filePath)) {
      throw new Error('Invalid file path — please pick the CSV again.');
    }
    const data = await upload<{ import_id: string }>(
      '/lead-tables-v2/upload-dataset-csv',
      filePath,
      'text/csv',
      {
        title,
        entity,
        entity_description: entityDescription,
        count,
        identifier_idx: identifierIdx,
      },
    );
    return { data };
  });

function answering<Answer>(name: string, answer: () => Promise<Answer>) {
  return outcomeOf(answer, (reason) => console.error(`[network-ipc] ${name} failed:`, reason));
}

async function choose(filter: FileFilter): Promise<string | undefined> {
  const { canceled, filePaths } = await dialog.showOpenDialog({
    properties: ['openFile'],
    filters: [filter],
  });
  return canceled ? undefined : filePaths[0];
}

/** Before anything of the file is read: one picked by mistake may be larger than the memory. */
async function sizeOf(path: string): Promise<number> {
  const file = await stat(path).catch((error: NodeJS.ErrnoException) => {
    throw error.code === 'ENOENT' ? new Error(`${basename(path)} is no longer there`) : error;
  });
  if (!file.isFile()) throw new Error(`${basename(path)} is not a file`);
  if (file.size > MAX_FILE_SIZE) throw new Error(`File too large (max ${MAX_FILE_MB} MB)`);
  return file.size;
}

async function upload<Data>(
  path: string,
  filePath: string,
  type: string,
  fields?: Record<string, string | number | undefined>,
): Promise<Data> {
  const client = getApiClient();
  if (!client) throw new Error('Not connected to backend');
  await sizeOf(filePath);
  const file = await openAsBlob(filePath, { type });
  return client.postMultipart<Data>(path, file, type, 'file', basename(filePath), fields);
}
