// @vitest-environment happy-dom
import { type QueryClient, useQueryClient } from '@tanstack/react-query';
import { act, useState } from 'react';
import { expect, onTestFinished, test, vi } from 'vitest';
import type { Api } from '../../../bridge/define';
import type { meetings, UnfinishedRecording } from '../../../bridge/meetings';
import { Observable } from '../../app/observable';
import { fakeBridge, mount, press, typeInto } from '../../app/page-fixture';
import { QueryProvider } from '../../app/queries';
import { UIProvider } from '../../app/ui-state';
import { MeetingEdits } from '../data/meeting-edits';
import { useMeetingEdits } from '../data/queries';
import { readMeeting } from '../data/records';
import { NOOP_RECORDING, RecordingCtx } from '../recording/use-recording';
import { EditableText } from './editable-text';
import { MeetingDetail } from './meeting-detail';

/**
 * Filled in when Client renders, so that a test can reach the query cache from outside the tree.
 * It holds the client of the latest mount.
 */
let client: QueryClient;
function Client() {
  client = useQueryClient();
  return null;
}

/**
 * Shared by the tests that open a meeting. None of them sets it, so no recording is being
 * processed in them.
 */
const recorder = new Observable(NOOP_RECORDING);
/**
 * One segment of speech without AI notes: the case in which notes can be made straight from the
 * transcript.
 */
const said = [{ transcript_segments: [{ speaker: 'You', timestamp: '00:00', text: 'Hi' }] }];

/** The view of a meeting that has no notes. */
function open(notes: unknown[], unfinished: UnfinishedRecording[] = []) {
  // Every request succeeds but brings no data, so asking for notes goes through and still yields
  // none.
  fakeBridge({
    meetings: { recording: { listUnfinished: async () => unfinished } } as unknown as Api<
      typeof meetings
    >,
    tindral: { apiProxy: async () => ({ success: true }) },
  });
  const { container } = mount(
    <QueryProvider>
      <Client />
      <RecordingCtx value={recorder}>
        <UIProvider user={{ id: 'ada', email: '' }} send={async () => true}>
          <MeetingDetail
            id="m"
            loaded={readMeeting({ id: 'm', notes })}
            edits={new MeetingEdits('ada', () => {})}
            now={new Date()}
            isBesideList
            onBack={() => {}}
          />
        </UIProvider>
      </RecordingCtx>
    </QueryProvider>,
  );
  // Tries again until the text is there. The empty async act on each try lets pending promises and
  // the updates they cause finish before the text is compared.
  const reads = (text: string) =>
    vi.waitFor(async () => {
      await act(async () => {});
      expect(container.textContent).toContain(text);
    });
  return { container, reads };
}

// Each row has a name, the unfinished recordings and a part of the expected text. In the third,
// "Make notes" follows the full stop directly because textContent joins the paragraph and the
// button, so that row also proves that the button is there.
test.each([
  ['nothing was said', [], 'Nothing was transcribed'],
  ['it is still recorded', [{ isRecording: true }], 'when the recording ends'],
  ['it was given up', [{ isRecording: false, isGivenUp: true }], 'on this computer.Make notes'],
  ['its words could not be saved', [{ isRecording: false }], 'when Tindral next starts'],
])('a meeting without a transcript says why: %s', async (_, unfinished, reason) => {
  // The row is spread last and wins over the defaults: the third row turns isGivenUp to true,
  // while the others leave it false.
  await open(
    [],
    unfinished.map((one) => ({ recordingId: 'r', meetingId: 'm', isGivenUp: false, ...one })),
  ).reads(reason);
});

test('notes that were asked for and did not come are told of; search reads the meeting again', async () => {
  const { reads } = open(said);
  // Put in by hand, so that the last line can tell whether asking for notes dropped the cached
  // search results.
  client.setQueryData(['search', 'meetings'], 'read before');
  await press('Make notes');
  // The request succeeded, yet the meeting has no AI notes, so the view without notes stays and
  // shows its warning.
  await reads('No notes came of what was said');
  expect(client.getQueryData(['search', 'meetings'])).toBeUndefined();
});

/**
 * Filled in when Edits renders, like the client above, so that the test can make a change without
 * any field.
 */
let edits: MeetingEdits;
function Edits() {
  edits = useMeetingEdits();
  return null;
}

test('what could not be saved is sent at the next start, without another change', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const apiProxy = vi.fn(async () => ({ success: false, error: 'fetch failed' }));
  fakeBridge({ tindral: { apiProxy } });
  const start = () =>
    mount(
      <QueryProvider>
        <UIProvider user={{ id: 'ada', email: '' }} send={async () => true}>
          <Edits />
        </UIProvider>
      </QueryProvider>,
    );
  const { unmount } = start();
  // The save of this change fails. It then has to outlive the tree, which is unmounted before
  // anything is sent again.
  await act(async () => edits.change('m', { title: 'New' }));
  unmount();
  // Clearing forgets the calls of the first start, so that only those of the second are counted
  // below; from here on, requests succeed.
  apiProxy.mockClear().mockResolvedValue({ success: true, error: '' });
  start();
  await act(async () => {});
  // Exactly one request, with the title from before the restart, although nothing was changed
  // after it.
  expect(apiProxy.mock.calls).toEqual([['PATCH', '/meetings/m', { title: 'New' }]]);
});

/**
 * Plays the parent of a field: it records each save and passes the saved text back as the value,
 * as a real owner does.
 */
function Note({ onSave }: { onSave: (text: string) => void }) {
  const [value, setValue] = useState('Budget');
  const onChange = (text: string) => {
    onSave(text);
    setValue(text);
  };
  return <EditableText label="Note" value={value} onChange={onChange} />;
}

test('what is typed in a note is saved after a pause and when the note or the page goes; Escape takes it back', () => {
  vi.useFakeTimers();
  // Registered before anything can fail, so that real timers come back even if an expectation
  // throws.
  onTestFinished(() => void vi.useRealTimers());
  const saved: string[] = [];
  const { container, unmount } = mount(<Note onSave={(text) => saved.push(text)} />);
  const field = container.querySelector('textarea')!;
  const type = (text: string, pause: number) => {
    typeInto(field, text);
    act(() => vi.advanceTimersByTime(pause));
  };
  // A pause of 800 ms saves. After 100 ms the first text is overtaken by the next and is not
  // saved; the other two rest for 900 ms and are.
  type('Budget of', 100);
  type('Budget of 5', 900);
  type('Budget of 50', 900);
  expect(saved).toEqual(['Budget of 5', 'Budget of 50']);
  const undo = new KeyboardEvent('keydown', { key: 'Escape', bubbles: true });
  act(() => void field.dispatchEvent(undo));
  // Escape goes back to the text from before the typing began, not to the last save, "Budget of
  // 50". As that differs from the current value, it is saved as well.
  expect([saved.at(-1), field.value]).toEqual(['Budget', 'Budget']);
  // With no pause the text cannot have been saved by the timer, so only the leaving of the page
  // can account for it. The same holds for the unmount below.
  type('Ca', 0);
  act(() => void window.dispatchEvent(new Event('pagehide')));
  expect(saved.at(-1)).toBe('Ca');
  type('Call', 0);
  unmount();
  expect(saved.at(-1)).toBe('Call');
});
