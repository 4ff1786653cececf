import { z } from 'zod';
import type { EventIdentifiers, GtmEvent, Urgency } from '../../bridge/deals';
import { isStorable, moment, newId } from './values';

const TYPES_BY_URGENCY: Record<Urgency, string[]> = {
  critical: ['deal_closed_lost', 'email_bounced', 'champion_job_changed'],
  high: [
    'email_replied',
    'linkedin_connection_accepted',
    'linkedin_message_replied',
    'meeting_scheduled',
    'deal_stage_changed',
    'funding_announced',
  ],
  medium: [
    'deal_created',
    'deal_closed_won',
    'email_opened',
    'email_clicked',
    'linkedin_profile_viewed',
    'meeting_reminder',
    'meeting_completed',
    'news_mention',
    'sequence_completed',
  ],
  low: [
    'email_sent',
    'linkedin_connection_sent',
    'linkedin_message_sent',
    'linkedin_post_engaged',
    'email_unsubscribed',
    'task_due',
    'heartbeat_check',
    'cron_triggered',
    'manual_trigger',
  ],
};

const URGENCY_RULES = new Map(
  Object.entries(TYPES_BY_URGENCY).flatMap(([urgency, types]) =>
    types.map((type) => [type, urgency as Urgency] as const),
  ),
);

const urgencyOf = (type: string): Urgency => URGENCY_RULES.get(type) ?? 'medium';

export function createEvent(
  type: string,
  source: string,
  payload: Record<string, unknown>,
  identifiers: EventIdentifiers = {},
): GtmEvent {
  return {
    id: newId('evt', 9),
    type,
    source,
    timestamp: new Date(),
    ...identifiers,
    payload,
    urgency: urgencyOf(type),
  };
}

const required = (name: string) =>
  z.string(`The event needs ${name}`).min(1, `The event needs ${name}`);
const identifier = (name: string) =>
  z
    .string(`The event's ${name} is not a text`)
    .nullish()
    .transform((text) => text?.trim() || undefined);

const eventSchema = z
  .object(
    {
      id: required('an id'),
      type: required('a type'),
      source: required('a source'),
      timestamp: moment('The event needs a valid time'),
      accountDomain: identifier('accountDomain'),
      contactEmail: identifier('contactEmail'),
      companyName: identifier('companyName'),
      dealId: identifier('dealId'),
      contactId: identifier('contactId'),
      payload: z
        .record(z.string(), z.unknown(), 'The event needs a payload, even an empty one')
        .refine(isStorable, 'The payload holds something that can’t be stored'),
      urgency: z
        .enum(['critical', 'high', 'medium', 'low'], 'The urgency is critical, high, medium or low')
        .optional(),
    },
    'That is not an event',
  )
  .transform((event): GtmEvent => ({ ...event, urgency: event.urgency ?? urgencyOf(event.type) }));

/** Checks what a producer hands in. What is wrong with it is said in a sentence. */
export function readEvent(value: unknown): GtmEvent {
  const { data, error } = eventSchema.safeParse(value);
  if (error) throw new Error(error.issues[0]?.message);
  return data;
}
