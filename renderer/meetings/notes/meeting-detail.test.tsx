// @vitest-environment happy-dom
import { act } from 'react';
import { expect, test, vi } from 'vitest';
import type { Api } from '../../../bridge/define';
import type { meetings, UnfinishedRecording } from '../../../bridge/meetings';
import { Observable } from '../../app/observable';
import { fakeBridge, mount } from '../../app/page-fixture';
import { QueryProvider } from '../../app/queries';
import { UIProvider } from '../../app/ui-state';
import { MeetingEdits } from '../data/meeting-edits';
import { readMeeting } from '../data/records';
import { NOOP_RECORDING, RecordingCtx } from '../recording/use-recording';
import { MeetingDetail } from './meeting-detail';

const recorder = new Observable(NOOP_RECORDING);
const said = [{ transcript_segments: [{ speaker: 'You', timestamp: '00:00', text: 'Hi' }] }];

/** The view of a meeting that has no notes. */
function open(notes: unknown[], unfinished: UnfinishedRecording[] = []) {
  fakeBridge({
    meetings: { recording: { listUnfinished: async () => unfinished } } as unknown as Api<
      typeof meetings
    >,
    tindral: { apiProxy: async () => ({ success: true }) },
  });
  const { container } = mount(
    <QueryProvider>
      <RecordingCtx value={recorder}>
        <UIProvider user={{ id: 'ada', email: '' }} send={async () => true}>
          <MeetingDetail
            id="m"
            loaded={readMeeting({ id: 'm', notes })}
            edits={new MeetingEdits(() => {})}
            now={new Date()}
            isBesideList
            onBack={() => {}}
          />
        </UIProvider>
      </RecordingCtx>
    </QueryProvider>,
  );
  const reads = (text: string) =>
    vi.waitFor(async () => {
      await act(async () => {});
      expect(container.textContent).toContain(text);
    });
  return { container, reads };
}

test.each([
  ['nothing was said', [], 'Nothing was transcribed'],
  ['it is still recorded', [{ isRecording: true }], 'when the recording ends'],
  ['its words could not be saved', [{ isRecording: false }], 'when Tindral next starts'],
])('a meeting without a transcript says why: %s', async (_, unfinished, reason) => {
  await open(
    [],
    unfinished.map((one) => ({ recordingId: 'r', meetingId: 'm', ...one })),
  ).reads(reason);
});

test('notes that were asked for and did not come are told of', async () => {
  const { container, reads } = open(said);
  const button = [...container.querySelectorAll('button')].find(
    ({ textContent }) => textContent === 'Make notes',
  );
  act(() => button!.click());
  await reads('No notes came of what was said');
});
