/*
 * Emits skipped heartbeats on a bare emitter and checks both outlets, the message to the page and
 * the notification, through mock functions.
 */
import { EventEmitter } from 'node:events';
import { expect, test, vi } from 'vitest';
import { deliverRoutinePreviews } from './routine-previews';

test('what a routine says reaches the page and a notification, without its tags', () => {
  const client = new EventEmitter();
  const send = vi.fn();
  const notify = vi.fn();
  deliverRoutinePreviews(client, send, notify);
  const say = (preview: string, jobName?: string) =>
    client.emit('heartbeat-skipped', { preview, jobName, ts: 7 });

  say('[SCHEDULED:r1] [MANUAL_RUN:r1] Three new leads', 'Morning');
  const content = 'Three new leads';
  const message = { type: 'result', content, runId: 'heartbeat-7', isProactive: true };
  expect(send).toHaveBeenCalledExactlyOnceWith('agent:message', message);
  // At 150 characters the text is shown whole; at 151 it becomes 147 plus three dots. Tags alone
  // leave nothing after trimming, so the last call sends nothing.
  say('a'.repeat(150));
  say('a'.repeat(151));
  say('[SCHEDULED:r1] ');
  expect(notify.mock.calls).toEqual([
    ['Morning', 'Three new leads'],
    ['Scheduled Check-in', 'a'.repeat(150)],
    ['Scheduled Check-in', `${'a'.repeat(147)}...`],
  ]);
});
