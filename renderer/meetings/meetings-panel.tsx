/*
 * Renders the meetings panel: a header with the buttons to record and to add events, and beneath
 * it the schedule and the notes, or the notes alone where there is no calendar. Calendar events
 * and the current time are read once here and handed down, while the recorder's state is read
 * field by field. The hook useTab holds the chosen tab and moves it by itself when a meeting is
 * waiting to be opened or a recording has been processed. What is really shown is derived from
 * that tab and from whether there is a calendar, so the choice itself is kept through a time
 * without one.
 */
import { Plus, X } from 'lucide-react';
import { type RefObject, useEffect, useEffectEvent, useRef, useState } from 'react';
import { Kept } from '../app/in-sight';
import { useNow } from '../app/timers';
import { useUI, useUIState } from '../app/ui-state';
import { isTypedIn, useVisited } from '../app/views';
import { counted } from '../app/words';
import { Badge, Banner, Button, IconButton, LiveDot, PanelHeader, Tabs } from '../ui';
import { ScheduleTab } from './calendar/schedule-tab';
import { DAYS_AROUND } from './calendar/stepper';
import { getEventsForDay } from './calendar/times';
import { useCalendarEvents } from './calendar/use-calendar-events';
import { useOnNotesMade } from './data/queries';
import styles from './meetings-panel.module.css';
import { NotesTab } from './notes/notes-tab';
import { RecordButton } from './record-button';
import { RecordingStatus } from './recording/recording-status';
import { useRecorder, useRecording } from './recording/use-recording';
import { joinAndRecord, recordNow } from './start-meeting';

const TABS = [
  { id: 'schedule', label: 'Schedule' },
  { id: 'notes', label: 'Notes' },
] as const;
/**
 * Derived from the list above, so it is 'schedule' | 'notes' and grows with the list. This needs
 * the "as const" there; without it the ids would be plain strings.
 */
type TabId = (typeof TABS)[number]['id'];

/** The user's calendar, their recordings, and the notes of what was recorded. */
export function MeetingsPanel() {
  const { setActiveSidebarItem, openSettings } = useUI();
  const { activeSidebarItem } = useUIState();
  // One clock serves the count in the header and both tabs, so that they agree on which day is
  // today.
  const now = useNow(60_000);
  const calendar = useCalendarEvents(DAYS_AROUND, DAYS_AROUND);
  const panel = useRef<HTMLDivElement>(null);
  const [tab, setTab] = useTab(panel);
  const [isAdding, setIsAdding] = useState(false);
  const recorder = useRecorder();
  const isRecording = useRecording((recording) => recording.isRecording);
  const isPaused = useRecording((recording) => recording.isPaused);
  const isStarting = useRecording((recording) => recording.isStarting);
  const error = useRecording((recording) => recording.error);

  // Until it is known, most people have one.
  const hasCalendar = calendar.connected || calendar.loading || calendar.failure !== null;
  // With no connection, no loading and no failure, this is 'notes' even while tab is still
  // 'schedule'. Once a calendar is connected, the stored tab counts again.
  const shownTab = hasCalendar ? tab : 'notes';
  // The schedule is rendered whenever there is a calendar, but the notes wait until their tab is
  // among the visited ones. After that, both are hidden rather than removed when the other is
  // shown.
  const visited = useVisited(shownTab);
  const todayCount = getEventsForDay(calendar.events, now).length;
  return (
    <div ref={panel} className={styles.panel} data-demo-tour="meetings-panel">
      <PanelHeader
        title="Meetings"
        subtitle={
          // Its line is there from the start, so that nothing moves.
          calendar.loading
            ? '\u00a0'
            : calendar.connected && `${counted(todayCount, 'meeting')} today`
        }
      >
        {isRecording ? (
          !isPaused && (
            <Badge tone="error">
              <LiveDot tone="error" />
              Live
            </Badge>
          )
        ) : (
          <>
            <RecordButton
              isStarting={isStarting}
              onRecord={(withSystemAudio) => void recordNow(recorder, withSystemAudio)}
            />
            {!hasCalendar && (
              <Button size="sm" aria-label="Connect Google Calendar" onClick={openSettings}>
                Connect Calendar
              </Button>
            )}
            {calendar.connected && (
              <IconButton
                label={isAdding ? 'Close add event' : 'Add event'}
                className={isAdding ? styles.adding : ''}
                onClick={() => {
                  // Closing by this button and the end reported by the schedule both lead to the
                  // same state, so the icon and its label follow either.
                  setIsAdding(!isAdding);
                  // The form for a new event is part of the schedule, so pressing the button from
                  // the notes has to bring that tab to the front.
                  setTab('schedule');
                }}
              >
                {isAdding ? <X /> : <Plus />}
              </IconButton>
            )}
          </>
        )}
        <IconButton label="Close" tooltipSide="left" onClick={() => setActiveSidebarItem('home')}>
          <X />
        </IconButton>
      </PanelHeader>
      {hasCalendar && (
        <div data-demo-tour="meetings-tabs">
          <Tabs ofPanel label="Meetings sections" tabs={TABS} value={tab} onChange={setTab} />
        </div>
      )}
      {error && !isRecording && (
        <Banner
          tone="error"
          className={styles.error}
          action={
            <IconButton label="Dismiss" onClick={recorder.value.dismissError}>
              <X />
            </IconButton>
          }
        >
          {error}
        </Banner>
      )}
      <RecordingStatus />
      {hasCalendar && (
        <Kept className={styles.section} hidden={shownTab !== 'schedule'}>
          <ScheduleTab
            calendar={calendar}
            now={now}
            todayCount={todayCount}
            isAdding={isAdding}
            onAddingEnd={() => setIsAdding(false)}
            onJoinAndRecord={(event) => void joinAndRecord(recorder, event)}
          />
        </Kept>
      )}
      {visited.includes('notes') && (
        <Kept className={styles.section} hidden={shownTab !== 'notes'}>
          <NotesTab now={now} isInView={activeSidebarItem === 'meetings' && shownTab === 'notes'} />
        </Kept>
      )}
    </div>
  );
}

/** The open tab, which changes by itself when there are notes to show and nobody is writing. */
function useTab(panel: RefObject<HTMLElement | null>) {
  const [tab, setTab] = useState<TabId>('schedule');
  const { pendingMeetingId } = useUIState();
  const stage = useRecording((recording) => recording.processingStage);
  // The stage at the last run of the effect below. It is a ref since only the step from one stage
  // to the next matters, and storing it must not cause another render.
  const lastStage = useRef(stage);
  const refresh = useOnNotesMade();
  // As an effect event it calls the newest refresh without being a dependency, so a new refresh
  // function does not run the effect again.
  const onNotesMade = useEffectEvent(() => void refresh());

  // Runs when the id changes, not at each render: the user can go back to the schedule while the
  // same meeting is still pending.
  useEffect(() => {
    if (pendingMeetingId !== null) setTab('notes');
  }, [pendingMeetingId]);
  useEffect(() => {
    // Any stage that ends in none reads the data again, but only an end after 'done' may also turn
    // the tab. From 'done' to none, the first run stores 'done', and the second finds it here.
    if (!stage && lastStage.current) onNotesMade();
    // Once one has read that a recording is ready.
    if (!stage && lastStage.current === 'done' && !isTypedIn(panel)) setTab('notes');
    // This has to stay last. Stored before the checks, the stage would be compared with itself and
    // neither of them could hold.
    lastStage.current = stage;
  }, [stage, panel]);
  return [tab, setTab] as const;
}
