import { escapeHtml } from '../page';
import type { Campaign, Recipient, Template } from './records';

/** A campaign's own subject and text; each that it lacks comes from its template. */
export function contentOf(
  campaign: Pick<Campaign, 'email_subject' | 'email_body' | 'email_template_id'>,
  templates: Template[],
) {
  const template = templates.find(({ id }) => id === campaign.email_template_id);
  return {
    subject: campaign.email_subject || template?.subject || '',
    body: campaign.email_body || template?.body || '',
  };
}

/** Puts values in place of the merge fields. In HTML a value is always text; a missing one is blank. */
export function fill(text: string, say: (name: string) => string, isHtml = false): string {
  return text.replace(/\{\{(\w+)\}\}/g, (_, name: string) =>
    isHtml ? escapeHtml(say(name)) : say(name),
  );
}

/** What a merge field says for a person: what was given for it, else what is known of them. */
export function valueFor(person: Recipient, name: string, sender: string): string {
  const given = Object.hasOwn(person.metadata, name) ? person.metadata[name] : '';
  switch (name) {
    case 'first_name': {
      const first = given || partsOf(person.name).first;
      // Whoever is known by one name alone isn't called by it twice.
      return first === person.metadata.last_name ? '' : first;
    }
    case 'sender_name':
      return sender;
    case 'job_title':
      return given || person.title || '';
    case 'name':
    case 'email':
    case 'company':
    case 'title':
    case 'linkedin_url':
      return given || person[name] || '';
    default:
      return given ?? '';
  }
}

/** Takes over values for merge fields; some are facts about the person as well. */
export function learn(person: Recipient, values: Record<string, string>): void {
  person.metadata = { ...person.metadata, ...values };
  const first = person.first_name || person.metadata.first_name;
  const last = person.last_name || person.metadata.last_name;
  person.name ||= values.name;
  // Both may come from one column with the whole name. A last name alone is no whole one.
  if (first) person.name ||= [...new Set([first, last])].filter(Boolean).join(' ');
  person.company ||= values.company;
  person.title ||= values.title || values.job_title;
  person.email ||= values.email;
  person.linkedin_url ||= values.linkedin_url;
}

/** Merge fields for either name may have been filled from a column with the whole one. */
export function splitNames({ name, last_name, metadata }: Recipient): void {
  const { first_name: first, last_name: last } = metadata;
  if (last && (last === name || last === first)) {
    const parts = partsOf(last);
    metadata.last_name = last_name || parts.last || parts.first;
  }
  if (first) {
    const isApart = last_name && !first.includes(last_name);
    metadata.first_name = isApart
      ? first.replace(TITLES, '') || partsOf(`${first} ${last_name}`).first || first
      : partsOf(first).first;
  }
}

/** "Prof. Dr. ", "Dipl.-Ing. ", "Frau " */
const TITLES =
  /^(?:\S*\p{L}{2}\.\s*|(?:h\.\s?c\.|dr|prof|professor|mr|mrs|ms|miss|mx|sir|herrn?|frau|madame|monsieur|mme)\s+)+/iu;
const DEGREES = /(?:,?\s+(?:jr|sr|i{2,3}|iv|esq|ph\.?\s?d|m\.?d|mba|[bm]\.?sc|ll\.?m)\.?)+$/i;
/** "van der Berg", "De la Cruz": a last name by itself. */
const ONLY_LAST = /^(?:\p{Ll}|(?:Van|Von|De)\s\p{Ll}).*\p{Lu}/u;

/** A whole name's parts. One word alone is a first name, unless a title stands before it. */
export function partsOf(whole = ''): { first: string; last: string } {
  const name = whole.trim().replace(DEGREES, '');
  const [before = '', behind] = name.split(/\s*,\s*/);
  const plain = before.replace(TITLES, '');
  // "Weber, Anna", but not "Anna Weber, CFO"
  if (behind && (!/\s/.test(plain) || ONLY_LAST.test(plain)))
    return { first: partsOf(behind.replace(TITLES, '')).first, last: plain };
  const [first = '', ...others] = plain.split(/\s+/);
  const isLast = ONLY_LAST.test(plain) || (plain !== before && others.length === 0);
  return isLast ? { first: '', last: plain } : { first, last: others.join(' ') };
}
