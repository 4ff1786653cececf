import { z } from 'zod';
import { isSafeMeetLink } from '../../bridge/shared/meet-links';
import { createMeeting } from '../app/rest';
import { reader } from '../app/tolerant';
import type { CalendarEvent } from './calendar/events';
import type { RecordingSource } from './recording/use-recording';

/** The calendar event that was last to be recorded; its meeting once that has begun. */
let last: { eventId: string; meetingId?: string } | undefined;

/** Records something that stands in no calendar. */
export async function recordNow(
  recorder: RecordingSource,
  captureSystemAudio: boolean,
): Promise<void> {
  const id = idOf(await createMeeting({ title: titleOfNow() }));
  await recorder.get().startRecording(id, captureSystemAudio);
}

/** Opens the meeting of a calendar event, if it has one online, and records it. */
export async function joinAndRecord(
  recorder: RecordingSource,
  event: CalendarEvent,
): Promise<void> {
  const { title, attendees, google_event_id: eventId } = event;
  // A card that offers to record it would come too late.
  void window.api.meetings.detection.dismiss('', eventId);
  if (isSafeMeetLink(event.meet_link)) await openLink(event.meet_link);
  await recordOnce(recorder, eventId, {
    title: title || titleOfNow(),
    date: new Date().toISOString(),
    calendar_event_id: eventId,
    attendees,
  });
}

/** Records a meeting that was noticed; one that isn't in the calendar has no event. */
export async function recordDetected(
  recorder: RecordingSource,
  { appId, title, eventId }: { appId: string; title: string; eventId?: string },
): Promise<void> {
  const { detection } = window.api.meetings;
  const meeting = { title, calendar_event_id: eventId };
  await recordOnce(recorder, eventId, meeting, (meetingId) => {
    // What comes first is answered first: the main process must know what is being recorded.
    void detection.activateSession(appId, eventId ?? `mic-${meetingId}`);
  });
  void detection.clearPending();
}

/** Whoever joins a call again, or says twice that it is to be recorded, gets one recording. */
async function recordOnce(
  recorder: RecordingSource,
  eventId: string | undefined,
  meeting: Parameters<typeof createMeeting>[0],
  beforeStart?: (meetingId: string) => void,
): Promise<void> {
  const { recordingMeetingId } = recorder.get();
  const isUnderWay = !last?.meetingId || last.meetingId === recordingMeetingId;
  if (eventId && eventId === last?.eventId && isUnderWay) return;
  const begun: typeof last = eventId ? { eventId } : undefined;
  last = begun;
  try {
    const id = idOf(await createMeeting(meeting));
    beforeStart?.(id);
    await recorder.get().startRecording(id);
    if (begun) begun.meetingId = id;
  } catch (error) {
    if (last === begun) last = undefined;
    throw error;
  }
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

const idOf = reader(z.object({ id: z.string() }).transform(({ id }) => id));
