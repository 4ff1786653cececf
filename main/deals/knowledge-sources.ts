/*
 * Turns certain deal events into a sentence, its source and some metadata, and passes these to an
 * extractor. passOnKnowledge looks up the event's type in SOURCES, has the entry there compose the
 * text, checks its length and calls the extractor. Event types without an entry are passed over in
 * silence, and a failure on the way ends in the console.
 */
import type { GtmEvent } from '../../bridge/deals';
import { textIn } from './values';

/**
 * Measured on the composed sentence, its fixed words included, not on the event's own content.
 */
const MIN_LENGTH = 20;
/**
 * Cut from the end, so the sender and subject at the start of a long mail survive and the tail of
 * its content is lost.
 */
const MAX_LENGTH = 2000;

/** Finds people, companies and facts in a text. It is neither awaited nor asked how it went. */
export type ExtractEntities = (
  text: string,
  source: 'email' | 'linkedin' | 'calendar',
  eventId: string,
  metadata: Record<string, unknown>,
) => unknown;

interface Knowledge {
  source: Parameters<ExtractEntities>[1];
  text: string;
  metadata: Record<string, unknown>;
}

/**
 * A Map finds only the types listed here; a plain object would also answer to inherited names such
 * as 'constructor'.
 */
const SOURCES = new Map<string, (event: GtmEvent) => Knowledge>(
  Object.entries({
    email_replied: (event) => {
      // The metadata takes the payload's values as they are, missing ones included; only the
      // sentence goes through textIn.
      const { from, subject, threadId } = event.payload;
      const content = textIn(event.payload, 'content', 'snippet');
      return {
        source: 'email',
        text: `Email reply from ${who(event, 'from')}: ${textIn(event.payload, 'subject')}\n${content}`,
        metadata: { from, subject, threadId, direction: 'inbound' },
      };
    },
    linkedin_connection_accepted: (event) => {
      // The payload's company comes before the event's own, and the empty text keeps 'undefined'
      // out of the sentence.
      const company = textIn(event.payload, 'company') || event.companyName || '';
      const { name, profileUrl } = event.payload;
      return {
        source: 'linkedin',
        text: `LinkedIn connection accepted: ${who(event, 'name')} (${textIn(event.payload, 'title')} at ${company})`,
        metadata: { name, company, linkedinUrl: profileUrl },
      };
    },
    linkedin_message_replied: (event) => ({
      source: 'linkedin',
      text: `LinkedIn message from ${who(event, 'from')}: ${textIn(event.payload, 'content')}`,
      metadata: { from: event.payload.from, threadId: event.payload.threadId },
    }),
    meeting_scheduled: ({ payload }) => {
      const { title, attendees, startTime } = payload;
      return {
        source: 'calendar',
        text: `Meeting scheduled: ${textIn(payload, 'title')} with ${namesOf(attendees)}`,
        metadata: { title, attendees, startTime },
      };
    },
    champion_job_changed: (event) => {
      const { name, previousTitle, newTitle, newCompany } = event.payload;
      // The company the person went to comes first; the event's companyName only fills in when the
      // payload names none.
      const company = textIn(event.payload, 'newCompany') || event.companyName || '';
      return {
        source: 'linkedin',
        text: `Job change: ${who(event, 'name')} moved from ${textIn(event.payload, 'previousTitle')} to ${textIn(event.payload, 'newTitle')} at ${company}`,
        metadata: { name, previousTitle, newTitle, newCompany },
      };
    },
  } satisfies Record<string, (event: GtmEvent) => Knowledge>),
);

/** Hands on what an event tells of people and companies. The event itself never fails for it. */
export async function passOnKnowledge(event: GtmEvent, extract: ExtractEntities): Promise<void> {
  // The try covers composing as well as extracting, so a malformed payload can't make the returned
  // promise reject either.
  try {
    const knowledge = SOURCES.get(event.type)?.(event);
    if (!knowledge || knowledge.text.length < MIN_LENGTH) return;
    const { text, source, metadata } = knowledge;
    await extract(text.slice(0, MAX_LENGTH), source, event.id, metadata);
  } catch (error) {
    console.error('[AliveSystem] KG extraction failed:', error);
  }
}

/**
 * The contact's address stands in for a missing name, and 'unknown' for both, so the sentence
 * always has a subject.
 */
const who = ({ payload, contactEmail }: GtmEvent, field: string) =>
  textIn(payload, field) || contactEmail || 'unknown';

/** Attendees are names or, as in the calendar, records of name and e-mail. */
function namesOf(attendees: unknown): string {
  if (!Array.isArray(attendees)) return '';
  // Object() turns null into an empty record, so textIn gets an object to look in. Entries without
  // a usable text are filtered out, or they would leave stray commas: 'Ann', null and 'Bob' give
  // 'Ann, Bob'.
  return attendees
    .map((one) =>
      typeof one === 'string' ? one : textIn(Object(one), 'name', 'displayName', 'email'),
    )
    .filter(Boolean)
    .join(', ');
}
