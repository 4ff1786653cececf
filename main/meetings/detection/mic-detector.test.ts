/*
 * Runs a MicDetector with its MeetingFinder against a fake clock and a made-up `pgrep`, and judges
 * them by the cards shown and the stop messages sent. startOn hands out mutable objects, so a test
 * changes the Mac, the recording or the settings between two advances and the next look sees it.
 * Counted from the start, looks for a meeting to offer fall at 13, 33 and 53 seconds, and looks at
 * a running recording at 15, 20, 25 and so on.
 */
import { appendFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import type { MeetingDetectionConfig, RecordingState } from '../../../bridge/meetings';
import { FakeClock } from '../../../bridge/shared/clock-fixture';
import { newFolder } from '../../../bridge/shared/folder-fixture';
import { MeetingFinder } from './meeting-finder';
import { MicDetector } from './mic-detector';

const EVENT = {
  id: 'acme',
  title: 'Call with Acme',
  start: '2030-01-01T12:00Z',
  end: '2030-01-01T12:30Z',
  attendees: [],
};

/** A Mac on which `process` runs, if any, as `pgrep` would find it. */
function startOn(mac: { process?: string; onLook?: () => void }, helper?: string) {
  const clock = new FakeClock();
  const state = { meetingId: null as string | null, event: null as typeof EVENT | null };
  const config = { enabled: true, dnd: false, micDetectionEnabled: true };
  const [send, showOverlay] = [vi.fn(), vi.fn()];
  const finder = new MeetingFinder({
    clock,
    onRefused: () => {},
    run: async (program, [, name]) => {
      mac.onLook?.();
      // A failing `pgrep` means that no such process runs, so every name but mac.process is
      // refused; other programs answer with empty output.
      if (program === 'pgrep' && name !== mac.process) throw new Error('Command failed');
      return '';
    },
  });
  const detector = new MicDetector({
    clock,
    finder,
    send,
    showOverlay,
    userId: () => 'ada',
    helper: () => helper,
    settings: { loadConfig: () => config as MeetingDetectionConfig },
    calendar: { findCurrentCalendarEvent: async () => state.event },
    recording: () =>
      ({ isRecording: state.meetingId !== null, meetingId: state.meetingId }) as RecordingState,
  });
  detector.start();
  onTestFinished(() => detector.stop());
  const stops = () =>
    send.mock.calls.filter(([channel]) => channel === 'recording:stop-from-widget').length;
  return { clock, state, config, mac, detector, showOverlay, stops };
}

test('a meeting is told of once for as long as it goes on, also without the helper', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  // Nothing can lie below /dev/null, so starting the helper fails and the polls alone must find
  // the meeting.
  const { clock, mac, state, detector, showOverlay } = startOn(
    { process: 'CptHost' },
    '/dev/null/audio-monitor',
  );
  await clock.advance(60_000);
  expect(showOverlay).toHaveBeenCalledExactlyOnceWith({
    title: 'Zoom Call',
    subtitle: 'Zoom Call detected — want to record?',
    appId: 'zoom',
  });
  mac.process = undefined;
  // The look at 73 seconds finds nothing and forgets the session, so the one at 93 counts as a new
  // meeting.
  await clock.advance(20_000);
  state.event = EVENT;
  mac.process = 'CptHost';
  await clock.advance(20_000);
  expect(showOverlay).toHaveBeenCalledTimes(2);
  expect(showOverlay.mock.lastCall).toMatchObject([{ title: EVENT.title, eventId: 'acme' }]);
  expect(detector.getPendingDetection()).toMatchObject({
    app: { id: 'zoom' },
    calendarEvent: EVENT,
  });

  detector.dismissMicSession('zoom');
  mac.process = undefined;
  // The look at 113 seconds clears the session again, so from here only the remembered dismissal
  // holds back a third card.
  await clock.advance(20_000);
  mac.process = 'CptHost';
  await clock.advance(60_000);
  expect(showOverlay).toHaveBeenCalledTimes(2);
});

test('a recording ends with its meeting, and only then', async () => {
  const { clock, mac, state, config, detector, stops, showOverlay } = startOn({});
  state.meetingId = 'a';
  detector.activateSessionForRecording('calendar', 'acme');
  // It was begun early.
  await clock.advance(60_000);
  mac.process = 'CptHost';
  await clock.advance(10_000);
  // One look that misses it is no end.
  mac.process = undefined;
  // The look at 75 seconds is the first miss; those from 80 on find the meeting and set the count
  // back to zero.
  await clock.advance(5_000);
  mac.process = 'CptHost';
  await clock.advance(60_000);
  expect(stops()).toBe(0);
  mac.process = undefined;
  await clock.advance(10_000);
  expect(stops()).toBe(1);
  expect(showOverlay).not.toHaveBeenCalled();

  // The next one begins without a moment between them, and is of a meeting in a room.
  state.meetingId = 'b';
  // Recording 'b' gets a fresh watch in which no meeting was found yet, so its misses don't count.
  await clock.advance(60_000);
  expect(stops()).toBe(1);
  // With dnd on, no watch begins for 'c', though its meeting comes and goes.
  config.dnd = true;
  state.meetingId = 'c';
  mac.process = 'CptHost';
  await clock.advance(10_000);
  mac.process = undefined;
  await clock.advance(60_000);
  expect(stops()).toBe(1);
});

test('the end of one meeting does not stop the recording of the next', async () => {
  const { clock, mac, state, detector, stops } = startOn({ process: 'CptHost' });
  state.meetingId = 'a';
  detector.activateSessionForRecording('calendar', 'acme');
  await clock.advance(60_000);
  mac.process = undefined;
  await clock.advance(5_000);
  // The recording changes during the look that makes the second miss, so the id taken before that
  // look no longer fits.
  mac.onLook = () => {
    state.meetingId = 'b';
  };
  await clock.advance(5_000);
  expect(stops()).toBe(0);
});

test('the microphone tells of meetings that nothing else shows, and of their end', async () => {
  const folder = newFolder('helper');
  const [helper, reports] = [join(folder, 'audio-monitor'), join(folder, 'reports')];
  // `exec` puts tail in the shell's place, so the kill in Microphone.stop reaches tail itself.
  writeFileSync(helper, `#!/bin/sh\nexec tail -n +1 -f '${reports}'\n`, { mode: 0o755 });
  writeFileSync(reports, 'no JSON\n{"mic":"inactive"}\n\n{"mic":"active"}\n{"mic":"inact');

  const { clock, state, showOverlay, stops } = startOn({}, helper);
  await clock.advance(10_000);
  // The helper's output arrives in real time while the debounce runs on the fake clock, so the
  // advance is repeated until both have happened.
  await vi.waitFor(async () => {
    await clock.advance(3_000);
    expect(showOverlay).toHaveBeenCalledExactlyOnceWith(
      expect.objectContaining({ title: 'Microphone Active', appId: 'generic' }),
    );
  });
  state.meetingId = 'a';
  appendFileSync(reports, 'ive"}\n');
  await vi.waitFor(async () => {
    await clock.advance(3_000);
    expect(stops()).toBe(1);
  });
});
