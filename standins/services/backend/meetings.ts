/*
 * Serves a user's recorded meetings: listing, creating and editing them, saving transcripts and
 * writing notes. Handlers for a single meeting go through found, which opens the user's book and
 * refuses an unknown id with 404; read checks bodies against a schema and refuses with 422. Edits
 * are made on the meeting object itself, so book.changed() has to follow them. The notes come from
 * the model when a key is set, and otherwise from the transcript's own sentences.
 */
import { randomUUID } from 'node:crypto';
import { z } from 'zod';
import { fields } from '../http';
import { askModel } from './chat-message';
import { type AiNotes, type Meeting, MeetingBook } from './meeting-book';
import { notesFromSentences } from './meeting-notes';
import { type BackendCall, type BackendRoute, Refusal } from './route';

const segments = z.array(
  z.object({ speaker: z.string(), timestamp: z.string(), text: z.string() }),
);
/**
 * Checks both what a user edits and what the model returns. A missing overview becomes empty text,
 * but missing sections are refused.
 */
const aiNotes = z.object({
  overview: z.string().default(''),
  sections: z.array(z.object({ title: z.string(), items: z.array(z.string()) })),
});
const newMeeting = z.object({
  title: z.string().min(1),
  date: z.string().nullish(),
  calendar_event_id: z.string().nullish(),
  attendees: z.array(z.unknown()).nullish(),
});
/**
 * Any selection of these fields will do, while an unknown key is refused. That keeps a PATCH from
 * overwriting id or notes, as the handler assigns whatever passes.
 */
const changes = z
  .object({ title: z.string(), category: z.string(), ai_notes: aiNotes })
  .partial()
  .strict();

export const meetingRoutes: BackendRoute[] = [
  {
    method: 'GET',
    pattern: '/meetings',
    // A missing limit, one that is no number and 0 all fall back to 15.
    handler: ({ store, userId, query }) => ({
      meetings: new MeetingBook(store, userId).page(
        Number(query.get('limit')) || 15,
        Number(query.get('offset')) || 0,
      ),
    }),
  },
  { method: 'GET', pattern: '/meetings/recipes', handler: () => ({ recipes: [] }) },
  {
    // Telling an echo from an answer takes a better ear: whoever asks merges by itself then.
    method: 'POST',
    pattern: '/meetings/deduplicate',
    handler: () => ({ segments: [] }),
  },
  { method: 'GET', pattern: '/meetings/:id', handler: (call) => found(call).meeting },
  {
    method: 'POST',
    pattern: '/meetings',
    handler: ({ store, userId, body }) => {
      const { title, date, calendar_event_id, attendees } = read(newMeeting, body);
      return new MeetingBook(store, userId).add({
        title,
        date: date ?? null,
        calendar_event_id: calendar_event_id ?? null,
        attendees: attendees ?? [],
      });
    },
  },
  {
    method: 'PATCH',
    pattern: '/meetings/:id',
    handler: (call) => {
      const { book, meeting } = found(call);
      // The body is checked before anything is assigned, so a refused one leaves the meeting as it
      // was.
      Object.assign(meeting, read(changes, call.body));
      book.changed();
      return meeting;
    },
  },
  {
    method: 'POST',
    pattern: '/meetings/:id/notes',
    handler: (call) => {
      const { book, meeting } = found(call);
      const transcript_segments = read(segments, fields(call.body).transcript_segments);
      const created_at = new Date().toISOString();
      // Saving again adds an entry and keeps the earlier ones; structure reads them all.
      meeting.notes.push({ id: randomUUID(), created_at, transcript_segments });
      book.changed();
      return meeting;
    },
  },
  {
    method: 'POST',
    pattern: '/meetings/:id/structure',
    handler: async (call) => {
      const { book, meeting } = found(call);
      // If this throws, the earlier notes stay and nothing is reported as changed.
      meeting.ai_notes = await structure(meeting);
      book.changed();
      return meeting;
    },
  },
  {
    method: 'POST',
    pattern: '/sharing/meetings/:id/share',
    handler: (call) => ({ meeting_id: found(call).meeting.id }),
  },
];

function found({ store, userId, params }: BackendCall) {
  const book = new MeetingBook(store, userId);
  const meeting = book.find(params.id!);
  if (!meeting) throw new Refusal(404, 'Meeting not found');
  return { book, meeting };
}

function read<Value>(schema: z.ZodType<Value>, value: unknown): Value {
  const { success, data, error } = schema.safeParse(value);
  if (success) return data;
  // Only the first issue is told, after its path: a section without a title reads
  // "ai_notes.sections.0.title: …". An issue with the value as a whole has no path and is put down
  // to "body".
  const [issue] = error.issues;
  throw new Refusal(422, `${issue?.path.join('.') || 'body'}: ${issue?.message}`);
}

const PROMPT = `Write the notes of this meeting. Return ONLY JSON of this shape:
{"overview": "two or three sentences", "sections": [{"title": "…", "items": ["…"]}]}
Three to five sections; the last one is "Next steps" when any were agreed.`;

async function structure({ title, notes }: Meeting): Promise<AiNotes> {
  // Joins the transcripts in the order in which they were saved.
  const said = notes.flatMap((entry) => entry.transcript_segments);
  if (said.length === 0) throw new Refusal(422, 'This meeting has no transcript yet');
  const key = process.env.ANTHROPIC_API_KEY;
  if (!key) return notesFromSentences(said);
  const lines = said.map(({ speaker, timestamp, text }) => `[${timestamp}] ${speaker}: ${text}`);
  const answer = await askModel(`${PROMPT}\n\nMeeting: ${title}\n${lines.join('\n')}`, key);
  try {
    // Takes everything from the first brace to the last, so words or a code fence around the JSON
    // do no harm. JSON that can't be parsed or has another shape ends in the 502 below.
    return aiNotes.parse(JSON.parse(/\{[\s\S]*\}/.exec(answer)?.[0] ?? ''));
  } catch {
    throw new Refusal(502, 'The model gave no notes that can be read');
  }
}
