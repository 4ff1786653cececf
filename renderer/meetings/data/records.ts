import { z } from 'zod';
import type { TranscriptSegment } from '../../../bridge/meetings';
import { optionalList, reader, text } from '../../app/tolerant';

const transcript = optionalList<TranscriptSegment>(
  z.object({ speaker: text, timestamp: text, text }),
);

const aiNotes = z.object({
  overview: text,
  sections: optionalList(z.object({ title: text, items: optionalList(z.string()) })),
});

const meeting = z.object({
  id: z.string(),
  title: text,
  /** ISO 8601, or nothing. */
  created_at: text.transform((time) => (Number.isNaN(Date.parse(time)) ? '' : time)),
  category: text,
  notes: optionalList(z.object({ transcript_segments: transcript })),
  ai_notes: aiNotes.nullish().catch(null),
});

/** A recorded meeting as the backend keeps it. */
export type MeetingRecord = z.infer<typeof meeting>;
/** What the model made of a meeting, and the user of that. */
export type AiNotes = z.infer<typeof aiNotes>;

export const readMeeting = reader(meeting);

export const readMeetings = reader(
  z.object({ meetings: optionalList(meeting) }).transform(({ meetings }) => meetings),
);
