/*
 * Records calls with pauses, missing sound, failing services and a killed application, and checks
 * that what was said is not lost. The recordings folder tells how far things are: it is empty once
 * notes have been made, and holds a folder for each recording still waiting. The tests share one
 * user and run on into each other: the second leaves its recording running for the third, whose
 * kept sound is turned into notes in the fourth.
 */
import { existsSync, readdirSync } from 'node:fs';
import { join } from 'node:path';
import { beforeAll, expect, test, vi } from 'vitest';
import { withUser } from './user';

const user = withUser();
const recordings = join(user.home, '.config/Tindral Assistant/recordings');

const { button } = user;
const text = (words: string | RegExp) => user.page.getByText(words, { exact: true });
/**
 * The small window is a page of its own, known by its data: address. It opens some time after the
 * recording begins, so a search without result is rejected and tried again.
 */
const widget = () =>
  vi.waitFor(() => {
    const pages = user.page.context().pages();
    return pages.find((page) => page.url().startsWith('data:')) ?? Promise.reject('No widget yet');
  });

async function record(kind: string) {
  await button('Record').click();
  await user.page.getByRole('button', { name: kind }).click();
  await button('Stop recording').waitFor();
}

/** A busy page may pass over a second. */
async function recorded(seconds: number) {
  const time = user.page.getByRole('region', { name: 'Recording' }).getByRole('time');
  // "00:14" becomes [0, 14], of which the second number is compared. It starts again with each
  // minute, so the seconds asked for must stay below 60.
  const value = async () => (await time.innerText()).split(':').map(Number);
  await expect.poll(async () => (await value())[1]).toBeGreaterThanOrEqual(seconds);
}

beforeAll(async () => {
  await user.open();
  await user.signIn();
  await user.goTo('Meetings');
});

test('a call with a pause is recorded; one stops it in the small window and reads who said what', async () => {
  // What is said in a minute is written down at once: here in a tenth of that.
  await user.page.evaluate(() => {
    const { start } = MediaRecorder.prototype;
    // A function and not an arrow, since start needs the recorder as its this. The length the page
    // asks for is dropped in favour of 100 ms. The change lasts as long as this page, so later
    // recordings have it too.
    MediaRecorder.prototype.start = function () {
      start.call(this, 100);
    };
  });
  await user.page.getByRole('tab', { name: 'Notes', exact: true }).click();
  await user.page.getByRole('button', { name: /^Quarterly review/ }).click();
  await record('Meeting call');
  await recorded(6);
  const capsule = await widget();
  await capsule.getByRole('button', { name: 'Pause/Resume' }).click();
  await text('Paused').waitFor();
  // Without exact, "Resume" would also match the button "Pause/Resume".
  await capsule.getByRole('button', { name: 'Resume', exact: true }).click();
  await recorded(14);
  await capsule.getByRole('button', { name: 'Stop recording' }).click();

  await text('All set!').waitFor();
  await user.page
    .getByRole('button', { name: /^Recording / })
    .first()
    .click();
  await user.page.getByRole('tab', { name: 'Transcript' }).click();
  await text('Speaker').first().waitFor();
  const said = await user.page.locator('body').innerText();
  // One recognised word of each voice is enough, as speech recognition may get others wrong. The s
  // flag lets the dots run across lines, and the order requires the other speaker before "You".
  expect(said).toMatch(
    /Speaker\n.*(morning|hear|team|people|plan).*You\n.*(very|well|budget|year)/s,
  );
  expect(readdirSync(recordings)).toEqual([]);
  // The small window must have closed, which leaves the main one.
  expect(user.page.context().pages()).toHaveLength(1);
});

test('a recording waits neither for the backend nor for sound that went away', async () => {
  await user.services.addFault({ kind: 'no-answer', path: '*/meetings/' });
  await user.page.evaluate(() => {
    const { mediaDevices } = navigator;
    // Bound, because these browser methods fail when called without their object.
    const ask = mediaDevices.getUserMedia.bind(mediaDevices);
    const askSystem = mediaDevices.getDisplayMedia.bind(mediaDevices);
    let system: MediaStream | undefined;
    mediaDevices.getDisplayMedia = async (constraints) => {
      system = await askSystem(constraints);
      return system;
    };
    // The first request gets a microphone that goes away after two seconds, the second finds none,
    // and from the third on there is one again. So the warning has to appear and then vanish
    // without the user's help.
    let asked = 0;
    mediaDevices.getUserMedia = async (constraints) => {
      if (++asked === 2) throw new DOMException('Requested device not found', 'NotFoundError');
      const stream = await ask(constraints);
      // The system's sound ends while the microphone is being opened.
      for (const track of system?.getTracks() ?? []) track.stop();
      const [track] = stream.getAudioTracks();
      const unplug = () => {
        track!.stop();
        // Stopping a track from a script fires no "ended" event, so the one a pulled plug would
        // cause is sent by hand.
        track!.dispatchEvent(new Event('ended'));
      };
      if (asked === 1) setTimeout(unplug, 2000);
      return stream;
    };
  });
  await record('Meeting call');
  await user.page.getByText('System audio not captured').waitFor();
  const warning = user.page.getByText('No microphone is connected');
  await warning.waitFor();
  await warning.waitFor({ state: 'detached' });
  await user.services.clearFaults();
});

test('when the transcript can not be saved, one reads why, and the sound stays', async () => {
  await user.services.addFault({ kind: 'failure', path: '*/notes', error: 'Meetings are full' });
  // This is the recording the test before began and left running.
  await recorded(10);
  await button('Stop recording').click();
  await user.page.getByText(/Meetings are full.*kept on this computer/).waitFor();
  await button('Back to meetings').click();
  await user.page
    .getByRole('button', { name: /^Recording / })
    .first()
    .click();
  await user.page.getByText('Notes are made of it when Tindral next starts').waitFor();
  // The failed save must leave the recording's folder in place, with the microphone's track in it.
  const [meeting] = readdirSync(recordings);
  expect(existsSync(join(recordings, meeting!, 'track-mic-cumulative.webm'))).toBe(true);
});

test('what was cut off becomes notes when the application is back', async () => {
  await user.services.clearFaults();
  // A half-written event stays beside the recording.
  await user.page.getByRole('tab', { name: 'Schedule', exact: true }).click();
  await button('Add event').click();
  await user.page.getByPlaceholder('Event title').fill('Breakfast');
  await record('Meeting call');
  expect(await user.page.getByPlaceholder('Event title').inputValue()).toBe('Breakfast');
  await recorded(7);
  // SIGKILL can't be handled, so nothing is finished or tidied up. What is found afterwards had
  // been written while recording.
  user.application.process.kill('SIGKILL');
  await user.application.exited;
  // The one kept when its transcript couldn't be saved, and the one just cut off.
  expect(readdirSync(recordings)).toHaveLength(2);

  await user.open();
  // Both are worked off after the start without anybody asking; the folder is empty when that is
  // done.
  await expect.poll(() => readdirSync(recordings)).toEqual([]);
  await button('Meetings').click();
  await user.page.getByRole('tab', { name: 'Notes', exact: true }).click();
  await user.page
    .getByRole('button', { name: /^Recording / })
    .first()
    .click();
  await user.page.getByRole('tab', { name: 'Transcript' }).click();
  // The greeting on another panel may say "morning", too.
  await text(/morning|everybody|hear/)
    .filter({ visible: true })
    .first()
    .waitFor();
});
