// @vitest-environment happy-dom
import { afterEach, expect, onTestFinished, test, vi } from 'vitest';
import { MeetingEdits } from './meeting-edits';
import { readMeeting } from './records';

const apiProxy = vi.fn();
vi.stubGlobal('api', { tindral: { apiProxy } });
// Edits are kept in localStorage, so without clearing it the next MeetingEdits for the same user
// would start with those of the test before.
afterEach(() => {
  apiProxy.mockReset();
  localStorage.clear();
});

const meeting = readMeeting({ id: 'm', title: 'Old' });
const ai_notes = { overview: 'They agreed.', sections: [] };
/**
 * The third argument of a call is its body, here the changes.
 */
const sent = () => apiProxy.mock.calls.map(([, , changes]) => changes);

test('changes show at once and are sent one after the other', async () => {
  // Each request stays open until the test calls its entry, which lets edits pile up behind the
  // first one.
  const answers: (() => void)[] = [];
  apiProxy.mockImplementation(
    () => new Promise((resolve) => answers.push(() => resolve({ success: true }))),
  );
  const saved = vi.fn();
  const edits = new MeetingEdits('ada', saved);
  edits.change('m', { title: 'A' });
  edits.change('m', { title: 'AB' });
  edits.change('m', { ai_notes });
  edits.change('m', { title: 'ABC' });
  expect(edits.apply(meeting).title).toBe('ABC');
  // Only the first change is on its way; the three after it are merged and go out as one request
  // with the last title.
  expect(sent()).toEqual([{ title: 'A' }]);
  answers[0]!();
  await vi.waitFor(() => expect(sent()).toEqual([{ title: 'A' }, { title: 'ABC', ai_notes }]));
  answers[1]!();
  await vi.waitFor(() => expect(saved).toHaveBeenLastCalledWith('m', { title: 'ABC', ai_notes }));
  // Once saved, an edit is dropped and apply adds nothing; the record itself was never altered, as
  // passing on the saved values is left to the callback.
  expect(edits.apply(meeting).title).toBe('Old');
  expect(apiProxy).toHaveBeenCalledTimes(2);
});

test('what could not be saved stays, also for the next start, and is tried again until it is', async () => {
  // Comes before the edits are made, so that the timer of the next attempt is a fake one too.
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  vi.spyOn(console, 'error').mockImplementation(() => {});
  apiProxy.mockResolvedValueOnce({ success: false, error: 'fetch failed' });
  apiProxy.mockResolvedValue({ success: true });
  const edits = new MeetingEdits('ada', () => {});
  edits.change('m', { title: 'New' });
  await vi.waitFor(() => expect(edits.hasFailed('m')).toBe(true));
  // Saving another meeting writes the stored edits again, and the failed one must still be among
  // them.
  edits.change('n', { title: 'Saved' });
  await vi.waitFor(() => expect(edits.isSaving('n')).toBe(false));
  // Only reads what is stored for that user; without saveAll it sends nothing that would disturb
  // the list of requests.
  const nextStart = (userId: string) => new MeetingEdits(userId, () => {}).apply(meeting).title;
  expect([edits.apply(meeting).title, nextStart('ada'), nextStart('ben')]).toEqual([
    'New',
    'New',
    'Old',
  ]);
  // As long as the wait before another attempt.
  await vi.advanceTimersByTimeAsync(30_000);
  expect(edits.hasFailed('m')).toBe(false);
  expect(nextStart('ada')).toBe('Old');
  expect(sent()).toEqual([{ title: 'New' }, { title: 'Saved' }, { title: 'New' }]);
});
