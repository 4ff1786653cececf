/*
 * Holds which week is shown and which event is selected, and passes both to whichever layout the
 * measured width allows. No columns means the list, which gets the join handler itself; otherwise
 * the grid is drawn, with a panel beneath for the selected event. Both layouts share one
 * selection, so it survives a change of width.
 */
import { addWeeks } from 'date-fns';
import { useRef, useState } from 'react';
import type { CalendarEvent } from './events';
import { ListMode } from './list-mode';
import { Stepper } from './stepper';
import { useContainerWidth } from './use-container-width';
import { getColumnCount, getWeekDays } from './week';
import { WeekEventPanel } from './week-event-panel';
import { WeekGrid } from './week-grid';

interface Props {
  events: readonly CalendarEvent[];
  now: Date;
  onJoinAndRecord: (event: CalendarEvent) => void;
}

/** A week from Monday to Sunday: a grid, or where that has no room a list. */
export function CalendarWeekView({ events, now, onJoinAndRecord }: Props) {
  // Counted from the week of now, not from a fixed date: a view left open past Sunday moves on to
  // the new week.
  const [weekOffset, setWeekOffset] = useState(0);
  // An id instead of the event, so the panel follows newly loaded data and goes away when the
  // event does.
  const [selectedId, setSelectedId] = useState<string>();
  const box = useRef<HTMLDivElement>(null);
  // The width is 0 until it has been measured, so the first render takes the list. The measured
  // box must therefore be the outer element, which stays in place when the layout changes.
  const cols = getColumnCount(useContainerWidth(box));
  const weekDays = getWeekDays(addWeeks(now, weekOffset));
  const [monday, sunday] = [weekDays[0]!, weekDays[6]!];
  const selected = events.find(({ id }) => id === selectedId);
  // Selecting the selected event again clears the selection.
  const select = (id: string) => setSelectedId(id === selectedId ? undefined : id);

  return (
    <div ref={box}>
      <Stepper
        unit="week"
        title={`${dayAndMonth(monday)} – ${dayAndMonth(sunday)}`}
        from={monday}
        to={sunday}
        now={now}
        offset={weekOffset}
        onChange={setWeekOffset}
      />
      {cols === 0 ? (
        <ListMode
          weekDays={weekDays}
          events={events}
          now={now}
          selectedId={selectedId}
          onSelect={select}
          onJoinAndRecord={onJoinAndRecord}
        />
      ) : (
        <>
          <WeekGrid
            // Another week, or another width, begins anew.
            key={`${weekOffset} ${cols}`}
            days={weekDays}
            cols={cols}
            events={events}
            now={now}
            isThisWeek={weekOffset === 0}
            selectedId={selectedId}
            onSelect={select}
          />
          {selected && (
            <WeekEventPanel
              event={selected}
              onClose={() => setSelectedId(undefined)}
              onJoinAndRecord={onJoinAndRecord}
            />
          )}
        </>
      )}
    </div>
  );
}

const dayAndMonth = (day: Date) =>
  day.toLocaleDateString(undefined, { day: 'numeric', month: 'short' });
