import { rmSync, truncateSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { newFolder } from '../../bridge/shared/folder-fixture';
import { DEMO_USER, type Services, startServices } from '../../standins/services';
import * as backend from '../backend/api-client';
import { importZip, MAX_FILE_SIZE, pickCsv, uploadDatasetCsv } from './channels';

const folder = newFolder('picks');
const file = join(folder, 'leads.csv');
let services: Services;

beforeAll(async () => {
  vi.stubEnv('TINDRAL_DIALOG_ANSWERS', join(folder, 'answers'));
  services = await startServices({ leadFillMs: 0 });
  const signedIn = await fetch(`${services.supabaseUrl}/auth/v1/token?grant_type=password`, {
    method: 'POST',
    headers: { apikey: services.anonKey, 'content-type': 'application/json' },
    body: JSON.stringify(DEMO_USER),
  });
  const { access_token } = await signedIn.json();
  const source = {
    getAccessToken: () => access_token,
    getSession: async () => null,
    getUserId: () => 'ada',
  };
  const client = new backend.TindralApiClient(services.apiUrl, () => source);
  vi.spyOn(backend, 'getApiClient').mockReturnValue(client);
});
afterAll(async () => {
  await services.close();
});

const choose = (answer: string[] | null) =>
  writeFileSync(join(folder, 'answers'), JSON.stringify({ kind: 'showOpenDialog', answer }));

const params = {
  filePath: file,
  title: 'Mine',
  entity: 'people',
  count: 2,
  identifierIdx: 0,
} as const;

test('only a file that was picked is sent, as it is by then', async () => {
  writeFileSync(file, 'Name\nÄda\nBo\n');
  expect(await uploadDatasetCsv(params)).toEqual({
    success: false,
    error: 'Invalid file path — please pick the CSV again.',
  });
  choose([file]);
  expect(await pickCsv()).toEqual({
    success: true,
    data: {
      filePath: file,
      fileName: 'leads.csv',
      fileSize: 13,
      columns: ['Name'],
      previewRows: [['Äda'], ['Bo']],
      rowCount: 2,
    },
  });
  expect(await uploadDatasetCsv(params)).toEqual({
    success: true,
    data: { import_id: expect.any(String) },
  });
  truncateSync(file, MAX_FILE_SIZE + 1);
  const tooLarge = { success: false, error: 'File too large (max 50 MB)' };
  expect(await uploadDatasetCsv(params)).toEqual(tooLarge);
  choose([file]);
  expect(await importZip()).toEqual(tooLarge);
  rmSync(file);
  expect(await uploadDatasetCsv(params)).toMatchObject({ error: 'leads.csv is no longer there' });
});

test('a closed dialog is no failure, an empty file is one', async () => {
  choose(null);
  expect(await pickCsv()).toEqual({ success: false, cancelled: true });
  writeFileSync(file, '');
  choose([file]);
  expect(await pickCsv()).toEqual({ success: false, error: 'CSV is empty' });
});
