/*
 * Sorts the sentences of a transcript into sections by matching them against patterns, in one pass
 * and in the order of speech. Sentences that fit no topic are gathered apart and come first in the
 * result; sections that stay empty are left out.
 */
import type { TranscriptSegment } from '../../../bridge/meetings';
import type { AiNotes } from './meeting-book';

/** The first that fits takes a sentence. */
const TOPICS: [title: string, signs: RegExp][] = [
  [
    'Next steps',
    /\b(can you(?! (hear|see))|could you|please|i will|i'll|we will|we'll|let's|send|by (mon|tues|wednes|thurs|fri)day|before)\b/i,
  ],
  ['Money', /\b(budget|price|pricing|cost|costs|discount|contract|dollars?|euros?|\$|€)/i],
  ['Questions', /\?|^(what|when|who|how|why|do you|does|is there|are there)\b/i],
];
/**
 * Holds for each section by itself; the earliest sentences stay.
 */
const MOST_ITEMS = 6;

/** Notes without a model: the meeting's own sentences, sorted by what they sound like. */
export function notesFromSentences(segments: TranscriptSegment[]): AiNotes {
  // The caller has to pass at least one segment, since the overview names the last timestamp.
  const speakers = [...new Set(segments.map(({ speaker }) => speaker))];
  const rest: string[] = [];
  const sections = TOPICS.map(([title]) => ({ title, items: [] as string[] }));
  for (const { speaker, text } of segments) {
    for (const sentence of text.match(/[^.!?]+[.!?]*/g) ?? []) {
      const words = sentence.trim();
      // Drops scraps such as "Yes, sure."
      if (words.split(/\s+/).length < 3) continue;
      const topic = TOPICS.findIndex(([, signs]) => signs.test(words));
      // No match gives -1, where sections holds nothing, so the sentence goes to rest.
      (sections[topic]?.items ?? rest).push(`${speaker}: ${words}`);
    }
  }
  return {
    overview:
      `${speakers.join(' and ')} spoke until ${segments.at(-1)?.timestamp}. ` +
      'No model is connected, so these notes hold sentences of the meeting as they were said.',
    sections: [{ title: 'What was said', items: rest }, ...sections]
      .filter(({ items }) => items.length > 0)
      .map(({ title, items }) => ({ title, items: items.slice(0, MOST_ITEMS) })),
  };
}
