import type { CalendarEvent } from './events';
import { minutesOf } from './times';

/** All in pixels: an hour, the column of the hours' names, the lowest event, a left out stretch. */
export const HOUR_H = 48;
export const TIME_W = 38;
export const MIN_BLOCK = 22;
export const GAP_H = 12;

/** A stretch of hours that the grid shows. */
export interface HourSegment {
  startHour: number;
  /** Up to 24. */
  endHour: number;
  /** From the top of the grid to `startHour`. */
  pxOffset: number;
}

export interface PositionedEvent {
  event: CalendarEvent;
  top: number;
  height: number;
}

/** The column of a block of which others may stand in the way. */
export interface Column {
  /** Counted from the left, among the `totalCols` that share the width. */
  col: number;
  totalCols: number;
}

/**
 * The hours around a day's events, and the current one if it is today. Where nothing happens for two
 * hours or more, the grid leaves them out.
 */
export function buildSegments(
  events: readonly CalendarEvent[],
  currentHour?: number,
): HourSegment[] {
  const ranges = timed(events).map(({ start, end }): [number, number] => [
    Math.floor(start / 60),
    Math.max(Math.ceil(end / 60), Math.floor(start / 60) + 1),
  ]);
  if (currentHour !== undefined) ranges.push([currentHour, currentHour + 1]);
  if (ranges.length === 0) ranges.push([8, 18]);
  ranges.sort(([a], [b]) => a - b);

  const segments: HourSegment[] = [];
  for (const [startHour, endHour] of ranges) {
    const last = segments.at(-1);
    if (last && startHour <= last.endHour + 1) last.endHour = Math.max(last.endHour, endHour);
    else segments.push({ startHour, endHour, pxOffset: 0 });
  }
  segments.forEach((segment, index) => {
    if (index > 0) segment.pxOffset = gridHeight(segments.slice(0, index)) + GAP_H;
  });
  return segments;
}

/** Where a minute of the day lies; null when the grid leaves it out. */
export function minuteToPx(minute: number, segments: readonly HourSegment[]): number | null {
  const segment = segments.find(
    ({ startHour, endHour }) => startHour * 60 <= minute && minute <= endHour * 60,
  );
  return segment ? segment.pxOffset + ((minute - segment.startHour * 60) / 60) * HOUR_H : null;
}

export function gridHeight(segments: readonly HourSegment[]): number {
  const last = segments.at(-1);
  return last ? last.pxOffset + (last.endHour - last.startHour) * HOUR_H : 0;
}

export function layoutEvents(
  events: readonly CalendarEvent[],
  segments: readonly HourSegment[],
): (PositionedEvent & Column)[] {
  const blocks = timed(events).map(({ event, start, end }) => {
    const top = minuteToPx(start, segments) ?? 0;
    const bottom = minuteToPx(end, segments) ?? top;
    return { event, top, height: Math.max(MIN_BLOCK, bottom - top) };
  });
  // Hours lie between the events of two segments, however near they are drawn.
  const segmentOf = ({ top }: PositionedEvent) =>
    segments.findLastIndex(({ pxOffset }) => pxOffset <= top);
  return segments.flatMap((_, index) =>
    sideBySide(blocks.filter((block) => segmentOf(block) === index)),
  );
}

/** Blocks that would lie over one another share the width, the longer one first. */
export function sideBySide(blocks: PositionedEvent[]): (PositionedEvent & Column)[] {
  const sorted = blocks.toSorted((a, b) => a.top - b.top || b.height - a.height);
  return clusters(sorted).flatMap((cluster) => {
    /** Where the last block of each column ends. */
    const ends: number[] = [];
    const placed = cluster.map((block) => {
      const free = ends.findIndex((end) => end <= block.top);
      const col = free < 0 ? ends.length : free;
      ends[col] = endOf(block);
      return { ...block, col };
    });
    return placed.map((one) => ({ ...one, totalCols: ends.length }));
  });
}

/** In whole pixels: parts of one are no overlap. */
const endOf = ({ top, height }: PositionedEvent) => Math.floor(top + height);

interface Timed {
  event: CalendarEvent;
  start: number;
  end: number;
}

const timed = (events: readonly CalendarEvent[]): Timed[] =>
  events.filter(({ all_day }) => !all_day).map((event) => ({ event, ...minutesOf(event) }));

/** Runs of blocks of which each overlaps the ones before it. */
function clusters(sorted: readonly PositionedEvent[]): PositionedEvent[][] {
  const all: PositionedEvent[][] = [];
  let latestEnd = Number.NEGATIVE_INFINITY;
  for (const one of sorted) {
    if (one.top < latestEnd) all.at(-1)?.push(one);
    else all.push([one]);
    latestEnd = Math.max(latestEnd, endOf(one));
  }
  return all;
}
