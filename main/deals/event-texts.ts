import type { GtmEvent } from '../../bridge/deals';
import { textIn } from './values';

type Payload = GtmEvent['payload'];

const DESCRIPTIONS = new Map<string, string | ((payload: Payload) => string)>(
  Object.entries({
    deal_stage_changed: (payload: Payload) =>
      `Deal stage changed to ${textIn(payload, 'newStage') || 'unknown'}`,
    deal_created: 'New deal created',
    deal_closed_won: 'Deal closed won!',
    deal_closed_lost: 'Deal closed lost',
    email_sent: (payload: Payload) => `Email sent: ${textIn(payload, 'subject') || 'No subject'}`,
    email_opened: 'Email opened',
    email_clicked: 'Email link clicked',
    email_replied: 'Reply received',
    email_bounced: 'Email bounced',
    email_unsubscribed: 'Contact unsubscribed',
    linkedin_connection_sent: 'LinkedIn connection request sent',
    linkedin_connection_accepted: 'LinkedIn connection accepted',
    linkedin_message_sent: 'LinkedIn message sent',
    linkedin_message_replied: 'LinkedIn message reply received',
    linkedin_profile_viewed: 'LinkedIn profile viewed',
    linkedin_post_engaged: 'Engaged with LinkedIn post',
    champion_job_changed: 'Champion changed jobs',
    funding_announced: (payload: Payload) =>
      `Funding announced: ${textIn(payload, 'amount') || 'undisclosed'}`,
    news_mention: (payload: Payload) =>
      `News mention: ${textIn(payload, 'headline') || 'No headline'}`,
    meeting_scheduled: (payload: Payload) =>
      `Meeting scheduled: ${textIn(payload, 'title') || 'Untitled'}`,
    meeting_reminder: 'Meeting reminder',
    meeting_completed: 'Meeting completed',
    task_due: (payload: Payload) => `Task due: ${textIn(payload, 'task') || 'Untitled'}`,
    sequence_completed: 'Outreach sequence completed',
  }),
);

/** What the deal's timeline says of an event. */
export function generateEventDescription({ type, payload }: GtmEvent): string {
  const description = DESCRIPTIONS.get(type) ?? `${type} event`;
  return typeof description === 'string' ? description : description(payload);
}

interface Notice {
  headline: string;
  detail(company: string, contact: string, payload: Payload): string;
  /** Worth telling whatever its urgency. */
  isNews?: true;
}

const NOTICES = new Map<string, Notice>(
  Object.entries<Notice>({
    email_replied: {
      headline: 'New Reply Received',
      detail: (company, contact) => `${contact} from ${company} replied to your email`,
      isNews: true,
    },
    linkedin_connection_accepted: {
      headline: 'Connection Accepted',
      detail: (_, contact) => `${contact} accepted your connection request`,
      isNews: true,
    },
    linkedin_message_replied: { headline: 'LinkedIn Reply', detail: from, isNews: true },
    meeting_scheduled: {
      headline: 'Meeting Scheduled',
      detail: (company) => `Meeting scheduled with ${company}`,
      isNews: true,
    },
    deal_stage_changed: {
      headline: 'Deal Stage Changed',
      detail: (company, _, payload) =>
        `${company} deal moved to ${textIn(payload, 'newStage') || 'new stage'}`,
      isNews: true,
    },
    champion_job_changed: {
      headline: 'Champion Job Change',
      detail: (company) => `Key contact at ${company} changed jobs`,
      isNews: true,
    },
    funding_announced: {
      headline: 'Funding Announced',
      detail: (company) => `${company} announced funding`,
      isNews: true,
    },
    email_bounced: { headline: 'Email Bounced', detail: from },
    email_opened: { headline: 'Email Opened', detail: from },
  }),
);

function from(company: string): string {
  return `Event from ${company}`;
}

export function getEventHeadline({ type }: GtmEvent): string {
  return NOTICES.get(type)?.headline ?? `${type} Event`;
}

export function getEventDetail(event: GtmEvent): string {
  const company = event.companyName || event.accountDomain || 'Unknown';
  const detail = NOTICES.get(event.type)?.detail ?? from;
  return detail(company, event.contactEmail || 'Someone', event.payload);
}

export function shouldNotify({ type, urgency }: GtmEvent): boolean {
  return urgency === 'critical' || urgency === 'high' || Boolean(NOTICES.get(type)?.isNews);
}
