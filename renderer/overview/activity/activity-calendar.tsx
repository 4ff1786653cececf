/*
 * Shows in a dialog what the agent worked on, by day, week or month. Work, conversations and the
 * set of running ones are merged into one list of entries, from which the view, the date and the
 * search text pick what is listed. The week and month views put a grid of days above that list,
 * and a click on a day leads to the day view of that date. The grid counts from the whole list, so
 * a search changes the rows but not the dots.
 */
import { isSameDay, isSameMonth } from 'date-fns';
import { CalendarDays, ChevronLeft, ChevronRight } from 'lucide-react';
import { useMemo, useState } from 'react';
import { dateFormat } from '../../app/date-format';
import { counted } from '../../app/words';
import { useConversations, useRunningConversations, useWork } from '../../chat';
import { Button, Dialog, EmptyState, FilterPills, IconButton, SearchField } from '../../ui';
import styles from './activity-calendar.module.css';
import {
  entriesOf,
  getMonthDates,
  getTasksForView,
  getWeekDates,
  move,
  type TaskEntry,
  type View,
} from './calendar-entries';
import { CalendarEntry } from './calendar-entry';

/**
 * The "as const" keeps each id a literal type instead of a plain string, in line with View.
 */
const VIEWS = [
  { id: 'day', label: 'Day' },
  { id: 'week', label: 'Week' },
  { id: 'month', label: 'Month' },
] as const;

interface Props {
  onClose: () => void;
  /** Opens the conversation of an entry where that began. */
  onShow: (conversationId: string, messageId: string) => void;
}

/** What the agent worked on, by the day on which it began. */
export function ActivityCalendar({ onClose, onShow }: Props) {
  const work = useWork();
  const conversations = useConversations();
  const running = useRunningConversations();
  // Merging compares conversations with the work, so it runs again when one of its three sources
  // changes and not at each letter typed into the search.
  const entries = useMemo(
    () => entriesOf(work, conversations, running),
    [work, conversations, running],
  );
  const [view, setView] = useState<View>('day');
  // Any moment inside the period will do, since the helpers work out its bounds. The function form
  // reads the clock for the first render only.
  const [date, setDate] = useState(() => new Date());
  const [search, setSearch] = useState('');
  // Holds a single id, so opening one entry closes the one before.
  const [expanded, setExpanded] = useState<string>();
  const shown = getTasksForView(entries, view, date, search);
  // Moves by the unit of the present view: -1 goes back one day, one week or one month.
  const step = (steps: number) => setDate(move(date, view, steps));

  return (
    <Dialog open wide title="Task Calendar" onClose={onClose}>
      <div className={styles.bar}>
        <FilterPills label="Show by" options={VIEWS} value={view} onChange={setView} />
        <span className={styles.period}>
          <IconButton label={`Previous ${view}`} onClick={() => step(-1)}>
            <ChevronLeft aria-hidden />
          </IconButton>
          <strong aria-live="polite">{periodLabel(date, view)}</strong>
          <IconButton label={`Next ${view}`} onClick={() => step(1)}>
            <ChevronRight aria-hidden />
          </IconButton>
        </span>
      </div>
      <SearchField
        label="Search tasks"
        placeholder="Search tasks..."
        value={search}
        onChange={setSearch}
      />
      {view !== 'day' && (
        <Days
          dates={view === 'week' ? getWeekDates(date) : getMonthDates(date)}
          view={view}
          selected={date}
          entries={entries}
          onSelect={(day) => {
            // Both changes are needed: the date picks the day, and the view lists it and takes the
            // grid away.
            setDate(day);
            setView('day');
          }}
        />
      )}
      <ul className={styles.entries}>
        {shown.map((entry) => (
          <CalendarEntry
            key={entry.id}
            entry={entry}
            isExpanded={expanded === entry.id}
            onExpand={(isExpanded) => setExpanded(isExpanded ? entry.id : undefined)}
            onShow={() => onShow(entry.conversationId, entry.requestId ?? '')}
          />
        ))}
      </ul>
      {shown.length === 0 && (
        <EmptyState
          icon={CalendarDays}
          title={search ? 'No matching tasks' : 'No tasks for this period'}
          text={search ? 'Try a different search term' : 'Tasks you start will appear here'}
        />
      )}
      <footer className={styles.foot}>
        {shown.length} of {counted(entries.length, 'task')}
        <Button size="sm" onClick={() => setDate(new Date())}>
          Today
        </Button>
      </footer>
    </Dialog>
  );
}

/**
 * Must begin with the same weekday as the dates from getWeekDates and getMonthDates. The cells
 * simply follow one another, so another first day would put each date under the wrong name.
 */
const DAY_NAMES = ['Sun', 'Mon', 'Tue', 'Wed', 'Thu', 'Fri', 'Sat'];

interface DaysProps {
  /**
   * Whole weeks, first day first; the grid adds no empty cells of its own.
   */
  dates: readonly Date[];
  view: 'week' | 'month';
  selected: Date;
  entries: readonly TaskEntry[];
  onSelect: (day: Date) => void;
}

function Days({ dates, view, selected, entries, onSelect }: DaysProps) {
  const today = new Date();
  return (
    <div className={styles.days}>
      {DAY_NAMES.map((name) => (
        <small key={name} aria-hidden>
          {name}
        </small>
      ))}
      {dates.map((day) => {
        // Stands in full in the button's label, because the dots are hidden from screen readers
        // and, in the week view, stop at one.
        const count = entries.filter(({ startedAt }) => isSameDay(startedAt, day)).length;
        return (
          <button
            key={day.getTime()}
            type="button"
            aria-label={`${longDay(day)}, ${counted(count, 'task')}`}
            aria-current={isSameDay(day, today) ? 'date' : undefined}
            aria-pressed={isSameDay(day, selected)}
            data-outside={view === 'month' && !isSameMonth(day, selected)}
            onClick={() => onSelect(day)}
          >
            {day.getDate()}
            <Dots count={view === 'week' ? Math.min(count, 1) : count} />
          </button>
        );
      })}
    </div>
  );
}

/** Up to three are told apart. */
function Dots({ count }: { count: number }) {
  // Counts of 1 to 3 give as many dots. Beyond that a single dot stands for one entry and the text
  // for the rest, so 5 shows one dot and "+4".
  const dots = count > 3 ? 1 : count;
  return (
    <span className={styles.dots} aria-hidden>
      {['first', 'second', 'third'].slice(0, dots).map((dot) => (
        <i key={dot} />
      ))}
      {count > 3 && `+${count - 1}`}
    </span>
  );
}

/**
 * These formatters are made once, when the module loads. The components above may use them because
 * they read them only when they render.
 */
const longDay = dateFormat({ dateStyle: 'full' });
const monthAndDay = dateFormat({ month: 'short', day: 'numeric' });
const monthAndYear = dateFormat({ month: 'long', year: 'numeric' });
const wholeDay = dateFormat({
  month: 'short',
  day: 'numeric',
  year: 'numeric',
});

function periodLabel(date: Date, view: View): string {
  if (view === 'day') return wholeDay(date);
  if (view === 'month') return monthAndYear(date);
  // A week is named by its first and last day, so 4 March 2026 gives the span from 1 to 7 March.
  // The list holds seven days, which is why neither end can be missing.
  const week = getWeekDates(date);
  return `${monthAndDay(week[0]!)} - ${monthAndDay(week.at(-1)!)}`;
}
