import { request, sig } from './define';
import type { Done, Outcome } from './results';

/** Which files a dialog offers: `{ name: 'CSV', extensions: ['csv'] }`. */
interface FileTypes {
  name: string;
  extensions: string[];
}

interface ChosenFile {
  name: string;
  path: string;
}

/** What a file holds: its first megabyte when it is longer. */
export interface FileText {
  content: string;
  truncated: boolean;
}

/** The errors of a user who thought better of it: no failure to tell of. */
export const SAVE_CANCELLED = 'Save cancelled';
export const NO_FILE_SELECTED = 'No file selected';

/** The system's file dialogs. */
export const dialog = {
  openFile: request('dialog:open-file', sig<() => Outcome<{ paths: ChosenFile[] }>>()),
  /** Reads a file that the user has just chosen. */
  readFile: request('dialog:read-file', sig<(filePath: string) => FileText | { error: string }>()),
  /** Asks where to put a text, and writes it there. */
  saveFile: request(
    'dialog:save-file',
    sig<(content: string, defaultName: string, filters?: FileTypes[]) => Done>(),
  ),
};
