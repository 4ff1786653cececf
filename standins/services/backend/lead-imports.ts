/*
 * Holds a user's uploaded CSV file in the store between two requests. The first parses the file,
 * checks it and answers with a fresh id; the second hands that id back to get the columns and
 * rows. A newer upload overwrites the one before, whose id then gives 404.
 */
import { randomUUID } from 'node:crypto';
import { readCsvFile } from '../../../bridge/shared/csv-file';
import { messageOf } from '../../../bridge/shared/message-of';
import { readForm, text } from '../http';
import type { Store } from '../store';
import type { Sheet } from './lead-tables';
import { type BackendCall, Refusal } from './route';

interface Upload extends Sheet {
  id: string;
}

/** Takes in a CSV file, to be made into a lead table by the next request. Each user has one at a time. */
export async function acceptCsv(call: BackendCall) {
  const { store, userId } = call;
  const form = await readForm(call);
  const file = form.get('file');
  if (!(file instanceof Blob)) throw new Refusal(422, 'The part "file" is missing');
  const found: string[][] = [];
  await readCsvFile(new Uint8Array(await file.arrayBuffer()), (cells) => found.push(cells)).catch(
    (error) => {
      throw new Refusal(422, messageOf(error));
    },
  );
  const [columns, ...rows] = found;
  if (!columns) throw new Refusal(422, 'The file is empty');
  // A missing index means column 0. `in` tests for an existing position: with three columns, 0 to
  // 2 pass, while 3, -1, 1.5 and NaN are refused.
  const identifier = Number(text(form.get('identifier_idx')) || 0);
  if (!(identifier in columns)) throw new Refusal(422, 'identifier_idx names no column');

  const upload: Upload = { id: randomUUID(), columns: columns.map((name) => name.trim()), rows };
  // The stored object is filled in place, and the store is then told that this document changed.
  Object.assign(lastUpload(store, userId), upload);
  store.changed(documentOf(userId));
  return { import_id: upload.id };
}

export function readUpload({ store, userId }: BackendCall, id: string): Sheet {
  const upload = lastUpload(store, userId);
  if (upload.id !== id) throw new Refusal(404, 'Upload not found');
  return upload;
}

const documentOf = (userId: string) => `lead-upload-${userId}`;

const lastUpload = (store: Store, userId: string) =>
  store.document<Upload>(documentOf(userId), () => ({ id: '', columns: [], rows: [] }));
