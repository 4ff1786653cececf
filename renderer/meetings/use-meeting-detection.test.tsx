// @vitest-environment happy-dom
import { act } from 'react';
import { expect, test, vi } from 'vitest';
import type { Api } from '../../bridge/define';
import type { meetings } from '../../bridge/meetings';
import { fakeBridge, fakeEvent, mount } from '../app/testing';
import { UIProvider, useUIState } from '../app/ui-state';
import { readEvents } from './calendar/events';
import { NOOP_RECORDING, RecordingCtx } from './recording/use-recording';
import { joinAndRecord } from './start-meeting';
import { useMeetingDetection } from './use-meeting-detection';

let state: ReturnType<typeof useUIState>;

function Screen() {
  useMeetingDetection();
  state = useUIState();
  return null;
}

const MEETING = { appId: 'calendar', title: 'Call with Acme', eventId: 'acme' };

/** A page in which nothing records yet, and what it asks for. */
function open() {
  const recordOnCard = fakeEvent<{ appId: string; title: string; eventId?: string }>();
  const [activateSession, create, openExternal] = [vi.fn(), vi.fn(), vi.fn()];
  create.mockResolvedValue({ success: true, data: { id: 'new' } });
  const detection = {
    onOverlayRecord: recordOnCard.subscribe,
    activateSession,
    clearPending: () => {},
    dismiss: vi.fn(),
  };
  fakeBridge({
    meetings: { detection } as unknown as Api<typeof meetings>,
    tindral: { apiProxy: create },
    openExternal,
  });
  const startRecording = vi.fn(async (recordingMeetingId: string) => {
    Object.assign(recording, { recordingMeetingId });
  });
  const recording = { ...NOOP_RECORDING, startRecording };
  const recorder = { get: () => recording, subscribe: () => () => {} };
  mount(
    <RecordingCtx value={recorder}>
      <UIProvider user={{ id: 'ada', email: '' }} send={async () => true}>
        <Screen />
      </UIProvider>
    </RecordingCtx>,
  );
  return {
    recordOnCard,
    detection,
    activateSession,
    create,
    openExternal,
    recorder,
    recording,
    startRecording,
  };
}

test('a meeting that the backend refuses is told of, and recorded at the second try', async () => {
  const { recordOnCard, activateSession, create, startRecording } = open();
  create.mockResolvedValueOnce({ success: false, error: 'Over quota' });
  recordOnCard.send(MEETING);
  await vi.waitFor(async () => {
    await act(async () => {});
    expect(state.notice).not.toBeNull();
  });
  expect(state.activeSidebarItem).toBe('meetings');
  expect(state.notice!.text).toContain('“Call with Acme” isn’t being recorded.');
  expect(startRecording).not.toHaveBeenCalled();

  act(() => state.notice!.action!.run());
  await vi.waitFor(() => expect(startRecording).toHaveBeenCalledWith('new'));
  const meeting = { title: 'Call with Acme', calendar_event_id: 'acme' };
  expect(create).toHaveBeenLastCalledWith('POST', '/meetings/', meeting);
  expect(activateSession).toHaveBeenCalledExactlyOnceWith('calendar', 'acme');
});

test('an invitation opens a meeting, and no other page', async () => {
  const { recorder, openExternal } = open();
  const meeting = 'https://acme.zoom.us/j/1';
  for (const meet_link of ['https://zoom.us.evil.example/j/1', 'file:///etc/passwd', meeting]) {
    const day = { start_time: '2025-03-05', end_time: '2025-03-05' };
    const row = { id: 1, google_event_id: meet_link, meet_link, ...day };
    await joinAndRecord(recorder, readEvents({ events: [row] })[0]!);
  }
  expect(openExternal.mock.calls).toEqual([[meeting]]);
});

test('an event has one recording, whoever asks for it and how often', async () => {
  const { recordOnCard, detection, create, recorder, recording, startRecording } = open();
  const event = readEvents({
    events: [{ id: 1, google_event_id: 'acme', start_time: '2025-03-05', end_time: '2025-03-05' }],
  })[0]!;
  const joined = joinAndRecord(recorder, event);
  // No card is to offer it any more.
  expect(detection.dismiss).toHaveBeenCalledWith('', 'acme');
  // While the backend is still at work, and once it records.
  recordOnCard.send(MEETING);
  await joined;
  recordOnCard.send(MEETING);
  await joinAndRecord(recorder, event);
  expect([create, startRecording].map(({ mock }) => mock.calls.length)).toEqual([1, 1]);

  Object.assign(recording, { recordingMeetingId: null });
  await joinAndRecord(recorder, event);
  expect(startRecording).toHaveBeenCalledTimes(2);
});
