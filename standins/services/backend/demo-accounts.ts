import { randomUUID } from 'node:crypto';
import type { Account, Activity, Book } from './account-book';

/** [name, domain, industry, employees, city] */
const COMPANIES = [
  ['Brightwater Logistics', 'brightwater.example', 'Logistics', 240, 'Rotterdam'],
  ['Oakline Software', 'oakline.example', 'B2B SaaS', 120, 'Berlin'],
  ['Northfold Analytics', 'northfold.example', 'B2B SaaS', 85, 'Stockholm'],
  ['Cedar & Stone', 'cedarstone.example', 'Construction', 410, 'Manchester'],
  ['Lumenade Health', 'lumenade.example', 'Health care', 190, 'Boston'],
] as const;

/** [first name, last name, title, company, days since the last contact, what happened, its subject] */
const PEOPLE = [
  ['Tomas', 'Verhoeven', 'VP Sales', 0, 1, 'email_received', 'Re: Territory plan for spring'],
  ['Ines', 'Calder', 'Head of RevOps', 1, 2, 'meeting_held', 'Product walk-through'],
  [
    'Jonas',
    'Ekberg',
    'Chief Revenue Officer',
    2,
    4,
    'email_sent',
    'Two ideas for your quota model',
  ],
  ['Priya', 'Raman', 'Director of Sales', 4, 6, 'phone_call', 'Budget for next year'],
  ['Callum', 'Reid', 'Commercial Director', 3, 9, 'linkedin_message_sent', 'Thanks for connecting'],
  ['Sofia', 'Brandt', 'Sales Operations Lead', 1, 12, 'email_opened', 'Case study: fair quotas'],
  ['Marcus', 'Oyelaran', 'Founder and CEO', 2, 20, 'note', 'Met at the revenue summit'],
] as const;

const SOURCES: Record<string, string> = {
  meeting_held: 'calendar',
  phone_call: 'manual',
  note: 'manual',
  linkedin_message_sent: 'linkedin',
};

/** Made-up companies and people for the demo account. Every address ends in the reserved .example. */
export function demoAccounts(): Book {
  const companies = COMPANIES.map(([name, domain, industry, employees, city], index) =>
    account(
      'company',
      name,
      { domain, industry, employees, city },
      [['domain', domain]],
      index + 1,
    ),
  );
  const activities: Activity[] = [];
  const people = PEOPLE.map(([first, last, title, companyIndex, days, activity, subject]) => {
    const company = companies[companyIndex]!;
    const email = `${first}.${last}@${company.attributes.domain}`.toLowerCase();
    const profile = `https://www.linkedin.com/in/${first}-${last}-example`.toLowerCase();
    const person: Account = {
      ...account(
        'person',
        `${first} ${last}`,
        { email, title, company: company.display_name },
        [
          ['email', email],
          ['linkedin_url', profile],
        ],
        days,
      ),
      first_name: first,
      last_name: last,
    };
    person.relationships = [link(person, company)];
    company.relationships.push({ ...link(person, company), ...shown(person) });
    activities.push({
      id: randomUUID(),
      entity_id: person.id,
      activity_type: activity,
      activity_data: { subject },
      occurred_at: person.last_activity_at,
      source_type: SOURCES[activity] ?? 'gmail',
      key: `demo:${person.id}`,
    });
    return person;
  });
  return { accounts: [...companies, ...people], activities };
}

function account(
  type: string,
  name: string,
  attributes: Record<string, unknown>,
  identifiers: [type: string, value: string][],
  daysAgo: number,
): Account {
  return {
    id: randomUUID(),
    entity_type: type,
    display_name: name,
    confidence_state: 'resolved',
    identifiers: identifiers.map(([identifier_type, identifier_value], index) => ({
      id: randomUUID(),
      identifier_type,
      identifier_value,
      is_primary: index === 0,
    })),
    relationships: [],
    attributes,
    first_seen_at: daysBefore(daysAgo + 40),
    last_activity_at: daysBefore(daysAgo),
    source_type: 'manual',
  };
}

const link = (person: Account, company: Account) => ({
  relationship_type: 'works_at',
  source_entity_id: person.id,
  ...shown(company),
});

const shown = (other: Account) => ({
  related_entity_id: other.id,
  related_entity_name: other.display_name,
});

const daysBefore = (days: number) => new Date(Date.now() - days * 24 * 3600 * 1000).toISOString();
