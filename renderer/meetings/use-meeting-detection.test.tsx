// @vitest-environment happy-dom
import { act } from 'react';
import { expect, test, vi } from 'vitest';
import type { Api } from '../../bridge/define';
import type { meetings } from '../../bridge/meetings';
import { fakeBridge, fakeEvent, mount } from '../app/testing';
import { UIProvider, useUIState } from '../app/ui-state';
import { NOOP_RECORDING, RecordingCtx } from './recording/use-recording';
import { useMeetingDetection } from './use-meeting-detection';

let state: ReturnType<typeof useUIState>;

function Screen() {
  useMeetingDetection();
  state = useUIState();
  return null;
}

test('a meeting that the backend refuses is told of, and recorded at the second try', async () => {
  const recordOnCard = fakeEvent<{ appId: string; title: string; eventId?: string }>();
  const [activateSession, startRecording] = [vi.fn(), vi.fn(async () => {})];
  const detection = {
    onOverlayRecord: recordOnCard.subscribe,
    activateSession,
    clearPending: () => {},
  };
  const create = vi.fn().mockResolvedValue({ success: true, data: { id: 'new' } });
  create.mockResolvedValueOnce({ success: false, error: 'Over quota' });
  fakeBridge({
    meetings: { detection } as unknown as Api<typeof meetings>,
    tindral: { apiProxy: create },
  });

  const recording = { ...NOOP_RECORDING, startRecording };
  mount(
    <RecordingCtx value={{ get: () => recording, subscribe: () => () => {} }}>
      <UIProvider user={{ id: 'ada', email: '' }} send={async () => true}>
        <Screen />
      </UIProvider>
    </RecordingCtx>,
  );

  recordOnCard.send({ appId: 'calendar', title: 'Call with Acme', eventId: 'acme' });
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
