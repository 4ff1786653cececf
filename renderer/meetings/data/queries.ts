import {
  type InfiniteData,
  type InvalidateOptions,
  type QueryClient,
  useInfiniteQuery,
  useQuery,
  useQueryClient,
} from '@tanstack/react-query';
import { useEffect, useState } from 'react';
import { useTellingMutation } from '../../app/late-answers';
import { getMeeting, getMeetings, structureMeetingNotes } from '../../app/rest';
import { useUI } from '../../app/ui-state';
import { useValue } from '../../app/use-value';
import { type Changes, MeetingEdits } from './meeting-edits';
import { type MeetingRecord, readMeeting, readMeetings } from './records';

export const PAGE_SIZE = 15;
const LIST = ['meetings', 'list'] as const;

/** The recorded meetings, newest first, as far as they were asked for. */
export function useMeetings() {
  return useInfiniteQuery({
    queryKey: LIST,
    queryFn: async ({ pageParam }) => readMeetings(await getMeetings(PAGE_SIZE, pageParam)),
    initialPageParam: 0,
    getNextPageParam: (last, pages) =>
      last.length >= PAGE_SIZE ? pages.length * PAGE_SIZE : undefined,
    select: allOf,
  });
}

/** One that was recorded meanwhile has moved others to the next page, where they come again. */
function allOf({ pages }: InfiniteData<MeetingRecord[]>): MeetingRecord[] {
  return [...new Map(pages.flat().map((meeting) => [meeting.id, meeting])).values()];
}

/** One meeting, out of the loaded ones if it is among them. */
export function useMeeting(id: string, loaded: MeetingRecord | undefined) {
  const query = useQuery({
    queryKey: ['meetings', 'one', id],
    queryFn: async () => readMeeting(await getMeeting(id)),
    enabled: !loaded,
  });
  return loaded ? { ...query, data: loaded, error: null } : query;
}

/** Has the backend make notes of a meeting's transcript. */
export function useMakeNotes(id: string, title: string) {
  return useTellingMutation({
    mutationFn: () => structureMeetingNotes(id),
    notDone: () => `No notes were made of “${title}”.`,
    onSuccess: useOnNotesMade(),
  });
}

/** What is to be done once a meeting has got its notes. */
export function useOnNotesMade() {
  const client = useQueryClient();
  const refresh = useRefreshMeetings();
  return () => {
    forgetSearched(client);
    return refresh();
  };
}

/** Search reads what is new, and takes older meetings for unchanged. */
const forgetSearched = (client: QueryClient) =>
  client.removeQueries({ queryKey: ['search', 'meetings'] });

/** The recording of a meeting whose words are still to be written down, if there is one. */
export function useUnfinishedRecording(id: string) {
  return useQuery({
    queryKey: ['meetings', 'unfinished'],
    queryFn: () => window.api.meetings.recording.listUnfinished(),
    select: (all) => all.find(({ meetingId }) => meetingId === id),
  });
}

export function useRefreshMeetings() {
  const client = useQueryClient();
  return (options?: InvalidateOptions) =>
    client.invalidateQueries({ queryKey: ['meetings'] }, options);
}

/** What the user changes of their meetings. It has to outlive the view in which they do. */
export function useMeetingEdits(): MeetingEdits {
  const client = useQueryClient();
  const { user } = useUI();
  const [edits] = useState(
    () => new MeetingEdits(user.id, (id, changes) => putIntoCache(client, id, changes)),
  );
  useEffect(() => edits.saveAll(), [edits]);
  useValue(edits.version);
  return edits;
}

function putIntoCache(client: QueryClient, id: string, changes: Changes) {
  const change = (meeting: MeetingRecord) =>
    meeting.id === id ? { ...meeting, ...changes } : meeting;
  client.setQueryData<InfiniteData<MeetingRecord[]>>(
    LIST,
    (list) => list && { ...list, pages: list.pages.map((page) => page.map(change)) },
  );
  client.setQueryData<MeetingRecord>(['meetings', 'one', id], (one) => one && change(one));
  forgetSearched(client);
  // An answer that is on its way may still be without the changes.
  const filter = { queryKey: ['meetings'] };
  if (client.isFetching(filter) > 0) void client.invalidateQueries(filter);
}
