/*
 * Supplies two finished meetings, each with a transcript and the notes that belong to it. The
 * transcripts are short tuples that a helper turns into the segments of a single note, and the
 * times are counted back from today. The notes are written by hand rather than derived, so whoever
 * changes a transcript has to change its overview and sections as well.
 */
import { randomUUID } from 'node:crypto';
import { DEMO_MEETING_ID } from '../demo';
import type { AiNotes, Meeting } from './meeting-book';

/**
 * The timestamps are text and rise from line to line; nothing here sorts them, so the order of the
 * tuples is the order of the transcript.
 */
type Line = [timestamp: string, speaker: string, text: string];

/**
 * "You" is the demo user, and "Speaker" stands for everybody on the other side. The price, the
 * thirty people and the Friday deadline come back in the notes below.
 */
const WALK_THROUGH: Line[] = [
  [
    '00:02',
    'Speaker',
    'Hi Maya, thanks for making the time. I have Sofia from operations with me.',
  ],
  ['00:09', 'You', 'Great to meet you both. Shall I show you how a territory plan is made?'],
  [
    '00:16',
    'Speaker',
    'Please. Today we do it in a spreadsheet, and it takes us most of a quarter.',
  ],
  [
    '00:25',
    'You',
    'With us it takes an afternoon. You bring your accounts, and the plan balances them.',
  ],
  ['00:38', 'Speaker', 'Does it know about our partner deals in Berlin?'],
  ['00:44', 'You', 'It can. You mark them once, and they stay with the partner team.'],
  ['00:57', 'Speaker', 'That would help. What is the price for thirty people?'],
  ['01:03', 'You', 'Nine hundred euros a month, and the first two months are half price.'],
  ['01:12', 'Speaker', 'Fine. Send me the offer before Friday and I will take it to our board.'],
  ['01:20', 'You', 'You will have it tomorrow. I add the case study about fair quotas.'],
];
/**
 * The notes restate its figures in digits: eighty two percent becomes 82 %, and forty thousand
 * becomes 40,000.
 */
const REVIEW: Line[] = [
  ['00:03', 'You', 'Good morning Tomas. Let us look at the quarter together.'],
  ['00:08', 'Speaker', 'Morning. We are at eighty two percent of the plan, the north is behind.'],
  ['00:17', 'You', 'The north has two open positions. That explains most of it.'],
  ['00:26', 'Speaker', 'Right. I would like to roll out the new plan in two steps, spring first.'],
  ['00:35', 'You', 'That works. Then we start with the Stockholm team in March.'],
  ['00:43', 'Speaker', 'The budget for this year is forty thousand, and it is approved.'],
  ['00:51', 'You', 'Thank you. I write the schedule down and send it to you on Monday.'],
];

/** Two meetings that the demo user has recorded; the accounts speak of the older one. */
export function demoMeetings(): Meeting[] {
  // The first meeting gets a new id on each call. The second has the fixed one, because the
  // meeting activities in the demo accounts refer to it. Its 14 days also agree with the history
  // there, where the completed quarterly review is 3 + 11 = 14 days old.
  return [
    meeting(randomUUID(), 'Product walk-through with Oakline', 'Sales call', 2, WALK_THROUGH, {
      overview:
        'Oakline plans its territories in a spreadsheet, which takes most of a quarter. Ines Calder wants an offer for thirty people to take to her board.',
      sections: [
        {
          title: 'What they need',
          items: [
            'A plan in days instead of a quarter',
            'Partner deals in Berlin stay with the partner team',
          ],
        },
        { title: 'Price', items: ['900 € a month for thirty people, two months at half price'] },
        {
          title: 'Next steps',
          items: ['Send the offer before Friday', 'Add the case study about fair quotas'],
        },
      ],
    }),
    meeting(DEMO_MEETING_ID, 'Quarterly review with Northfold', 'Customer', 14, REVIEW, {
      overview:
        'Northfold is at 82 % of its plan; two open positions in the north explain most of the gap. The new plan starts with the Stockholm team.',
      sections: [
        {
          title: 'Decisions',
          items: ['Roll-out in two steps, Stockholm first', 'Budget of 40,000 is approved'],
        },
        { title: 'Next steps', items: ['Send Tomas the schedule on Monday'] },
      ],
    }),
  ];
}

/**
 * Makes a meeting without a calendar event or attendees. One moment serves as its date, its
 * creation time and that of its note, so the three can't drift apart.
 */
function meeting(
  id: string,
  title: string,
  category: string,
  daysAgo: number,
  lines: Line[],
  ai_notes: AiNotes,
): Meeting {
  const date = new Date();
  // setDate carries over into earlier months: on the 5th, 14 days back is day −9, which is counted
  // from the end of the month before.
  date.setDate(date.getDate() - daysAgo);
  // Set in local time, so the meeting took place at 10:30 for the user, whatever the hour of the
  // call.
  date.setHours(10, 30, 0, 0);
  const created_at = date.toISOString();
  // Only the shape changes here: each tuple becomes an object with named fields, in the same
  // order.
  const transcript_segments = lines.map(([timestamp, speaker, text]) => ({
    speaker,
    timestamp,
    text,
  }));
  return {
    id,
    title,
    date: created_at,
    calendar_event_id: null,
    attendees: [],
    created_at,
    category,
    notes: [{ id: randomUUID(), created_at, transcript_segments }],
    ai_notes,
  };
}
