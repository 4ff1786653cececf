/*
 * Builds the requests for meetings, their notes and their sharing, all around one path made from
 * the meeting's id. Optional values join the query only when given.
 */
import type { TranscriptSegment } from '../../../bridge/meetings';
import { call, segment, type Values } from './call';

/** The newest first. */
export const getMeetings = (limit = 15, offset = 0) =>
  call('GET', `/meetings/?limit=${limit}&offset=${offset}`);

export const getMeeting = (id: string) => call('GET', meeting(id));

/** Changes the title or the AI notes (`ai_notes`). */
export const updateMeeting = (id: string, changes: Values) => call('PATCH', meeting(id), changes);

/**
 * Posts the object whole, so the segments arrive under `transcript_segments`.
 */
export const saveMeetingNotes = (
  meetingId: string,
  notes: { transcript_segments: TranscriptSegment[] },
) => call('POST', `${meeting(meetingId)}/notes`, notes);

/** Has the backend make AI notes of the transcript. */
export const structureMeetingNotes = (meetingId: string, recipeId?: string) =>
  call(
    'POST',
    `${meeting(meetingId)}/structure${recipeId ? `?recipe_id=${encodeURIComponent(recipeId)}` : ''}`,
  );

/**
 * The meeting's path brings its own leading slash: for "7" the result is
 * `/sharing/meetings/7/share`.
 */
export const shareMeeting = (meetingId: string, sharerName: string) =>
  call('POST', `/sharing${meeting(meetingId)}/share`, { sharer_name: sharerName });

const meeting = (id: string) => `/meetings/${segment(id)}`;
