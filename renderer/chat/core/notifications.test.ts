/*
 * Runs the notifications inside a whole test window, with a fake main process, clock and storage,
 * and reads the bell as a list of titles. Work is sent and answered through the chat, so items
 * come about as projects change and are not put in by hand. Opening a second window on the same
 * storage stands for a restart.
 */
import { expect, test } from 'vitest';
import type { Routine } from '../../../bridge/routines';
import { FakeStorage, TestWindow } from './window-fixture';

const told = ({ chat }: TestWindow) =>
  chat.notifications.items.value.map(({ title, read }) => `${title}${read ? '' : ' (new)'}`);

/**
 * Takes one task from the question to its end and returns its conversation. The title of the
 * notification is made from the text sent here, so it is the same for each run.
 */
async function work(window: TestWindow, runId: string, type: 'result' | 'error' = 'result') {
  const { chat, main } = window;
  const { id } = chat.conversations.create();
  await chat.send('Compare our prices');
  main.emit('agent:tool-call', { runId, sessionKey: id, timestamp: 1, tool: 'browser' });
  main.says(id, runId, 'Here is what I have seen.', { type });
  return id;
}

test('the bell tells what ended elsewhere, across a restart, until it was read or dismissed', async () => {
  const storage = new FakeStorage();
  const window = await TestWindow.connected(storage);
  const { chat } = window;
  await work(window, 'run-1');
  // Moves the clock on between two ends, since the list is ordered by the time of completion.
  await window.clock.advance(1_000);
  const failed = await work(window, 'run-2', 'error');
  const [finish, trouble] = [
    'I finished: Compare our prices',
    "I couldn't finish: Compare our prices",
  ];
  expect(told(window)).toEqual([`${trouble} (new)`, `${finish} (new)`]);
  // Looking at one conversation marks its own item as read and leaves the other new.
  chat.watched.set(failed);
  expect(told(window)).toEqual([trouble, `${finish} (new)`]);
  chat.notifications.markAllRead();
  chat.notifications.dismiss('task-run-2');

  await window.clock.advance(1_000);
  await work(window, 'run-3');
  await window.clock.advance(1_000);
  chat.watched.set(await work(window, 'run-4'));
  window.close();
  const next = await TestWindow.connected(storage);
  // From the top: run-4 was watched, run-3 was not, and run-1 was read by markAllRead. run-2 is
  // missing because its dismissal was stored as well.
  expect(told(next)).toEqual([finish, `${finish} (new)`, finish]);
});

test('what failed is no longer told as such once it is tried again, and then how that went', async () => {
  const window = await TestWindow.connected();
  const { chat, main } = window;
  const failed = await work(window, 'run-1', 'error');
  chat.notifications.markAllRead();
  chat.conversations.create();
  // The retry makes the project unfinished again, which takes its warning off the list although it
  // had been read.
  await chat.projects.act('run-1', 'retry');
  expect(told(window)).toEqual([]);
  main.says(failed, 'run-2', 'Here it is.', { type: 'result' });
  expect(told(window)).toEqual(['I finished: Compare our prices (new)']);
});

test('what the user sees happen, or wants to hear nothing of, makes no noise', async () => {
  const window = await TestWindow.connected();
  const { chat, main, open, settings, sounds } = window;
  chat.watched.set(open);
  await chat.send('Compare our prices');
  main.emit('agent:tool-call', { runId: 'r', sessionKey: open, timestamp: 1, tool: 'browser' });
  main.says(open, 'r', 'Ours are a little lower.', { type: 'result' });
  // The item is still listed, but as read at once, because its conversation was being watched when
  // the work ended.
  expect(told(window)).toEqual(['I finished: Compare our prices']);
  expect(sounds).toEqual(['receive']);

  Object.assign(settings, { soundEnabled: false, notifyOnComplete: false });
  chat.watched.set(await work(window, 'run-2'));
  // Still the one item from before: with notifyOnComplete off, the second end adds none.
  expect(told(window)).toHaveLength(1);
  expect(sounds).toHaveLength(1);
});

test('a missed routine is told once, and no more when it runs late; one skipped comes again tomorrow', async () => {
  const window = await TestWindow.connected();
  const { notifications } = window.chat;
  const routines = [{ id: 'r', name: 'Morning Briefing', prompt: 'Brief me' } as Routine];
  window.main.emit('cron:missed-routines', { routines });
  window.main.emit('cron:routine-start', { routine: routines[0] } as never);
  // The late start removed the item without dismissing it, so the next report of a missed routine
  // can bring it back.
  expect(told(window)).toEqual([]);
  window.main.emit('cron:missed-routines', { routines });
  notifications.markAllRead();
  window.main.emit('cron:missed-routines', { routines });
  // The repeated report neither doubles the item nor makes it new again.
  expect(told(window)).toEqual(['I had your morning briefing ready']);
  const [item] = notifications.items.value;
  expect(item?.responses[0]).toMatchObject({ label: 'Yes, catch me up', routine: { id: 'r' } });
  await window.chat.runRoutine(item!.responses[0]!.routine!);
  expect([window.open, window.lines()]).toEqual(['r', [expect.stringMatching(/^status: /)]]);
  notifications.dismiss(item!.id);
  window.main.emit('cron:missed-routines', { routines });
  expect(told(window)).toEqual([]);
  // The id of a missed routine contains the day, so yesterday's dismissal does not cover today's
  // item.
  await window.clock.advance(24 * 3_600_000);
  window.main.emit('cron:missed-routines', { routines });
  expect(told(window)).toEqual(['I had your morning briefing ready (new)']);
});
