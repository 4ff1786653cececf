/*
 * Shows the recorded meetings as a searchable list by day and the chosen one in detail, side by
 * side on a wide screen, one in place of the other on a narrow one. Loaded records get the edits
 * applied, are filtered by the search, grouped into days and drawn as rows; a click on a row sets
 * the id that opens the detail. Nearing the end of the list fetches the next page.
 */
import { Mic } from 'lucide-react';
import { type RefObject, useDeferredValue, useEffect, useRef, useState } from 'react';
import { useUI, useUIState } from '../../app/ui-state';
import { useIsWide } from '../../app/use-is-wide';
import { isTypedIn, useFreshOnReturn } from '../../app/views';
import { EmptyState, ListPane, QueryView, RingSpinner, SearchField } from '../../ui';
import { PAGE_SIZE, useMeetingEdits, useMeetings, useRefreshMeetings } from '../data/queries';
import type { MeetingRecord } from '../data/records';
import { useRecording } from '../recording/use-recording';
import { MeetingDetail } from './meeting-detail';
import { MeetingRow } from './meeting-row';
import styles from './notes-tab.module.css';
import { groupByDay, matches } from './search';

/** How near its end the list loads more, in pixels. */
const NEAR_END = 100;

/** The recorded meetings with their notes. */
export function NotesTab({ now, isInView }: { now: Date; isInView: boolean }) {
  const tab = useRef<HTMLDivElement>(null);
  // The id may belong to a meeting on a page not loaded yet; `loaded` is then undefined and the
  // detail has only the id to go by.
  const [selectedId, setSelectedId] = useOpenMeeting(tab);
  const [search, setSearch] = useState('');
  const query = useMeetings();
  const edits = useMeetingEdits();
  const refresh = useRefreshMeetings();
  const isWide = useIsWide();
  const list = useRef<HTMLDivElement>(null);
  const end = useRef<HTMLDivElement>(null);
  // One may go on typing while thousands of sentences are searched.
  const wanted = useDeferredValue(search);
  // Without the check for an error, a failed page would be asked for again and again as long as
  // the end stays in sight.
  const canLoadMore = query.hasNextPage && !query.isFetching && !query.isError;
  useFreshOnReturn(isInView, refresh);
  useNearEnd(list, end, canLoadMore, () => void query.fetchNextPage());

  return (
    <div ref={tab} className={styles.tab}>
      <ListPane hidden={!isWide && selectedId !== undefined}>
        <div className={styles.search}>
          <SearchField
            label="Search meetings"
            placeholder="Search meetings..."
            value={search}
            onChange={setSearch}
          />
        </div>
        <div ref={list} className={styles.list}>
          <QueryView query={query} failure="Your meetings could not be loaded">
            {(all) => (
              <Days
                meetings={all.map((one) => edits.apply(one)).filter((one) => matches(one, wanted))}
                now={now}
                openId={selectedId}
                onOpen={setSelectedId}
                // What is not loaded yet may still be found.
                empty={!query.hasNextPage && <NoMeetings isSearch={wanted !== ''} />}
              />
            )}
          </QueryView>
          <div ref={end} className={styles.end}>
            {query.isFetchingNextPage && <RingSpinner size="sm" />}
            {!query.hasNextPage && (query.data?.length ?? 0) > PAGE_SIZE && 'No more meetings'}
          </div>
        </div>
      </ListPane>
      {selectedId !== undefined && (
        <MeetingDetail
          key={selectedId}
          id={selectedId}
          loaded={query.data?.find(({ id }) => id === selectedId)}
          edits={edits}
          now={now}
          isBesideList={isWide}
          onBack={() => {
            setSelectedId(undefined);
            void refresh();
          }}
        />
      )}
      {selectedId === undefined && isWide && Boolean(query.data?.length) && (
        <EmptyState icon={Mic} title="Choose a meeting to read its notes" />
      )}
    </div>
  );
}

/** The open meeting, which other screens may ask for. It makes way when another one has got its notes. */
function useOpenMeeting(tab: RefObject<HTMLElement | null>) {
  const { pendingMeetingId } = useUIState();
  const { forgetPendingMeeting } = useUI();
  const [selectedId, setSelectedId] = useState<string>();
  const notedId = useRecording(({ processingStage, notedMeetingId }) =>
    processingStage === 'done' ? notedMeetingId : undefined,
  );
  useEffect(() => {
    // The updater reads the open id without making it a dependency. Otherwise the effect would run
    // on each choice and, with notedId '7' still set, close meeting '3' as soon as it was opened.
    if (notedId && !isTypedIn(tab)) setSelectedId((open) => (open === notedId ? open : undefined));
  }, [notedId, tab]);
  // Runs after the effect above, so a requested meeting wins when both change in one render.
  // Forgetting the request lets the same id be asked for again later.
  useEffect(() => {
    if (pendingMeetingId === null) return;
    setSelectedId(pendingMeetingId);
    forgetPendingMeeting();
  }, [pendingMeetingId, forgetPendingMeeting]);
  return [selectedId, setSelectedId] as const;
}

/** Calls back whenever the end of a list is almost in sight and the list may grow. */
function useNearEnd(
  list: RefObject<HTMLElement | null>,
  end: RefObject<HTMLElement | null>,
  canGrow: boolean,
  onNear: () => void,
) {
  // onNear is a new function at each render. Kept in a ref, it stays current without the observer
  // being built anew each time.
  const callback = useRef(onNear);
  useEffect(() => {
    callback.current = onNear;
  });
  useEffect(() => {
    if (!canGrow || !end.current) return;
    // An observer reports once as soon as it begins to observe. As canGrow turns false and true
    // again around a fetch, a new one checks the end anew, so pages go on loading while a short or
    // filtered list leaves it in sight. An end 80 pixels below the visible part counts, one 150
    // below does not.
    const observer = new IntersectionObserver(
      ([entry]) => entry?.isIntersecting && callback.current(),
      { root: list.current, rootMargin: `${NEAR_END}px` },
    );
    observer.observe(end.current);
    return () => observer.disconnect();
  }, [list, end, canGrow]);
}

interface DaysProps {
  meetings: MeetingRecord[];
  now: Date;
  openId: string | undefined;
  onOpen: (id: string) => void;
  /**
   * Stands in for the days when there are none; false, which draws nothing, while more pages may
   * come.
   */
  empty: React.ReactNode;
}

function Days({ meetings, now, openId, onOpen, empty }: DaysProps) {
  if (meetings.length === 0) return empty;
  // A Map keeps the order of insertion, so days stand in the order of the meetings, and a label
  // occurs once, which makes it fit as a key.
  return [...groupByDay(meetings, now)].map(([day, ofDay]) => (
    <section key={day} className={styles.day}>
      <h2>{day}</h2>
      {ofDay.map((meeting) => (
        <MeetingRow
          key={meeting.id}
          meeting={meeting}
          isOpen={meeting.id === openId}
          onClick={() => onOpen(meeting.id)}
        />
      ))}
    </section>
  ));
}

function NoMeetings({ isSearch }: { isSearch: boolean }) {
  return isSearch ? (
    <EmptyState icon={Mic} title="No matching meetings" text="Try a different search" />
  ) : (
    <EmptyState
      icon={Mic}
      title="No recorded meetings yet"
      text="Record a meeting to see it here"
    />
  );
}
