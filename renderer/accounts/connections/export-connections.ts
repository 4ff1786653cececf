/*
 * Writes the connections into a CSV file. readAll collects them page by page, then the rows become
 * text and go to the save dialog. Undefined means that the file is complete or the user cancelled,
 * a string that it lacks rows, and a failed read or save is thrown.
 */
import type { NetworkConnection } from '../../../bridge/accounts';
import { SAVE_CANCELLED } from '../../../bridge/dialog';
import { toCsv } from '../../app/csv';
import { readConnections } from './queries';

const MAX_EXPORT_ROWS = 50_000;
const PAGE_SIZE = 200;

/**
 * The order here is that of the file. Thanks to `as const` the field names stay literal types, so
 * the compiler checks them against NetworkConnection.
 */
const COLUMNS = [
  ['Name', 'full_name'],
  ['Title', 'title'],
  ['Company', 'company'],
  ['Email', 'email'],
  ['LinkedIn URL', 'linkedin_url'],
  ['Connected On', 'connected_on'],
] as const;

interface Progress {
  done: number;
  total: number;
}

/** Saves all connections in a file that the user chooses. Returns what they should know about it. */
export async function exportConnections(
  onProgress: (progress: Progress) => void,
): Promise<string | undefined> {
  const { connections, total } = await readAll(onProgress);
  const rows = connections.map((one) => COLUMNS.map(([, field]) => one[field]));
  const csv = toCsv([COLUMNS.map(([name]) => name), ...rows], {
    newline: '\n',
    formulaSigns: '=+\\-@\\t\\r|',
  });
  const filters = [{ name: 'CSV', extensions: ['csv'] }];
  const saved = await window.api.dialog.saveFile(csv, 'linkedin-connections.csv', filters);
  if (!saved.success) {
    if (saved.error === SAVE_CANCELLED) return undefined;
    throw new Error(saved.error);
  }
  if (connections.length >= total) return undefined;
  const [written, all] = [connections.length.toLocaleString(), total.toLocaleString()];
  // Exactly the limit means that the cut was made here; fewer rows mean that the backend ran out
  // before its own total.
  return connections.length === MAX_EXPORT_ROWS
    ? `Export limited to the first ${written} of ${all} connections.`
    : `Only ${written} of ${all} connections could be read. The file lacks the others.`;
}

async function readAll(onProgress: (progress: Progress) => void) {
  const connections: NetworkConnection[] = [];
  for (;;) {
    // The backend may give shorter pages than it is asked for.
    const page = await readConnections({ offset: connections.length, limit: PAGE_SIZE });
    // At 49,900 rows a page of 200 is cut to 100, so the limit is never exceeded.
    const room = MAX_EXPORT_ROWS - connections.length;
    connections.push(...page.connections.slice(0, room));
    onProgress({ done: connections.length, total: Math.min(page.total, MAX_EXPORT_ROWS) });
    const isOver = connections.length >= Math.min(page.total, MAX_EXPORT_ROWS);
    // An empty page must end the loop even below the total: the offset would stay the same and the
    // same request would repeat forever.
    if (isOver || page.connections.length === 0) return { connections, total: page.total };
  }
}
