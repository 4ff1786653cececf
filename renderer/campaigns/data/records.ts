/*
 * Describes what the backend answers about campaigns, recipients, templates and datasets, and
 * turns unknown JSON into typed values. The schemas put defaults in place of many unusable fields,
 * so that one odd value need not cost the whole record. The exported types are derived from the
 * schemas' output, so they describe the data after those defaults; a changed field is changed in
 * its schema alone.
 */
import { z } from 'zod';
import { flag, optionalList, reader, text } from '../../app/tolerant';

/**
 * Null, a missing field or a number sent as a string all become 0, so 0 may also mean "not told".
 */
const count = z.number().catch(0);
/**
 * An unknown or missing channel is treated as e-mail.
 */
const channel = z.enum(['email', 'linkedin']).catch('email');

const campaign = z.object({
  id: z.string().min(1),
  name: text,
  description: text,
  /** "draft", "active", "paused" or "completed"; others may come. */
  status: text,
  channel,
  recipients_count: count,
  created_at: text,
  updated_at: text,
  email_template_id: text,
  email_subject: text,
  /** HTML for e-mail, plain text for LinkedIn. */
  email_body: text,
  /** Hours and minutes, maybe with seconds. */
  send_window_start: text,
  send_window_end: text,
  daily_limit: count,
  timezone: text,
  send_days: z.array(z.string()).catch([]),
});

/**
 * A single value in recipient_status that is no number empties the whole record, not just its own
 * entry.
 */
const stats = z.object({
  total_recipients: count,
  recipient_status: z.record(z.string(), z.number()).catch({}),
  emails_sent: count,
  emails_bounced: count,
});

const recipient = z.object({
  id: z.string(),
  name: text,
  email: text,
  company: text,
  title: text,
  linkedin_url: text,
  /** Values of further merge fields. */
  metadata: z.record(z.string(), z.unknown()).catch({}),
  status: text,
  last_error: text,
  enrolled_at: text,
});

const template = z.object({
  id: z.string(),
  name: text,
  subject: text,
  body: text,
  channel,
  created_at: text,
});

const enrolment = z.object({
  enrolled_count: count,
  skipped_count: count,
  company_skipped_count: count,
});

export type Campaign = z.output<typeof campaign>;
export type CampaignChannel = Campaign['channel'];
export type CampaignStats = z.output<typeof stats>;
export type CampaignRecipient = z.output<typeof recipient>;
export type EmailTemplate = z.output<typeof template>;
export type EnrollFromDatasetResult = z.output<typeof enrolment>;

/** Nothing when the answer holds no campaign. */
export const readCampaign = (answer: unknown) => campaign.safeParse(answer).data;
export const readCampaigns = reader(
  z.object({ campaigns: optionalList(campaign) }).transform(({ campaigns }) => campaigns),
);
export const readStats = reader(stats);
export const readRecipient = reader(recipient);
/**
 * Callers page by total. If it is missing it reads as 0, and useWaiting stops after its first
 * page.
 */
export const readRecipientPage = reader(
  z.object({ recipients: optionalList(recipient), total: count }),
);
export const readTemplate = reader(template);
export const readTemplates = reader(
  z.object({ templates: optionalList(template) }).transform(({ templates }) => templates),
);
export const readEnrolment = reader(enrolment);
export const readTestResult = reader(z.object({ success: flag, message: text }));
export const readDatasetPage = reader(
  z.object({
    datasets: optionalList(
      z.object({ id: z.string(), name: text, row_count: z.number().nullish().catch(null) }),
    ),
    total: count,
  }),
);
/**
 * Columns without a name are dropped, since flatMap adds nothing for an empty list.
 */
export const readColumnNames = reader(
  z
    .object({ columns: optionalList(z.object({ name: text })) })
    .transform(({ columns }) => columns.flatMap(({ name }) => name || [])),
);
