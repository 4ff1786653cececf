import type { Campaign, CampaignRecipient, EmailTemplate } from './records';

/** The merge fields that are offered while one writes. Any other name will do as well. */
export const MERGE_VARS = [
  { key: 'first_name', label: 'First name' },
  { key: 'last_name', label: 'Last name' },
  { key: 'company', label: 'Company' },
  { key: 'title', label: 'Title' },
  { key: 'city', label: 'City' },
  { key: 'sender_name', label: 'Your name' },
];

const TITLE = 'Senior Platform Engineer';

/** What a preview shows, by the field's name in lower case. */
export const SAMPLES = new Map([
  ['first_name', 'Nora'],
  ['last_name', 'Aldous'],
  ['name', 'Nora Aldous'],
  ['company', 'Larkfield'],
  ['email', 'nora.aldous@larkfield.example'],
  ['title', TITLE],
  ['job_title', TITLE],
  ['role', TITLE],
  ['city', 'Chicago'],
  ['sender_name', 'Your Name'],
  ['linkedin_url', 'linkedin.com/in/nora-aldous-example'],
]);

/** The merge fields of a text, each once, in the order in which they come. */
export function extractVariables(text: string): string[] {
  return [...new Set([...text.matchAll(/\{\{(\w+)\}\}/g)].map(([, name]) => name!))];
}

/** A text as it is saved: "{{ first_name }}" is plainly meant as the field without blanks. */
export const tidyFields = (text: string): string =>
  text.replace(/\{\{(?:\s|&nbsp;)*(\w+)(?:\s|&nbsp;)*\}\}/g, '{{$1}}');

/**
 * What looks like a merge field to a reader but is none, and so would go out as it stands: "{{first
 * name}}", or one of which only a part is bold.
 */
export function findUnrecognised(html: string): string[] {
  const rest = html.replace(/\{\{\w+\}\}/g, '').replace(/<[^>]*>/g, '');
  return [...new Set(rest.match(/\{\{[^{}]*\}\}/g))];
}

/** Fills the given merge fields with the reader's own values, else with samples. */
export function renderPreview(
  text: string,
  variables: string[],
  overrides: ReadonlyMap<string, string>,
): string {
  return variables.reduce((filled, name) => {
    const value = overrides.get(name) || SAMPLES.get(name.toLowerCase()) || `[${name}]`;
    return filled.replaceAll(`{{${name}}}`, () => value);
  }, text);
}

type Content = Pick<Campaign, 'channel' | 'email_template_id' | 'email_subject' | 'email_body'>;

/** What a campaign sends: its own subject and body, and from its template what it lacks. */
export function effectiveContent(campaign: Content, templates: EmailTemplate[]) {
  const { email_template_id, email_subject, email_body } = campaign;
  const template = templates.find(({ id }) => email_template_id !== '' && id === email_template_id);
  return {
    // A message on LinkedIn has none, whatever is stored.
    subject: campaign.channel === 'linkedin' ? '' : email_subject || (template?.subject ?? ''),
    body: email_body || (template?.body ?? ''),
  };
}

/** Whether a part of what a campaign sends stands in its template alone. */
export const needsTemplate = (campaign: Content): boolean =>
  campaign.email_template_id !== '' &&
  !(campaign.email_body && (campaign.email_subject || campaign.channel === 'linkedin'));

/** The merge fields of what a campaign sends, those of the body first. */
export function campaignVariables(campaign: Content, templates: EmailTemplate[]): string[] {
  const { subject, body } = effectiveContent(campaign, templates);
  return extractVariables(`${body} ${subject}`);
}

export type PrimaryField = 'email' | 'linkedin_url';

/** The field by which a channel reaches people. */
export const primaryFieldOf = ({ channel }: Pick<Campaign, 'channel'>): PrimaryField =>
  channel === 'linkedin' ? 'linkedin_url' : 'email';

const OWN_FIELDS = new Map<string, 'name' | 'email' | 'company' | 'title' | 'linkedin_url'>([
  ['name', 'name'],
  ['first_name', 'name'],
  ['email', 'email'],
  ['company', 'company'],
  ['title', 'title'],
  ['job_title', 'title'],
  ['linkedin_url', 'linkedin_url'],
]);

/** Whether a merge field says something for a recipient. */
export function recipientHasVar(
  recipient: Omit<CampaignRecipient, 'id' | 'status' | 'last_error' | 'enrolled_at'>,
  variable: string,
): boolean {
  // The user's own name, which is in their profile.
  if (variable === 'sender_name') return true;
  const field = OWN_FIELDS.get(variable);
  if (field && recipient[field]) return true;
  const { metadata } = recipient;
  const value = Object.hasOwn(metadata, variable) ? metadata[variable] : undefined;
  return value !== undefined && value !== null && value !== '';
}

/** What a recipient lacks to get the message as it was meant. */
export function missingOf(campaign: Content, variables: string[], recipient: CampaignRecipient) {
  const primary = primaryFieldOf(campaign);
  const isReachable =
    primary === 'email' ? recipient.email.includes('@') : recipient.linkedin_url !== '';
  return {
    primary: isReachable ? undefined : primary,
    variables: variables.filter((name) => name !== primary && !recipientHasVar(recipient, name)),
  };
}

/** The merge fields that name, company, job title and address leave open. */
export function furtherVariables(campaign: Content, variables: string[]): string[] {
  const known = { name: '?', company: '?', title: '?', email: '', linkedin_url: '', metadata: {} };
  const person = { ...known, [primaryFieldOf(campaign)]: '?' };
  return variables.filter((name) => !recipientHasVar(person, name));
}
