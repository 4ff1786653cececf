/*
 * Checks the functions behind the notes view with small made-up transcripts: grouping by speaker,
 * the spacing of times, plain-text copies, names of days and search. The tests call them directly,
 * without rendering anything.
 */
import { expect, test } from 'vitest';
import { readMeetings } from '../data/records';
import { formatAiForCopy, formatTranscriptForCopy } from './copy-formats';
import { relativeDate } from './days';
import { meetingType } from './meeting-row';
import { matches } from './search';
import { blocksWithTime, buildSpeakerBlocks } from './transcript';

const said = (speaker: string, timestamp = '00:00', text = 'Hi') => ({ speaker, timestamp, text });

test('what one speaker says without a break stands together', () => {
  const blocks = buildSpeakerBlocks([said('You'), said('You'), said('Speaker'), said('You')]);
  expect(blocks.map(({ speaker, paragraphs }) => [speaker, paragraphs.length])).toEqual([
    ['You', 2],
    ['Speaker', 1],
    ['You', 1],
  ]);
});

test('the time stands there every half a minute', () => {
  // Each has its own speaker, so nothing merges. 00:20 is only 20 seconds after the shown 00:00
  // and is left out; 00:35 is measured from 00:00 as well, not from 00:20.
  const times = ['00:00', '00:20', '00:35', '01:10', '1:00:00'];
  const blocks = buildSpeakerBlocks(times.map((time, index) => said(`${index}`, time)));
  expect([...blocksWithTime(blocks)].map((block) => block.startTimestamp)).toEqual([
    '00:00',
    '00:35',
    '01:10',
    '1:00:00',
  ]);
});

test('copies are plain text', () => {
  expect(formatTranscriptForCopy([said('You'), said('Ada', '01:02', 'Bye')])).toBe(
    'You [00:00]: Hi\n\nAda [01:02]: Bye',
  );
  const sections = [
    { title: 'Price', items: ['High', 'Fair'] },
    { title: 'Open', items: [] },
  ];
  // An empty overview adds no paragraph, while a section without items keeps its heading.
  expect(formatAiForCopy('Acme', { overview: '', sections })).toBe(
    '# Acme\n\n## Price\n- High\n- Fair\n\n## Open',
  );
  expect(formatAiForCopy('Acme', { overview: 'Good.', sections: [] })).toBe('# Acme\n\nGood.');
});

test('days are named by the calendar, not by hours', () => {
  // One minute past midnight on the 12th: 23:59 on the 11th is two minutes ago and still
  // yesterday. Six days back gives a weekday; seven would be the same weekday as today and gives
  // the date.
  const now = new Date(2025, 2, 12, 0, 1);
  const day = (date: number, hour = 12) =>
    relativeDate(new Date(2025, 2, date, hour, 59).toISOString(), now);
  const weekday = new Date(2025, 2, 6).toLocaleDateString(undefined, { weekday: 'long' });
  expect([day(12), day(11, 23), day(6), day(5)]).toEqual([
    'Today',
    'Yesterday',
    weekday,
    new Date(2025, 2, 5).toLocaleDateString(undefined, { month: 'short', day: 'numeric' }),
  ]);
});

test('a meeting is found by its title and by what was said', () => {
  // The first note has no segments at all; matches calls some() on each note's list, so
  // readMeetings has to fill one in.
  const [meeting] = readMeetings({
    meetings: [{ id: '1', title: 'Acme', notes: [{}, { transcript_segments: [said('You')] }] }],
  });
  // 'you' only occurs as the speaker, which is not searched.
  expect(['', 'aCM', 'HI', 'you'].map((search) => matches(meeting!, search))).toEqual([
    true,
    true,
    true,
    false,
  ]);
  expect(['Recording 3/5', 'Call on Zoom', 'Budget review'].map(meetingType)).toEqual([
    'recording',
    'video',
    'generic',
  ]);
});
