/*
 * Takes one campaign through draft, start, pause, restart and completion by calling `advance` with
 * made-up times, so nothing waits for a real clock. The callback stands in for sending and notes
 * who was written to.
 */
import { expect, test } from 'vitest';
import { DEFAULT_SCHEDULE } from './clock';
import { newRecipient } from './enrolment';
import type { Campaign } from './records';
import { advance, notStarted, start, wake } from './run';

const PACE = 1000;

function campaignOf(...emails: string[]): Campaign {
  return {
    ...{ id: 'c', name: 'Test', status: 'draft', channel: 'email', ...DEFAULT_SCHEDULE },
    ...{ created_at: '', updated_at: '', emails_sent: 0, emails_bounced: 0 },
    recipients: emails.map((email) => newRecipient({ email })),
    progress: notStarted(),
  };
}

test('messages leave one by one while a campaign runs, and none while it is paused', () => {
  const campaign = campaignOf('a@x', 'n/a', 'bounce@x', 'b@x');
  const sent: string[] = [];
  const until = (now: number) =>
    advance(campaign, now, PACE, ({ person }) => {
      sent.push(person.email!);
      return person.email!.startsWith('bounce') ? 'bounced' : 'delivered';
    });
  until(9_000);
  expect(sent).toEqual([]);

  start(campaign, 10_000, PACE);
  // Started at 10,000 with a pace of 1,000, the first message is due at 11,000: this is one
  // millisecond early.
  until(10_999);
  expect(sent).toEqual([]);
  until(11_000);
  until(11_500);
  expect(sent).toEqual(['a@x']);
  campaign.status = 'paused';
  until(60_000);
  expect(sent).toEqual(['a@x']);

  start(campaign, 60_000, PACE);
  until(100_000);
  expect(sent).toEqual(['a@x', 'bounce@x', 'b@x']);
  // The last person became active in the call before, after its look for people who are done, so
  // only another call completes them and the campaign.
  until(100_000);
  expect(campaign).toMatchObject({ status: 'completed', emails_sent: 3, emails_bounced: 1 });
  const statuses = campaign.recipients.map(({ status }) => status);
  expect(statuses).toEqual(['completed', 'failed', 'bounced', 'completed']);

  campaign.recipients[1]!.status = 'enrolled';
  // A completed campaign wakes up paused, so the person set back to enrolled gets no turn.
  wake(campaign, 200_000, PACE);
  until(300_000);
  expect(campaign.status).toBe('paused');
  expect(sent).toHaveLength(3);
});
