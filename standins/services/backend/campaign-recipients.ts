/*
 * Lists, adds, edits and removes the recipients of a campaign, and puts those who failed or are
 * done back in line. A recipient comes in singly or from the rows of a dataset. Whenever somebody
 * is waiting anew, wakeUp sets the campaign going and records the change; edits that leave nobody
 * waiting call bookChanged alone. Answers about a recipient pass through shown, which holds back
 * internal fields.
 */
import { bookChanged } from '../campaigns/book';
import { enrolRows, isEnrolled, newRecipient } from '../campaigns/enrolment';
import { learn } from '../campaigns/merge';
import { type Campaign, isAddress, primaryField, type Recipient } from '../campaigns/records';
import { wake } from '../campaigns/run';
import { fields, text, wholeNumber } from '../http';
import { AccountBook } from './account-book';
import { existing, texts } from './campaigns';
import { LeadTables } from './lead-tables';
import { type BackendCall, type BackendRoute, Refusal } from './route';

export const campaignRecipientRoutes: BackendRoute[] = [
  {
    method: 'GET',
    pattern: '/campaigns/:id/recipients',
    handler: (call) => {
      const { query } = call;
      const status = query.get('status');
      const words = (query.get('search') ?? '').trim().toLowerCase();
      // Joining with line breaks keeps a search from matching across the end of one field and the
      // start of the next. An empty search matches everybody, since every text includes the empty
      // one.
      const found = existing(call).recipients.filter(
        (person) =>
          (!status || person.status === status) &&
          [person.name, person.email, person.company].join('\n').toLowerCase().includes(words),
      );
      const start = wholeNumber(query.get('offset'), 0);
      const end = start + wholeNumber(query.get('limit'), 50);
      return { recipients: found.slice(start, end).map(shown), total: found.length };
    },
  },
  {
    method: 'POST',
    pattern: '/campaigns/:id/recipients',
    handler: (call) => {
      const campaign = existing(call);
      const { metadata, ...given } = fields(call.body);
      const { email, name, company, title, linkedin_url } = texts(given);
      // The channel decides which of the two addresses is required, and the same one is used to
      // spot somebody who is enrolled already.
      const address = { email, linkedin_url }[primaryField(campaign.channel)];
      if (!address) throw new Refusal(422, `${primaryField(campaign.channel)} is required`);
      if (isEnrolled(campaign, address)) {
        throw new Refusal(409, `${address} is in this campaign already.`);
      }
      const values = texts(metadata);
      const { last_name } = values;
      const person = newRecipient({ email, name, last_name, company, title, linkedin_url });
      learn(person, values);
      campaign.recipients.push(person);
      wakeUp(call, campaign);
      return shown(person);
    },
  },
  {
    method: 'POST',
    pattern: '/campaigns/:id/recipients/enroll-from-dataset',
    handler: (call) => {
      const campaign = existing(call);
      const body = fields(call.body);
      const table = new LeadTables(call.store, call.userId, call.leadFillMs).get(
        text(body.lead_table_id),
      );
      if (!table) throw new Refusal(404, 'There is no such dataset');
      const primaryColumn = text(
        campaign.channel === 'email' ? body.email_column : body.linkedin_column,
      );
      const variables = texts(body.variable_mapping);
      // Every column is checked before the first row is enrolled, so a wrong mapping leaves the
      // campaign as it was. A primary column that wasn't sent is looked up as an empty name and
      // refused the same way.
      for (const column of [primaryColumn, ...Object.values(variables)]) {
        if (!table.columns.some(({ name }) => name === column)) {
          throw new Refusal(422, `This dataset has no column named "${column}".`);
        }
      }
      const mapping = {
        primaryColumn,
        variables,
        maxPerCompany: Number(body.max_per_company ?? 999),
      };
      const accounts = new AccountBook(call.store, call.userId);
      const counts = enrolRows(campaign, table, accounts, mapping);
      // When no row was enrolled, nobody new is waiting, and the campaign keeps its updated_at.
      if (counts.enrolled_count > 0) wakeUp(call, campaign);
      return counts;
    },
  },
  {
    method: 'PATCH',
    pattern: '/campaigns/:id/recipients/:recipient',
    handler: (call) => {
      const { campaign, person } = find(call);
      const { metadata, ...given } = fields(call.body);
      const { email, linkedin_url } = texts(given);
      // Only addresses that were sent are replaced; texts drops empty ones, so an address can't be
      // cleared this way.
      Object.assign(person, { ...(email && { email }), ...(linkedin_url && { linkedin_url }) });
      learn(person, texts(metadata));
      bookChanged(call.store);
      // Whom only an address was missing is written to after all, while the campaign goes on.
      const isMended = person.status === 'failed' && (isAddress(email) || linkedin_url);
      // Mended means that the recipient had failed and this very request brought an address.
      // Somebody who bounced is only edited here and needs the retry route to be written to again.
      if (!isMended || campaign.status === 'completed') return shown(person);
      return again(call, campaign, person);
    },
  },
  {
    method: 'DELETE',
    pattern: '/campaigns/:id/recipients/:recipient',
    handler: (call) => {
      const { campaign, person } = find(call);
      // find took the person from this same array, so indexOf can't give -1, which would make
      // splice remove the last recipient.
      campaign.recipients.splice(campaign.recipients.indexOf(person), 1);
      bookChanged(call.store);
    },
  },
  {
    method: 'POST',
    pattern: '/campaigns/:id/recipients/:recipient/retry',
    handler: (call) => {
      const { campaign, person } = find(call);
      // Those who are done go through re-enroll instead, so that a retry can't write a second time
      // to somebody whose messages went out.
      if (!['failed', 'bounced'].includes(person.status)) {
        throw new Refusal(409, 'Nothing went wrong with this recipient.');
      }
      return again(call, campaign, person);
    },
  },
  {
    method: 'POST',
    pattern: '/campaigns/:id/recipients/:recipient/re-enroll',
    handler: (call) => {
      const { campaign, person } = find(call);
      if (person.status !== 'completed') {
        throw new Refusal(409, 'This recipient isn’t done yet.');
      }
      return again(call, campaign, person);
    },
  },
];

function find(call: BackendCall): { campaign: Campaign; person: Recipient } {
  const campaign = existing(call);
  const person = campaign.recipients.find(({ id }) => id === call.params.recipient);
  if (!person) throw new Refusal(404, 'There is no such recipient');
  return { campaign, person };
}

/**
 * Puts a recipient back in line, whatever the status was; callers check beforehand that this makes
 * sense. The old error goes too, or it would still show beside the new status.
 */
function again(call: BackendCall, campaign: Campaign, person: Recipient) {
  person.status = 'enrolled';
  delete person.last_error;
  wakeUp(call, campaign);
  return shown(person);
}

/** Somebody waits for a message now. */
function wakeUp(call: BackendCall, campaign: Campaign): void {
  // The store is told last, after wake and the new updated_at, so that the change it hears of is
  // complete.
  wake(campaign, Date.now(), call.mailPaceMs);
  campaign.updated_at = new Date().toISOString();
  bookChanged(call.store);
}

/**
 * Takes account_id and done_at out and returns a copy of the rest; the stored recipient keeps
 * both.
 */
const shown = ({ account_id, done_at, ...person }: Recipient) => person;
