import { mailLink } from '../../app/external-urls';
import { capitalizeFirst, dateText, valueText } from '../../app/words';
import type { Account, Activity, Identifier } from './records';
import { activityKind, CONTACT_TYPES, IDENTIFIER_PRIORITY } from './vocabulary';

/** What tells accounts of one name apart. */
export function getSubtitle({ entity_type, attributes }: Account): string {
  const value = entity_type === 'person' ? attributes.email : attributes.domain;
  return typeof value === 'string' ? value : '';
}

export function getTypeLabel(identifierType: string): string {
  return CONTACT_TYPES.find(({ value }) => value === identifierType)?.label ?? identifierType;
}

/** "works_at" as "Works At". */
export function capitalizeWords(name: string): string {
  return name.split(/[_ ]/).map(capitalizeFirst).join(' ');
}

/** A relationship's name, seen from the account that is shown. */
export function formatRelationshipLabel(type: string, isSource: boolean): string {
  return type === 'works_at' && !isSource ? 'Employee' : capitalizeWords(type);
}

export function truncateId(id: string, maxLength = 12): string {
  return id.length <= maxLength ? id : `${id.slice(0, 4)}…${id.slice(-4)}`;
}

/** The identifier by which an account is best reached. */
export function bestIdentifier(identifiers: Identifier[]): Identifier | undefined {
  const rank = ({ identifier_type, is_primary }: Identifier) => {
    const place = IDENTIFIER_PRIORITY.indexOf(identifier_type);
    return (place < 0 ? IDENTIFIER_PRIORITY.length : place) * 2 + (is_primary ? 0 : 1);
  };
  return identifiers.toSorted((a, b) => rank(a) - rank(b))[0];
}

export function formatDate(date: string): string {
  return dateText(date, { dateStyle: 'medium' }) || '—';
}

export function formatFullTimestamp(date: string): string {
  return dateText(date, { dateStyle: 'medium', timeStyle: 'short' });
}

/** A date as a date-and-time field holds it: local, to the minute. */
export function toDatetimeLocalValue(date: Date): string {
  const local = new Date(date.getTime() - date.getTimezoneOffset() * 60_000);
  return local.toISOString().slice(0, 16);
}

/** An activity in one line. */
export function getDescription({
  activity_type,
  activity_data,
}: Pick<Activity, 'activity_type' | 'activity_data'>): string {
  const label = activityKind(activity_type).label ?? activity_type.replaceAll('_', ' ');
  const { subject, notes } = activity_data;
  if (typeof subject === 'string' && subject) return `${label}: ${subject}`;
  return typeof notes === 'string' && notes ? `${label} — ${notes}` : label;
}

/** Details that have a place of their own, or are for programs. */
const HANDLED = ['subject', 'summary', 'message', 'content', 'notes', 'participants'].concat([
  'source',
  'source_id',
]);

/** Whatever else is known of an activity. */
export function getExtraDataEntries(data: Activity['activity_data']) {
  return Object.entries(data)
    .filter(([key, value]) => !HANDLED.includes(key) && !isMissing(value))
    .map(([key, value]) => ({ key: key.replaceAll('_', ' '), value: valueText(value) }));
}

const isMissing = (value: unknown) => value === undefined || value === null || value === '';

/** Nothing for what leads nowhere outside. */
export function hrefOf({
  identifier_type,
  identifier_value,
}: Pick<Identifier, 'identifier_type' | 'identifier_value'>): string | undefined {
  if (identifier_type === 'email') return mailLink(identifier_value);
  if (identifier_type !== 'linkedin_url') return undefined;
  return `https://${identifier_value.replace(/^https?:\/\//i, '')}`;
}
