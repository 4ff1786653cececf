// @vitest-environment happy-dom
import { act } from 'react';
import { expect, test, vi } from 'vitest';
import { Observable } from '../app/observable';
import { buttonNamed, fakeBridge, mount, press } from '../app/page-fixture';
import { QueryProvider } from '../app/queries';
import { UIProvider } from '../app/ui-state';
import { MeetingsPanel } from './meetings-panel';
import { NOOP_RECORDING, RecordingCtx } from './recording/use-recording';

// The fake bridge answers each call with one connected calendar and no events or meetings, which
// is enough for the Add event button to appear.
test('notes that are ready turn the panel to them, but not while one writes a new event', async () => {
  const data = { connections: [{ is_connected: true }], events: [], meetings: [] };
  fakeBridge({
    calendar: { onOAuthSuccess: () => () => {} },
    tindral: { apiProxy: async () => ({ success: true, data }) },
  });
  // A bare Observable stands in the recorder's place, so that the test can play the stages of a
  // recording by setting its value.
  const recorder = new Observable(NOOP_RECORDING);
  mount(
    <QueryProvider>
      <RecordingCtx value={recorder}>
        <UIProvider user={{ id: 'ada', email: '' }} send={async () => true}>
          <MeetingsPanel />
        </UIProvider>
      </RecordingCtx>
    </QueryProvider>,
  );
  const openTab = () => document.querySelector('[role=tab][aria-selected=true]')?.textContent;
  // The two updates need an act each: the panel compares the stage with the one it saw before, and
  // would miss a 'done' that never got rendered.
  const getNotes = () => {
    act(() => recorder.set({ ...NOOP_RECORDING, processingStage: 'done' }));
    act(() => recorder.set(NOOP_RECORDING));
  };
  await act(() => vi.waitUntil(() => buttonNamed('Add event')));
  await press('Add event');
  const title = document.querySelector<HTMLInputElement>('[placeholder="Event title"]')!;
  act(() => title.focus());
  // The title still has the focus, so the same change of stage that turns the tab further down
  // must leave it alone here.
  getNotes();
  expect(openTab()).toBe('Schedule');
  act(() => title.blur());
  getNotes();
  expect(openTab()).toBe('Notes');
});
