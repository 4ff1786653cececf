export type Channel = 'email' | 'linkedin';

export interface Schedule {
  /** Hours and minutes on the 24-hour clock of `timezone`. */
  send_window_start: string;
  send_window_end: string;
  daily_limit: number;
  timezone: string;
  /** "Mon" to "Sun". */
  send_days: string[];
}

export interface Recipient {
  id: string;
  name?: string;
  /** Only where a dataset tells them apart. */
  first_name?: string;
  last_name?: string;
  email?: string;
  company?: string;
  title?: string;
  linkedin_url?: string;
  /** What each merge field says for this person, where it was given. */
  metadata: Record<string, string>;
  status: 'enrolled' | 'active' | 'completed' | 'bounced' | 'failed';
  last_error?: string;
  enrolled_at: string;
  /** The account that this person is known to be. */
  account_id?: string;
  /** When nothing more is expected of someone who was written to. */
  done_at?: number;
}

/** Where a campaign stands on its own clock, on which closed hours take no time. */
export interface Progress {
  /** When the next message leaves, really. */
  nextAt: number;
  /** When the last message left by the schedule, on which day, and as which one of that day. */
  planned: number;
  day: string;
  count: number;
}

export interface Campaign extends Schedule {
  id: string;
  name: string;
  description?: string;
  status: 'draft' | 'active' | 'paused' | 'completed';
  channel: Channel;
  email_template_id?: string;
  email_subject?: string;
  email_body?: string;
  created_at: string;
  updated_at: string;
  recipients: Recipient[];
  emails_sent: number;
  emails_bounced: number;
  progress: Progress;
}

export interface Template {
  id: string;
  name: string;
  subject: string | null;
  /** HTML for e-mail, plain text for LinkedIn. */
  body: string;
  channel: Channel;
  created_at: string;
}

/** A message as it left. */
export interface Message {
  id: string;
  /** Missing for a test. */
  recipient_id?: string;
  /** The recipient's account. */
  account_id?: string;
  campaign_id: string;
  campaign: string;
  kind: 'email' | 'message' | 'invitation';
  from: string;
  to: string;
  name: string;
  subject: string;
  body: string;
  sent_at: string;
  /** When the schedule had it leave, in the campaign's time zone. */
  planned?: string;
  has_bounced?: boolean;
  opened_at?: string;
  answers: { text: string; at: string }[];
}

export const isAddress = (email: string | undefined): email is string => !!email?.includes('@');

/** The field by which a channel reaches people. */
export const primaryField = (channel: Channel) => (channel === 'email' ? 'email' : 'linkedin_url');
