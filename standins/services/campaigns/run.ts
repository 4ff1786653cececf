import { nextSlot } from './clock';
import { type Campaign, isAddress, type Recipient } from './records';

/** How many messages' time a night takes, and an answer may take until nobody waits for it. */
const NIGHT = 4;
const PATIENCE = 5;

/** One person's turn: when the message leaves, and when the schedule says it does. */
export interface Turn {
  person: Recipient;
  at: number;
  planned: number;
}

/**
 * Does what a running campaign had to do until `now`, one message every `paceMs`. Its hours, days and
 * limit hold on its own clock, on which closed hours pass at once. True when anything was done.
 */
export function advance(
  campaign: Campaign,
  now: number,
  paceMs: number,
  send: (turn: Turn) => 'delivered' | 'bounced',
): boolean {
  if (campaign.status !== 'active') return false;
  let isChanged = false;
  for (const person of campaign.recipients) {
    if (person.status !== 'active' || person.done_at! > now) continue;
    person.status = 'completed';
    isChanged = true;
  }
  for (const person of campaign.recipients) {
    if (person.status !== 'enrolled') continue;
    if (!isReachable(campaign, person)) {
      person.status = 'failed';
      person.last_error = NO_ADDRESS[campaign.channel];
      isChanged = true;
      continue;
    }
    const { progress } = campaign;
    const next = nextSlot(campaign, progress, progress.nextAt);
    const isNewDay = progress.day !== '' && next.day !== progress.day;
    const at = progress.nextAt + (isNewDay ? NIGHT * paceMs : 0);
    if (at > now) break;
    campaign.progress = { ...next, nextAt: at + paceMs };
    deliver(campaign, person, send({ person, at, planned: next.planned }), at + PATIENCE * paceMs);
    isChanged = true;
  }
  const isOver = campaign.recipients.every(({ status }) => FINAL.includes(status));
  if (isOver && campaign.recipients.length > 0) {
    campaign.status = 'completed';
    isChanged = true;
  }
  if (isChanged) campaign.updated_at = new Date().toISOString();
  return isChanged;
}

/** Lets a campaign go on. The first message takes a moment, in which one can still think again. */
export function start(campaign: Campaign, now: number, paceMs: number): void {
  campaign.status = 'active';
  campaign.progress.nextAt = now + paceMs;
}

/** Somebody is to be written to, maybe after a long time in which nobody was. */
export function wake(campaign: Campaign, now: number, paceMs: number): void {
  campaign.progress.nextAt = Math.max(campaign.progress.nextAt, now + paceMs);
  // What was over starts again only when the user says so.
  if (campaign.status === 'completed') campaign.status = 'paused';
}

export const notStarted = () => ({ nextAt: 0, planned: 0, day: '', count: 0 });

const FINAL = ['completed', 'bounced', 'failed'];
const NO_ADDRESS = {
  email: 'There is no e-mail address to send to.',
  linkedin: 'There is no LinkedIn profile to write to.',
};

/** Whether a campaign's channel leads to somebody. */
export const isReachable = ({ channel }: Campaign, person: Recipient) =>
  channel === 'email' ? isAddress(person.email) : !!person.linkedin_url;

function deliver(
  campaign: Campaign,
  person: Recipient,
  outcome: 'delivered' | 'bounced',
  doneAt: number,
): void {
  if (campaign.channel === 'email') campaign.emails_sent++;
  delete person.last_error;
  if (outcome === 'delivered') {
    person.status = 'active';
    person.done_at = doneAt;
  } else {
    person.status = 'bounced';
    person.last_error = 'Nobody has this address.';
    if (campaign.channel === 'email') campaign.emails_bounced++;
  }
}
