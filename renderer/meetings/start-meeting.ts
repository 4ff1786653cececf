import { isSafeMeetLink } from '../../bridge/shared/meet-links';
import type { CalendarEvent } from './calendar/events';
import type { RecordingSource } from './recording/use-recording';

/** Records something that stands in no calendar. */
export const recordNow = (recorder: RecordingSource, captureSystemAudio: boolean): Promise<void> =>
  recorder.value.startRecording({ title: titleOfNow() }, captureSystemAudio);

/** Opens the meeting of a calendar event, if it has one online, and records it. */
export async function joinAndRecord(
  recorder: RecordingSource,
  event: CalendarEvent,
): Promise<void> {
  const { title, attendees, google_event_id: eventId } = event;
  // A card that offers to record it would come too late.
  void window.api.meetings.detection.dismiss('', eventId);
  if (isSafeMeetLink(event.meet_link)) await openLink(event.meet_link);
  await recorder.value.startRecording({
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
  // What comes first is answered first: the main process must know what is being recorded.
  void detection.activateSession(appId, eventId ?? `mic-${crypto.randomUUID()}`);
  await recorder.value.startRecording({ title, calendar_event_id: eventId });
  void detection.clearPending();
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
