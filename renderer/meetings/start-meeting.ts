import { z } from 'zod';
import { isSafeMeetLink } from '../../bridge/meet-links';
import { createMeeting } from '../app/rest';
import type { CalendarEvent } from './calendar/events';

type StartRecording = (meetingId: string, captureSystemAudio?: boolean) => Promise<void>;

/** Records something that stands in no calendar. */
export async function recordNow(start: StartRecording, captureSystemAudio: boolean): Promise<void> {
  await start(idOf(await createMeeting({ title: titleOfNow() })), captureSystemAudio);
}

/** Opens the meeting of a calendar event, if it has one online, and records it. */
export async function joinAndRecord(start: StartRecording, event: CalendarEvent): Promise<void> {
  if (isSafeMeetLink(event.meet_link)) await openLink(event.meet_link);
  const meeting = await createMeeting({
    title: event.title || titleOfNow(),
    date: new Date().toISOString(),
    calendar_event_id: event.google_event_id,
    attendees: event.attendees,
  });
  await start(idOf(meeting));
}

/** Records a meeting that was noticed; one that isn't in the calendar has no event. */
export async function recordDetected(
  start: StartRecording,
  { title, eventId }: { title: string; eventId?: string },
): Promise<void> {
  await start(idOf(await createMeeting({ title, calendar_event_id: eventId })));
}

async function openLink(link: string): Promise<void> {
  try {
    await window.api.openExternal(link);
  } catch {
    // The main process passes new windows on to the browser as well.
    window.open(link, '_blank', 'noopener');
  }
}

const titleOfNow = () => `Recording ${new Date().toLocaleString()}`;

const idOf = (meeting: unknown) => z.object({ id: z.string() }).parse(meeting).id;
