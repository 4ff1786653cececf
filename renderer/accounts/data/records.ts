import { z } from 'zod';
import { count, flag, list, optionalList, reader, text } from '../../app/tolerant';

const fields = z
  .record(z.string(), z.unknown())
  .nullish()
  .catch(null)
  .transform((value) => value ?? {});

const identifier = z.object({
  id: z.string(),
  identifier_type: text,
  identifier_value: text,
  is_primary: flag,
});

const relationship = z.object({
  relationship_type: text,
  /** The account that the link starts from. */
  source_entity_id: text,
  /** The other account, seen from the one that is shown. */
  related_entity_id: text,
  related_entity_name: text,
});

const account = z.object({
  id: z.string(),
  /** "person", "company" or a type of the user's own. */
  entity_type: text,
  display_name: text,
  first_name: text,
  last_name: text,
  /** "resolved", "provisional", "suppressed" once archived; others may come. */
  confidence_state: text,
  identifiers: optionalList(identifier),
  relationships: optionalList(relationship),
  attributes: fields,
  first_seen_at: text,
  last_activity_at: text,
  source_type: text,
  /** With the source "tindral" it is the dataset that the account came from. */
  source_id: text,
  /** Only in what a search finds. */
  canonical_identifier: text,
  canonical_identifier_type: text,
});

const page = z.object({
  entities: list(account),
  total_count: count,
});

const counts = z.object({ all: count, person: count, company: count, custom: count });

const activity = z.object({
  id: z.string(),
  activity_type: text,
  activity_data: fields,
  occurred_at: text,
  source_type: text,
});

const timeline = z.object({
  activities: list(activity),
  next_cursor: text,
});

export type Account = z.output<typeof account>;
export type Identifier = z.output<typeof identifier>;
export type Activity = z.output<typeof activity>;

export const readAccount = reader(account);
export const readAccountPage = reader(page);
export const readCounts = reader(counts);
export const readTimeline = reader(timeline);
/** What resolving an identifier leads to, and whether the account was made just now. */
export const readResolved = reader(z.object({ entity: account, created: z.boolean().catch(true) }));
