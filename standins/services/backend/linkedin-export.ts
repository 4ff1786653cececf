import { crc32 } from 'node:zlib';
import { strFromU8, unzipSync } from 'fflate';
import Papa from 'papaparse';
import type { NetworkConnection } from '../../../bridge/accounts';
import { Refusal } from './route';

/** Reads the connections out of the archive that LinkedIn gives its members. */
export function readLinkedInExport(archive: Uint8Array): Omit<NetworkConnection, 'id'>[] {
  let files: Record<string, Uint8Array>;
  try {
    files = unzipSync(archive, { filter: ({ name }) => /(^|\/)connections\.csv$/i.test(name) });
  } catch {
    throw new Refusal(422, 'This file is not a ZIP archive');
  }
  const [csv] = Object.values(files);
  if (!csv) throw new Refusal(422, 'The archive holds no Connections.csv');
  // The archive holds the checksum of each of its files; unpacking doesn't look at it.
  const checksum = Buffer.alloc(4);
  checksum.writeUInt32LE(crc32(csv));
  if (!Buffer.from(archive).includes(checksum))
    throw new Refusal(422, 'This archive is damaged. Download it from LinkedIn again.');

  // Some lines of notes come before the heads of the columns.
  const { data } = Papa.parse<string[]>(strFromU8(csv), { delimiter: ',', skipEmptyLines: true });
  const start = data.findIndex((row) => row.includes('First Name'));
  if (start < 0) throw new Refusal(422, 'Connections.csv has no columns that can be read');
  const heads = data[start]!;
  return data.slice(start + 1).flatMap((row) => {
    const cell = (head: string) => row[heads.indexOf(head)]?.trim() ?? '';
    const full_name = [cell('First Name'), cell('Last Name')].filter(Boolean).join(' ');
    if (!full_name) return [];
    return {
      full_name,
      title: cell('Position'),
      company: cell('Company'),
      email: cell('Email Address'),
      linkedin_url: cell('URL'),
      connected_on: isoDate(cell('Connected On')),
    };
  });
}

/** "05 Mar 2024" as 2024-03-05; nothing when it is no date. */
function isoDate(text: string): string {
  const time = Date.parse(`${text} UTC`);
  return Number.isNaN(time) ? '' : new Date(time).toISOString().slice(0, 10);
}
