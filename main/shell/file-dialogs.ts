/*
 * Lets the page save text and read files through the system's dialogs. Opening a file records its
 * path in a set shared with the reader, which refuses paths that aren't in it. Failures reach the
 * page as results with an error text.
 */
import { closeSync, existsSync, openSync, readSync, realpathSync, statSync } from 'node:fs';
import { homedir } from 'node:os';
import { basename, sep } from 'node:path';
import { app, dialog } from 'electron';
import type { BridgeRequests } from '../../bridge';
import { NO_FILE_SELECTED, SAVE_CANCELLED } from '../../bridge/dialog';
import { messageOf } from '../../bridge/shared/message-of';
import { handle } from './channels';
import { outcomeOf } from './outcome';
import { writeFileWhole } from './write-file';

const MAX_BYTES = 1024 * 1024;

/** The files that the user chose since the application started: the page may read no others. */
const chosen = new Set<string>();

/**
 * Call it once: Electron accepts a single handler for each request channel.
 */
export function registerFileDialogChannels(): void {
  handle('dialog:save-file', saveFile);
  handle('dialog:open-file', openFile);
  handle('dialog:read-file', readChosenFile);
}

export const saveFile: BridgeRequests['dialog:save-file'] = (content, defaultPath, filters = []) =>
  outcomeOf(
    async () => {
      const { canceled, filePath } = await dialog.showSaveDialog({ defaultPath, filters });
      if (canceled || !filePath) return { success: false, error: SAVE_CANCELLED };
      writeFileWhole(filePath, content);
      return { success: true };
    },
    (reason) => console.error('[Dialog] save failed:', reason),
  );

export const openFile: BridgeRequests['dialog:open-file'] = () =>
  outcomeOf(async () => {
    const { canceled, filePaths } = await dialog.showOpenDialog({
      properties: ['openFile'],
      filters: [{ name: 'Tindral Skills', extensions: ['tindral'] }],
    });
    if (canceled || filePaths.length === 0) throw new Error(NO_FILE_SELECTED);
    // Kept exactly as handed to the page, which must send back the same string to read the file.
    for (const path of filePaths) chosen.add(path);
    return { paths: filePaths.map((path) => ({ name: basename(path), path })) };
  });

export const readChosenFile: BridgeRequests['dialog:read-file'] = (filePath) => {
  try {
    // Throws when the file is gone, which the catch below turns into an error text.
    const path = realpathSync(filePath);
    // Folders are resolved like the file, or a home folder behind a link would never match. Those
    // that don't exist are dropped first, since resolving them would throw.
    const folders = [homedir(), app.getPath('userData')]
      .filter(existsSync)
      .map((folder) => realpathSync(folder));
    // The separator keeps `/home/a` from also admitting `/home/ab`.
    if (!chosen.has(filePath) || !folders.some((folder) => path.startsWith(folder + sep))) {
      return { error: 'Access denied: file is outside the allowed directory' };
    }
    // Anything else, such as a pipe, could keep the whole application waiting.
    if (!statSync(path).isFile()) return { error: `${basename(path)} is not a file` };
    return readStart(path);
  } catch (error) {
    return { error: messageOf(error) };
  }
};

function readStart(path: string) {
  // The extra byte shows whether there is more: a file of exactly 1,048,576 bytes is whole, one of
  // 1,048,577 or more is truncated.
  const bytes = Buffer.alloc(MAX_BYTES + 1);
  const file = openSync(path, 'r');
  try {
    const length = readSync(file, bytes);
    const content = bytes.toString('utf8', 0, Math.min(length, MAX_BYTES));
    return { content, truncated: length > MAX_BYTES };
  } finally {
    closeSync(file);
  }
}
