import { useMutation } from '@tanstack/react-query';
import { Plus, X } from 'lucide-react';
import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { errorText } from '../app/friendly-errors';
import { useNow } from '../app/timers';
import { useUI, useUIState } from '../app/ui-state';
import { useVisited } from '../app/views';
import { counted } from '../app/words';
import { Badge, Banner, Button, IconButton, LiveDot, PanelHeader, Tabs } from '../ui';
import { ScheduleTab } from './calendar/schedule-tab';
import { DAYS_AROUND } from './calendar/stepper';
import { getEventsForDay } from './calendar/times';
import { useCalendarEvents } from './calendar/use-calendar-events';
import { useRefreshMeetings } from './data/queries';
import styles from './meetings-panel.module.css';
import { NotesTab } from './notes/notes-tab';
import { RecordButton } from './record-button';
import { RecordingStatus } from './recording/recording-status';
import { type RecordingSource, useRecorder, useRecording } from './recording/use-recording';
import { joinAndRecord, recordNow } from './start-meeting';

const TABS = [
  { id: 'schedule', label: 'Schedule' },
  { id: 'notes', label: 'Notes' },
] as const;
type TabId = (typeof TABS)[number]['id'];

/** The user's calendar, their recordings, and the notes of what was recorded. */
export function MeetingsPanel() {
  const { setActiveSidebarItem, openSettings } = useUI();
  const { activeSidebarItem } = useUIState();
  const now = useNow(60_000);
  const calendar = useCalendarEvents(DAYS_AROUND, DAYS_AROUND);
  const [tab, setTab] = useTab();
  const [isAdding, setIsAdding] = useState(false);
  const { isRecording, isStarting, error, dismissError, start } = useStart();

  // Until it is known, most people have one.
  const hasCalendar = calendar.connected || calendar.loading || calendar.failure !== null;
  const shownTab = hasCalendar ? tab : 'notes';
  const visited = useVisited(shownTab);
  const todayCount = getEventsForDay(calendar.events, now).length;
  return (
    <div className={styles.panel} data-demo-tour="meetings-panel">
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
          <Badge tone="error">
            <LiveDot tone="error" />
            Live
          </Badge>
        ) : (
          <>
            <RecordButton
              isStarting={isStarting}
              onRecord={(withSystemAudio) =>
                start((recorder) => recordNow(recorder, withSystemAudio))
              }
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
                  setIsAdding(!isAdding);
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
            <IconButton label="Dismiss" onClick={dismissError}>
              <X />
            </IconButton>
          }
        >
          {error}
        </Banner>
      )}
      <RecordingStatus />
      {hasCalendar && (
        <div className={styles.section} hidden={shownTab !== 'schedule'}>
          <ScheduleTab
            calendar={calendar}
            now={now}
            todayCount={todayCount}
            isAdding={isAdding && !isRecording}
            onAddingEnd={() => setIsAdding(false)}
            onJoinAndRecord={(event) => start((recorder) => joinAndRecord(recorder, event))}
          />
        </div>
      )}
      {visited.includes('notes') && (
        <div className={styles.section} hidden={shownTab !== 'notes'}>
          <NotesTab now={now} isInView={activeSidebarItem === 'meetings' && shownTab === 'notes'} />
        </div>
      )}
    </div>
  );
}

/** The open tab, which changes by itself when there are notes to show. */
function useTab() {
  const [tab, setTab] = useState<TabId>('schedule');
  const { pendingMeetingId } = useUIState();
  const isDone = useRecording((recording) => recording.processingStage === 'done');
  const wasDone = useRef(false);
  const refresh = useRefreshMeetings();
  const showNotes = useEffectEvent(() => {
    void refresh();
    setTab('notes');
  });

  useEffect(() => {
    if (pendingMeetingId !== null) setTab('notes');
  }, [pendingMeetingId]);
  useEffect(() => {
    // Once one has read that a recording is ready.
    if (wasDone.current && !isDone) showNotes();
    wasDone.current = isDone;
  }, [isDone]);
  return [tab, setTab] as const;
}

/** Starts recordings, one at a time, and tells why one could not be started. */
function useStart() {
  const recorder = useRecorder();
  const isRecording = useRecording((recording) => recording.isRecording);
  const error = useRecording((recording) => recording.error);
  const begin = useMutation({
    mutationFn: (work: (recorder: RecordingSource) => Promise<void>) => work(recorder),
    onError: (reason) => console.error('[Meetings] Failed to start recording:', reason),
  });
  // What the user has tried last comes before what went wrong in a recording before that.
  const problem = begin.error ? errorText(begin.error, 'Failed to start recording') : error;
  const [dismissed, setDismissed] = useState<string | null>(null);
  return {
    isRecording,
    isStarting: begin.isPending,
    error: problem === dismissed ? null : problem,
    dismissError: () => setDismissed(problem),
    start: (work: (recorder: RecordingSource) => Promise<void>) => {
      if (begin.isPending) return;
      setDismissed(null);
      begin.mutate(work);
    },
  };
}
