/*
 * Checks the day grid's arithmetic in pixels, from the choice of hours to the columns of
 * overlapping events.
 */
import { expect, test } from 'vitest';
import { buildSegments, gridHeight, layoutEvents } from './day-grid';
import { at, event } from './events-fixture';

/**
 * Turns each segment into start hour, end hour and offset, relying on the order in which its
 * properties are created.
 */
const segments = (...events: ReturnType<typeof at>[]) =>
  buildSegments(events).map((segment) => Object.values(segment));

test('the grid shows the hours around events, and leaves long gaps out', () => {
  // Two hours of 48 pixels and a gap of 12 put the second segment at 108; its one hour makes the
  // total height 156.
  expect(segments(at('14:00', '15:00'), at('09:00', '10:30'))).toEqual([
    [9, 11, 0],
    [14, 15, 108],
  ]);
  expect(gridHeight(buildSegments([at('14:00', '15:00'), at('09:00', '10:30')]))).toBe(156);
  // A single idle hour isn't worth a gap, so both events share a segment.
  expect(segments(at('09:00', '10:00'), at('11:00', '12:00'))).toEqual([[9, 12, 0]]);
  expect(segments()).toEqual([[8, 18, 0]]);
  expect(gridHeight(buildSegments([], 13))).toBe(48);
});

test('an event that lasts until midnight or longer ends with its day', () => {
  for (const end_time of ['2025-03-06T00:00', '2025-03-06T01:00']) {
    const late = event({ start_time: '2025-03-05T22:00', end_time });
    expect(segments(late)).toEqual([[22, 24, 0]]);
    expect(layoutEvents([late], buildSegments([late]))).toMatchObject([{ top: 0, height: 96 }]);
  }
});

test('events that overlap share the width, the longer one first', () => {
  const place = (...events: ReturnType<typeof at>[]) =>
    layoutEvents(events, buildSegments(events)).map(
      ({ event: { title }, height, col, totalCols }) => [title, height, col, totalCols],
    );
  // The last event reuses the first column, but all three hang together through the middle one and
  // so share a width of two.
  expect(place(at('10:00', '11:00'), at('09:00', '10:00'), at('09:30', '10:30'))).toEqual([
    ['09:00', 48, 0, 2],
    ['09:30', 48, 1, 2],
    ['10:00', 48, 0, 2],
  ]);
  expect(place(at('09:00', '10:00'), at('10:00', '10:10'))).toEqual([
    ['09:00', 48, 0, 1],
    ['10:00', 22, 0, 1],
  ]);
  // The first block is stretched from 8 to 22 pixels and reaches 62, past the second segment's
  // start at 60. They still don't share the width, as they belong to different segments.
  expect(place(at('09:50', '10:00'), at('14:00', '15:00'))).toEqual([
    ['09:50', 22, 0, 1],
    ['14:00', 48, 0, 1],
  ]);
  expect(place(at('09:00', '09:30', 'short'), at('09:00', '11:00', 'long'))).toEqual([
    ['long', 96, 0, 2],
    ['short', 24, 1, 2],
  ]);
});
