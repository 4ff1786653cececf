/*
 * Lists, searches and shows recorded meetings. The search runs here, not in the backend: it pages
 * through the meetings, keeps those in which hasAll finds every word, and adds the lines that
 * quotes picks. Both rest on hitsIn, and both read the transcript through lines, as `show` does.
 */
import { backend, main, query, required, wholeNumber } from '../_shared/cli.mjs';

const PAGE_SIZE = 50;
/** How many meetings a search looks through, the newest first. */
const MOST = 500;
const FOUND = 5;
const QUOTES = 6;

await main({
  list: {
    takes: ['limit'],
    async run(options) {
      const limit = wholeNumber(options, 'limit', 10, PAGE_SIZE);
      const { meetings } = await backend('GET', `/meetings/${query({ limit, offset: 0 })}`);
      return { result: { meetings: meetings.map((meeting) => about(meeting)) } };
    },
  },

  search: {
    takes: ['query'],
    async run(options) {
      // Combining marks count as part of a word, so a letter with a separate accent doesn't split
      // it. match gives null when there is nothing to find, hence the empty list.
      const words =
        required(options, 'query')
          .toLowerCase()
          .match(/[\p{L}\p{M}\p{N}]+/gu) ?? [];
      const found = [];
      // Stops at MOST meetings, which is ten pages, or once FOUND matches are in.
      for (let offset = 0; offset < MOST && found.length < FOUND; offset += PAGE_SIZE) {
        const page = query({ limit: PAGE_SIZE, offset });
        const { meetings } = await backend('GET', `/meetings/${page}`);
        found.push(...meetings.filter((meeting) => hasAll(meeting, words)));
        // A page that isn't full is the last one.
        if (meetings.length < PAGE_SIZE) break;
      }
      // The last page may have brought more matches than are wanted.
      const shown = found.slice(0, FOUND);
      return {
        result: {
          meetings: shown.map((meeting) => ({ ...about(meeting), said: quotes(meeting, words) })),
        },
      };
    },
  },

  show: {
    takes: ['id'],
    async run(options) {
      const id = encodeURIComponent(required(options, 'id'));
      const meeting = await backend('GET', `/meetings/${id}`);
      return {
        result: { ...about(meeting), notes: meeting.ai_notes, transcript: lines(meeting) },
      };
    },
  },
});

/**
 * The 'en-CA' locale writes the local date as year-month-day.
 */
function about({ id, title, created_at, ai_notes }) {
  return {
    id,
    title,
    date: new Date(created_at).toLocaleDateString('en-CA'),
    ...(ai_notes?.overview && { overview: ai_notes.overview }),
  };
}

function lines({ notes }) {
  return (notes ?? [])
    .flatMap((entry) => entry.transcript_segments ?? [])
    .map(({ speaker, timestamp, text }) => `[${timestamp}] ${speaker}: ${text}`);
}

function hasAll(meeting, words) {
  const { title, attendees, ai_notes } = meeting;
  // Stringifying searches attendees and notes at any depth.
  const text = [title, JSON.stringify([attendees, ai_notes]), ...lines(meeting)].join('\n');
  return hitsIn(text, words) === words.length;
}

/** The sentences that hold most of the words, in their order. */
function quotes(meeting, words) {
  const all = lines(meeting).map((line) => ({ line, hits: hitsIn(line, words) }));
  // The floor of 1 keeps lines without a hit from being quoted when the words occur just in the
  // title or notes. With hits of 0, 2, 1 and 2, the two lines with 2 are chosen.
  const most = Math.max(1, ...all.map(({ hits }) => hits));
  return all
    .filter(({ hits }) => hits === most)
    .slice(0, QUOTES)
    .map(({ line }) => line);
}

function hitsIn(text, words) {
  const lowerCase = text.toLowerCase();
  // Counts words, not occurrences, and parts of words match: 'plan' is found in 'planning'.
  return words.filter((word) => lowerCase.includes(word)).length;
}
