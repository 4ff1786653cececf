// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest';
import type { Api } from '../../bridge/define';
import type { meetings } from '../../bridge/meetings';
import { Observable } from '../app/observable';
import { fakeBridge, fakeEvent, mount } from '../app/page-fixture';
import { UIProvider, useUIState } from '../app/ui-state';
import { readEvents } from './calendar/events';
import { NOOP_RECORDING, RecordingCtx } from './recording/use-recording';
import { joinAndRecord } from './start-meeting';
import { useMeetingDetection } from './use-meeting-detection';

/**
 * Screen sets this on every render, so a test reads the UI state of the latest render without
 * looking at the page.
 */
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
  // Handed out by open() as well as placed in the bridge, so that a test can check the arguments
  // they got.
  const [activateSession, openExternal] = [vi.fn(), vi.fn()];
  const detection = {
    onOverlayRecord: recordOnCard.subscribe,
    activateSession,
    // recordDetected calls this after startRecording resolves, and nobody awaits that promise: if
    // it were left out, the run would end in an unhandled rejection.
    clearPending: () => {},
    dismiss: vi.fn(),
  };
  fakeBridge({
    meetings: { detection } as unknown as Api<typeof meetings>,
    openExternal,
  });
  const startRecording = vi.fn(async () => {});
  // Everything but startRecording comes from the no-op value, so the spy alone shows what would be
  // recorded.
  const recorder = new Observable({ ...NOOP_RECORDING, startRecording });
  mount(
    <RecordingCtx value={recorder}>
      <UIProvider user={{ id: 'ada', email: '' }} send={async () => true}>
        <Screen />
      </UIProvider>
    </RecordingCtx>,
  );
  return { recordOnCard, detection, activateSession, openExternal, recorder, startRecording };
}

test('a card starts a recording, which is watched for the end of its meeting', () => {
  const { recordOnCard, activateSession, startRecording } = open();
  recordOnCard.send(MEETING);
  expect(state.activeSidebarItem).toBe('meetings');
  // No waiting is needed: recordDetected makes this call and the one to startRecording before its
  // first await.
  expect(activateSession).toHaveBeenCalledExactlyOnceWith('calendar', 'acme');
  expect(startRecording).toHaveBeenCalledWith({
    title: 'Call with Acme',
    calendar_event_id: 'acme',
  });
});

test('an invitation opens a meeting, and no other page', async () => {
  const { recorder, detection, openExternal } = open();
  const meeting = 'https://acme.zoom.us/j/1';
  // The first host merely starts like Zoom's and ends in another domain, the second is no web
  // address, and the third is a real meeting.
  for (const meet_link of ['https://zoom.us.evil.example/j/1', 'file:///etc/passwd', meeting]) {
    const day = { start_time: '2025-03-05', end_time: '2025-03-05' };
    // The link doubles as event id, so the last dismiss call tells which of the three events it
    // was for.
    const row = { id: 1, google_event_id: meet_link, meet_link, ...day };
    await joinAndRecord(recorder, readEvents({ events: [row] })[0]!);
  }
  // The whole list of calls is compared, so opening either of the first two links would fail here.
  expect(openExternal.mock.calls).toEqual([[meeting]]);
  // No card is to offer it any more.
  expect(detection.dismiss).toHaveBeenLastCalledWith('', meeting);
});
