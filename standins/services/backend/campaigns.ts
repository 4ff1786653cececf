/*
 * Creates, schedules, starts and pauses campaigns, sends test e-mails and counts how recipients
 * are doing. Handlers find a campaign in the user's book through existing, edit that object in
 * place and end in changed, which sets the time, tells the store and returns the public form.
 * Starting and resuming both go through begin, which checks the message, the sender and the
 * recipients before anything runs. Other route files use existing, texts and readChannel as well.
 */
import { randomUUID } from 'node:crypto';
import { type Book, bookChanged, bookOf } from '../campaigns/book';
import { DAYS, DEFAULT_SCHEDULE, formatOf, minutesOf } from '../campaigns/clock';
import { senderOf, sendTest } from '../campaigns/mail';
import { contentOf } from '../campaigns/merge';
import { type Campaign, type Channel, isAddress, type Schedule } from '../campaigns/records';
import { isReachable, notStarted, start } from '../campaigns/run';
import { googleAccounts } from '../google-accounts';
import { fields, text } from '../http';
import { needLinkedIn } from './linkedin';
import { type BackendCall, type BackendRoute, Refusal } from './route';

export const campaignRoutes: BackendRoute[] = [
  {
    method: 'GET',
    pattern: '/campaigns',
    handler: (call) => ({ campaigns: bookFor(call).campaigns.map(shown) }),
  },
  {
    method: 'POST',
    pattern: '/campaigns',
    handler: (call) => {
      const campaign = newCampaign(fields(call.body), bookFor(call));
      // New campaigns go to the front, so the list shows the latest first.
      bookFor(call).campaigns.unshift(campaign);
      return changed(call, campaign);
    },
  },
  {
    method: 'GET',
    pattern: '/campaigns/:id',
    handler: (call) => shown(existing(call)),
  },
  {
    method: 'PATCH',
    pattern: '/campaigns/:id',
    handler: (call) => {
      const campaign = existing(call);
      // Only the schedule can be changed here; other fields in the body are ignored. readSchedule
      // throws before Object.assign runs, so a refused schedule leaves the campaign untouched.
      return changed(call, Object.assign(campaign, readSchedule(fields(call.body), campaign)));
    },
  },
  {
    method: 'DELETE',
    pattern: '/campaigns/:id',
    handler: (call) => {
      const { campaigns } = bookFor(call);
      // existing runs before splice does, so an unknown id ends in a 404. Without that, indexOf
      // would give -1 and splice would remove the last campaign.
      campaigns.splice(campaigns.indexOf(existing(call)), 1);
      bookChanged(call.store);
    },
  },
  {
    method: 'POST',
    pattern: '/campaigns/:id/execute',
    handler: (call) => {
      const campaign = existing(call);
      if (campaign.status === 'active') throw new Refusal(409, 'This campaign is running already.');
      // Only starting demands somebody in line. Resuming has no such check, so a paused campaign
      // can go on with nobody waiting.
      if (!campaign.recipients.some(({ status }) => status === 'enrolled')) {
        throw new Refusal(422, 'Nobody is waiting for a message. Enroll recipients first.');
      }
      return begin(call, campaign);
    },
  },
  {
    method: 'POST',
    pattern: '/campaigns/:id/pause',
    handler: (call) => {
      const campaign = existing(call);
      if (campaign.status !== 'active') throw new Refusal(409, 'This campaign isn’t running.');
      campaign.status = 'paused';
      return changed(call, campaign);
    },
  },
  {
    method: 'POST',
    pattern: '/campaigns/:id/resume',
    handler: (call) => {
      const campaign = existing(call);
      if (campaign.status !== 'paused') throw new Refusal(409, 'This campaign isn’t paused.');
      return begin(call, campaign);
    },
  },
  {
    method: 'POST',
    pattern: '/campaigns/:id/test-send',
    handler: (call) => {
      const campaign = existing(call);
      const { recipient_email, variable_values } = fields(call.body);
      const to = text(recipient_email).trim();
      if (campaign.channel !== 'email') throw new Refusal(422, 'Only e-mails can be tried out.');
      if (!isAddress(to)) throw new Refusal(422, 'recipient_email must be an e-mail address');
      // The channel is known to be e-mail by now, so this also insists on a subject and a
      // connected sender, just as a real start does.
      checkReady(call, campaign);
      const values = texts(variable_values);
      const { id } = sendTest(call.store, call.userId, campaign, to, values);
      const address = `http://${call.request.headers.host}/mailbox/${id}`;
      call.log(`Test e-mail to ${to}: ${address}`);
      return { success: true, message: `Test email sent! Read it at ${address}` };
    },
  },
  {
    method: 'GET',
    pattern: '/campaigns/:id/stats',
    handler: (call) => {
      const { recipients, emails_sent, emails_bounced } = existing(call);
      const recipient_status: Record<string, number> = {};
      for (const { status } of recipients) {
        // Statuses that nobody has get no entry: two enrolled and one failed give { enrolled: 2,
        // failed: 1 }, without zeros for the others.
        recipient_status[status] = (recipient_status[status] ?? 0) + 1;
      }
      const total_recipients = recipients.length;
      return { total_recipients, recipient_status, emails_sent, emails_bounced };
    },
  },
];

const bookFor = ({ store, userId }: BackendCall) => bookOf(store, userId);

export function existing(call: BackendCall): Campaign {
  const campaign = bookFor(call).campaigns.find(({ id }) => id === call.params.id);
  if (!campaign) throw new Refusal(404, 'There is no such campaign');
  return campaign;
}

function changed(call: BackendCall, campaign: Campaign) {
  campaign.updated_at = new Date().toISOString();
  bookChanged(call.store);
  return shown(campaign);
}

/**
 * Lists would grow with every recipient, so only their number goes out. The sending counts are
 * left to the stats route, and progress stays internal.
 */
function shown({ recipients, progress, emails_sent, emails_bounced, ...campaign }: Campaign) {
  return { ...campaign, recipients_count: recipients.length };
}

function begin(call: BackendCall, campaign: Campaign) {
  checkReady(call, campaign);
  const waiting = campaign.recipients.filter(({ status }) => status === 'enrolled');
  // One reachable person is enough to begin; the refusal is for when there are people waiting and
  // none of them can be reached. An empty line passes, which matters only for resuming.
  if (waiting.length > 0 && !waiting.some((person) => isReachable(campaign, person))) {
    throw new Refusal(422, 'Nobody who waits for a message has an address to send it to.');
  }
  // All checks are behind it, so a refusal above leaves the status as it was.
  start(campaign, Date.now(), call.mailPaceMs);
  return changed(call, campaign);
}

/** Whether there is something to send, and an account to send it from. */
function checkReady(call: BackendCall, campaign: Campaign): void {
  const { subject, body } = contentOf(campaign, bookFor(call).templates);
  // Tags are stripped first, so a body like "<p> </p>" counts as empty while "<p>Hi</p>" leaves
  // "Hi" and passes.
  if (!body.replace(/<[^>]*>/g, '').trim()) {
    throw new Refusal(422, 'This campaign has no message yet.');
  }
  // LinkedIn messages need neither a subject nor a Gmail sender, so the checks below are for
  // e-mail only.
  if (campaign.channel === 'linkedin') {
    needLinkedIn(call);
    return;
  }
  if (!subject.trim()) throw new Refusal(422, 'This campaign’s e-mail has no subject yet.');
  if (!senderOf(call.store, call.userId).email) {
    // An account that is listed but gives no sender has to be reconnected; with none listed the
    // user is told to connect one.
    const hadOne = googleAccounts(call.store, call.userId, 'gmail').length > 0;
    throw new Refusal(422, `${hadOne ? 'Reconnect' : 'Connect'} Gmail in Settings first.`);
  }
}

function newCampaign(body: Record<string, unknown>, { templates }: Book): Campaign {
  const name = text(body.name).trim();
  if (!name) throw new Refusal(422, 'name is required');
  const channel = readChannel(body.channel);
  const email_template_id = text(body.email_template_id) || undefined;
  const template = templates.find(({ id }) => id === email_template_id);
  // One comparison covers two mistakes: an unknown id finds no template and so gives undefined,
  // which differs from the channel just as the wrong channel does. Without an id the campaign
  // relies on its own subject and body.
  if (email_template_id && template?.channel !== channel) {
    throw new Refusal(422, 'There is no such template for this channel');
  }
  const now = new Date().toISOString();
  return {
    id: randomUUID(),
    name,
    description: text(body.description) || undefined,
    status: 'draft',
    channel,
    email_template_id,
    email_subject: text(body.email_subject) || undefined,
    email_body: text(body.email_body) || undefined,
    ...readSchedule(body, DEFAULT_SCHEDULE),
    created_at: now,
    updated_at: now,
    recipients: [],
    emails_sent: 0,
    emails_bounced: 0,
    progress: notStarted(),
  };
}

export function readChannel(value: unknown): Channel {
  if (value !== 'email' && value !== 'linkedin') {
    throw new Refusal(422, 'channel must be email or linkedin');
  }
  return value;
}

/** The schedule with what the body changes of it. */
function readSchedule(body: Record<string, unknown>, before: Schedule): Schedule {
  // A time that wasn't sent keeps its former value. Seconds are cut off, so "09:00:00" becomes
  // "09:00".
  const time = (value: unknown, fallback: string) =>
    value === undefined ? fallback : text(value).slice(0, 5);
  const schedule = {
    send_window_start: time(body.send_window_start, before.send_window_start),
    send_window_end: time(body.send_window_end, before.send_window_end),
    daily_limit: Number(body.daily_limit ?? before.daily_limit),
    timezone: body.timezone === undefined ? before.timezone : text(body.timezone),
    send_days: Array.isArray(body.send_days) ? body.send_days.map(text) : before.send_days,
  };
  const { send_window_start: from, send_window_end: to, daily_limit, send_days } = schedule;
  const isTime = (value: string) => /^([01]\d|2[0-3]):[0-5]\d$/.test(value);
  // Hours need two digits, so "9:00" is refused. Both ends lie within one day: a window from
  // "22:00" to "06:00" is refused, and so is one that ends at the minute it starts.
  if (!isTime(from) || !isTime(to) || minutesOf(from) >= minutesOf(to)) {
    throw new Refusal(422, 'The sending window must end after it starts.');
  }
  // Number has turned the limit into a number by now: "25" passes as 25, while 2.5, 0 and text
  // that isn't a number are refused.
  if (!Number.isInteger(daily_limit) || daily_limit < 1) {
    throw new Refusal(422, 'The daily limit must be a whole number above 0.');
  }
  // An empty list needs its own check, because every is true for a list without entries.
  if (send_days.length === 0 || !send_days.every((day) => DAYS.includes(day))) {
    throw new Refusal(422, 'Choose at least one day from "Mon" to "Sun".');
  }
  // formatOf is called only to see whether it throws for this zone; its result isn't used.
  try {
    formatOf(schedule.timezone);
  } catch {
    throw new Refusal(422, 'There is no such time zone.');
  }
  return schedule;
}

/** The texts in a record; anything else is left out. */
export function texts(record: unknown): Record<string, string> {
  const given = Object.entries(fields(record));
  // Empty texts are dropped too, so callers find undefined for a field that was sent empty, just
  // as for one that wasn't sent.
  return Object.fromEntries(given.filter((one): one is [string, string] => !!text(one[1])));
}
