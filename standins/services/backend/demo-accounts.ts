/*
 * Builds the demo account's book: companies, the people who work there, accounts of other types,
 * the LinkedIn connections and a list of activities. Companies come first because each person
 * takes the mail domain and the company name from one of them and is then linked to it in both
 * directions. The activities refer to accounts by id, and ids are random, so a second call gives a
 * book with other ids. Times count back from today.
 */
import { randomUUID } from 'node:crypto';
import type { NetworkConnection } from '../../../bridge/accounts';
import { daysBefore } from '../days';
import { DEMO_MEETING_ID } from '../demo';
import type { Account, Activity, Book } from './account-book';
import { contactOf } from './connection-book';
import { demoConnections } from './demo-connections';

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
  ['Tomas', 'Verhoeven', 'VP Sales', 2, 1, 'email_received', 'Re: Territory plan for spring'],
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
  ['Sofia', 'Brandt', 'Sales Operations Lead', 0, 12, 'email_opened', 'Case study: fair quotas'],
  ['Marcus', 'Oyelaran', 'Founder and CEO', 2, 20, 'note', 'Met at the revenue summit'],
] as const;

/**
 * Activities that aren't listed here, such as email_sent, fall back to gmail where the people are
 * made.
 */
const SOURCES: Record<string, string> = {
  meeting_held: 'calendar',
  phone_call: 'manual',
  note: 'manual',
  linkedin_message_sent: 'linkedin',
};

/** Accounts of types that the user made up: [name, type, domain, days since the last contact] */
const OTHERS = [
  ['Harbour Seed Fund', 'Investor', 'harbourseed.example', 8],
  ['Quotaworks Partners', 'Partner', 'quotaworks.example', 27],
] as const;

/** A year with the first of the people, newest first: [what happened, where, its subject] */
const HISTORY = [
  ['email_sent', 'gmail', 'Territory plan for spring'],
  ['meeting_completed', 'calendar', 'Quarterly review'],
  ['email_clicked', 'campaign', 'Case study: fair quotas'],
  ['linkedin_message_sent', 'linkedin', 'Good to see you at the summit'],
  ['phone_call', 'manual', 'Wants the plan in two steps'],
  ['lead_enriched', 'research', 'Funding round'],
  ['email_opened', 'campaign', 'Case study: fair quotas'],
  ['meeting_scheduled', 'calendar', 'Quarterly review'],
  ['note', 'manual', 'Prefers short mails on Tuesdays'],
  ['transcript_processed', 'tindral', 'Product walk-through'],
] as const;

/** Made-up companies and people for the demo account. Every address ends in the reserved .example. */
export function demoAccounts(): Book {
  // The position also sets the age of the last contact: the first company was active 1 day ago,
  // the fifth 5 days ago.
  const companies = COMPANIES.map(([name, domain, industry, employees, city], index) =>
    account(
      'company',
      name,
      { domain, industry, employees, city },
      [['domain', domain]],
      index + 1,
    ),
  );
  // Filled person by person and then with the long history, so the list isn't in order of time.
  const activities: Activity[] = [];
  // Adds one activity to the list above. The list's length at that moment goes into the key, which
  // keeps keys apart even when one account has the same event several times.
  const remember = (
    who: Account,
    [type, source, subject]: readonly [string, string, string],
    occurred_at: string,
    more: Record<string, unknown> = {},
  ) =>
    activities.push({
      id: randomUUID(),
      entity_id: who.id,
      activity_type: type,
      activity_data: { subject, ...more },
      occurred_at,
      source_type: source,
      key: `demo:${who.id}:${activities.length}`,
    });

  const people = PEOPLE.map(([first, last, title, companyIndex, days, activity, subject]) => {
    // The fourth column of PEOPLE is an index into COMPANIES, so reordering the companies moves
    // people to other employers.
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
    // Both ends hold the relationship. The company's entry keeps the person as its source, but
    // shown(person) is spread last and replaces the related account, so that each side names the
    // other.
    person.relationships = [link(person, company)];
    company.relationships.push({ ...link(person, company), ...shown(person) });
    const source = SOURCES[activity] ?? 'gmail';
    // Uses the very time of the person's last contact, so the account and its newest activity
    // agree.
    remember(person, [activity, source, subject], person.last_activity_at);
    return person;
  });

  // Picks the first and the seventh person by position. The first gets the long history, and the
  // seventh stands for an account that isn't resolved yet.
  const [first, , , , , , last] = people;
  last!.confidence_state = 'provisional';
  // Goes through the ten events three times, 11 days apart: the first is 3 days old, the second
  // 14, the thirtieth 3 + 29 × 11 = 322. The first person's last contact was 1 day ago, so none of
  // these is newer than that.
  for (let index = 0; index < HISTORY.length * 3; index++) {
    const event = HISTORY[index % HISTORY.length]!;
    // For other events this is false, and spreading false adds nothing. The meetings all point to
    // the one recorded meeting with a fixed id.
    const meeting = event[0].startsWith('meeting') && { meeting_id: DEMO_MEETING_ID };
    remember(first!, event, daysBefore(3 + index * 11), { ...meeting });
  }

  const others = OTHERS.map(([name, type, domain, days]) =>
    account(type, name, { domain }, [['domain', domain]], days),
  );
  // These people get no relationship to a company account; their employer is only an attribute.
  const connections = demoConnections().map(connectedAccount);
  return { accounts: [...companies, ...people, ...others, ...connections], activities };
}

function connectedAccount(connection: NetworkConnection): Account {
  const { addresses, ...about } = contactOf(connection);
  const identifiers = addresses.map(({ type, value }): [string, string] => [type, value]);
  // The contact's fields are spread last on purpose: they replace the empty attributes, the manual
  // source and the times that account() fills in, while the id, identifiers and confidence state
  // stay.
  return { ...account('person', about.display_name, {}, identifiers, 0), ...about };
}

/**
 * Makes an account with everything that the types have in common. The first identifier becomes the
 * primary one, so callers put the most important first. An account last active 8 days ago was
 * first seen 48 days ago.
 */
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

/**
 * Describes the relationship from the person's side; the source is the person, whichever account
 * the entry is kept in.
 */
const link = (person: Account, company: Account) => ({
  relationship_type: 'works_at',
  source_entity_id: person.id,
  ...shown(company),
});

const shown = (other: Account) => ({
  related_entity_id: other.id,
  related_entity_name: other.display_name,
});
