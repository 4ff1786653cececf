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
    case 'first_name':
      return (given || person.name || '').trim().split(/\s+/)[0]!;
    case 'last_name':
      // A column with the whole name may stand for it.
      return given && given === person.name
        ? person.last_name || given.split(/\s+/).slice(1).join(' ') || given
        : given || '';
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
