// @vitest-environment happy-dom
import { act } from 'react';
import { expect, test, vi } from 'vitest';
import { Observable } from '../../app/observable';
import { fakeBridge, mount, typeInto } from '../../app/page-fixture';
import { QueryProvider } from '../../app/queries';
import { UIProvider } from '../../app/ui-state';
import { NOOP_RECORDING, RecordingCtx } from '../recording/use-recording';
import { NotesTab } from './notes-tab';

test('an open meeting makes way for another one that got its notes, unless one is typing there', async () => {
  const meetings = [{ id: 'm', title: 'Budget', created_at: '2026-01-01T10:00:00Z' }];
  // Every request gets this same answer, whichever path it asks for.
  fakeBridge({ tindral: { apiProxy: async () => ({ success: true, data: { meetings } }) } });
  const recorder = new Observable(NOOP_RECORDING);
  const { container } = mount(
    <QueryProvider>
      <RecordingCtx value={recorder}>
        <UIProvider user={{ id: 'ada', email: '' }} send={async () => true}>
          <NotesTab now={new Date()} isInView />
        </UIProvider>
      </RecordingCtx>
    </QueryProvider>,
  );
  // The field exists only in an open meeting, so finding it also tells that one is open.
  const question = () =>
    container.querySelector<HTMLInputElement>('[placeholder="Ask Tindral about this meeting"]');
  // Until the list is loaded there is no row, and the click on undefined throws, which makes
  // waitFor try again.
  const openMeeting = () =>
    vi.waitFor(async () => {
      await act(async () => {});
      const row = [...container.querySelectorAll('button')].find((it) =>
        it.textContent?.includes('Budget'),
      );
      act(() => row!.click());
    });
  // The id of the meeting stays set after the stage has gone, so the end of the stage is the step
  // that counts.
  const getsNotes = (notedMeetingId: string) => {
    act(() => recorder.set({ ...NOOP_RECORDING, notedMeetingId, processingStage: 'done' }));
    act(() => recorder.set({ ...NOOP_RECORDING, notedMeetingId }));
  };
  await openMeeting();
  typeInto(question()!, 'Who pays');
  act(() => recorder.set({ ...NOOP_RECORDING, isRecording: true }));
  // Neither a new recording nor notes for the open meeting itself may close it.
  getsNotes('m');
  expect(question()?.value).toBe('Who pays');
  act(() => question()!.focus());
  // These notes belong to another meeting, but the focus is in the question, so the open one
  // stays.
  getsNotes('new');
  expect(question()?.value).toBe('Who pays');
  act(() => question()!.blur());
  // The same notes again, now without the focus: this time the open meeting gives way.
  getsNotes('new');
  expect(question()).toBeNull();
  await openMeeting();
  // The question was kept under the id of its meeting and is there again, although its field was
  // gone in between.
  expect(question()?.value).toBe('Who pays');
});
