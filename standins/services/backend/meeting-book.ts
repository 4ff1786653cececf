/*
 * Keeps one user's meetings as an array in a store document named after the user id, and finds
 * them by page or by id. Callers get the meeting objects themselves, not copies, so they may edit
 * one in place and must then call changed() to tell the store. Adding a meeting does that by
 * itself.
 */
import { randomUUID } from 'node:crypto';
import type { TranscriptSegment } from '../../../bridge/meetings';
import { DEMO_USER } from '../demo';
import type { Store } from '../store';
import { demoMeetings } from './demo-meetings';

export interface AiNotes {
  overview: string;
  sections: { title: string; items: string[] }[];
}

export interface Meeting {
  id: string;
  title: string;
  date: string | null;
  calendar_event_id: string | null;
  attendees: unknown[];
  created_at: string;
  category?: string;
  /** One entry each time that a transcript was saved. */
  notes: { id: string; created_at: string; transcript_segments: TranscriptSegment[] }[];
  ai_notes: AiNotes | null;
}

/** One user's recorded meetings, newest first. */
export class MeetingBook {
  private readonly name: string;
  private readonly meetings: Meeting[];

  constructor(
    private readonly store: Store,
    userId: string,
  ) {
    this.name = `meetings-${userId}`;
    this.meetings = store.document<Meeting[]>(this.name, () =>
      userId === DEMO_USER.id ? demoMeetings() : [],
    );
  }

  page(limit: number, offset: number): Meeting[] {
    // An offset past the end gives an empty page, not an error.
    return this.meetings.slice(offset, offset + limit);
  }

  find(id: string): Meeting | undefined {
    return this.meetings.find((meeting) => meeting.id === id);
  }

  add(about: Pick<Meeting, 'title' | 'date' | 'calendar_event_id' | 'attendees'>): Meeting {
    const meeting: Meeting = {
      id: randomUUID(),
      ...about,
      created_at: new Date().toISOString(),
      notes: [],
      ai_notes: null,
    };
    // Goes in at the front, because page counts its offset from the newest.
    this.meetings.unshift(meeting);
    this.changed();
    return meeting;
  }

  changed() {
    this.store.changed(this.name);
  }
}
