import { existsSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { z } from 'zod';
import type { NewMeeting } from '../../../bridge/meetings';
import { getApiClient } from '../../backend/api-client';
import { writeJsonFile } from '../../shell/write-file';
import { getRecordingsDirPath } from './audio-files';

const LIMIT_MS = 15_000;

const creations = new Map<string, Promise<string>>();

/** Keeps with a recording what it is of. Nothing that is said waits for the backend to know that. */
export function keepMeeting(recordingId: string, meeting: NewMeeting): void {
  writeJsonFile(file(recordingId), { meeting }, { mode: 0o600 });
}

/** The id that the backend has given a recording's meeting, if it has. */
export function meetingIdOf(recordingId: string): string | null {
  const path = file(recordingId);
  // Recordings of earlier versions bear their meeting's id.
  return existsSync(path) ? (read(path).id ?? null) : recordingId;
}

/**
 * The same, from a backend that is told of the meeting if it doesn't know it yet. Whoever asks while
 * that is under way waits for it, and tries again if it fails.
 */
export function ensureMeeting(recordingId: string): Promise<string> {
  const client = getApiClient();
  const before = creations.get(recordingId) ?? Promise.reject();
  const creation = before.catch(() => create(recordingId, client));
  creations.set(recordingId, creation);
  return creation;
}

async function create(
  recordingId: string,
  client: ReturnType<typeof getApiClient>,
): Promise<string> {
  const known = meetingIdOf(recordingId);
  if (known) return known;
  const path = file(recordingId);
  const { meeting } = read(path);
  if (!client) throw new Error('API client not initialized');
  const answer = await client.request('POST', '/meetings/', meeting, LIMIT_MS);
  const { id } = z.object({ id: z.string() }).parse(answer);
  writeJsonFile(path, { meeting, id }, { mode: 0o600 });
  return id;
}

const file = (recordingId: string) => join(getRecordingsDirPath(recordingId), 'meeting.json');

const read = (path: string): { meeting: NewMeeting; id?: string } =>
  JSON.parse(readFileSync(path, 'utf8'));
