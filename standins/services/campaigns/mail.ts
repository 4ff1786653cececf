/*
 * Turns the due turns of campaigns, and single tests, into messages in the user's book, and keeps
 * what recipients do with them. `advance` decides who is due, calls `send` for that person and
 * makes their status from the outcome it returns. `findMessage` gives the user, book and message
 * that `open` and `answer` work on. Stored objects are changed in place, so `bookChanged` has to
 * follow; `send` leaves that to `keepSending`. Events reach the person's account by way of `tell`.
 */
import { randomUUID } from 'node:crypto';
import { type Account, AccountBook } from '../backend/account-book';
import { comparable } from '../backend/account-index';
import { ConnectionBook } from '../backend/connection-book';
import { googleAccounts, isUsable } from '../google-accounts';
import { readProfile } from '../profiles';
import type { Store } from '../store';
import { allBooks, type Book, bookChanged, bookOf } from './book';
import { contentOf, fill, valueFor } from './merge';
import { type Campaign, type Message, primaryField, type Recipient } from './records';
import { advance, type Turn } from './run';

/** A new invitation takes a short note only. */
const MAX_NOTE = 300;

/** Sends what is due of a user's campaigns: they go on while nobody looks. */
export function keepSending(store: Store, userId: string, paceMs: number): void {
  const book = bookOf(store, userId);
  const now = Date.now();
  // `filter` is here for the effects of `advance` as much as for its result: a `some` would stop
  // at the first changed campaign and leave the others waiting.
  const changed = book.campaigns.filter((campaign) =>
    advance(campaign, now, paceMs, (turn) => send(store, userId, book, campaign, turn)),
  );
  if (changed.length > 0) bookChanged(store);
}

export function keepAllSending(store: Store, paceMs: number): void {
  for (const userId of Object.keys(allBooks(store))) keepSending(store, userId, paceMs);
}

function send(
  store: Store,
  userId: string,
  book: Book,
  campaign: Campaign,
  { person, at, planned }: Turn,
) {
  // `advance` marks whoever the channel can't reach as failed before it gives them a turn, so
  // there is a value here.
  const to = person[primaryField(campaign.channel)]!;
  const has_bounced = campaign.channel === 'email' && bounces(to);
  const sender = senderOf(store, userId);
  const message: Message = {
    ...compose(book, campaign, (name) => valueFor(person, name, sender.name)),
    kind: campaign.channel === 'email' ? 'email' : contactKind(store, userId, to),
    recipient_id: person.id,
    from: campaign.channel === 'email' ? sender.email : sender.name,
    to,
    name: person.name ?? '',
    sent_at: new Date(at).toISOString(),
    planned: plannedTime(planned, campaign.timezone),
    ...(has_bounced && { has_bounced }),
  };
  // Cut after the merge fields are filled, as their values count too: a text that comes to 310
  // characters loses its last 10.
  if (message.kind === 'invitation') message.body = message.body.slice(0, MAX_NOTE);
  book.messages.push(message);
  // Set on the object that is in the book already, so the stored message has it too. It must come
  // before `tell`, which records the event under this account.
  message.account_id = accountOf(new AccountBook(store, userId), person).id;
  tell(store, userId, message, SENT[message.kind], message.sent_at);
  return has_bounced ? ('bounced' as const) : ('delivered' as const);
}

/** A mail to try a campaign out. Only what was given is filled in. */
export function sendTest(
  store: Store,
  userId: string,
  campaign: Campaign,
  to: string,
  values: Record<string, string>,
): Message {
  const book = bookOf(store, userId);
  const sender = senderOf(store, userId);
  // A given value wins even when it is blank. `hasOwn` keeps a field called `constructor` from
  // finding what objects inherit.
  const say = (name: string) => {
    if (Object.hasOwn(values, name)) return values[name]!;
    return name === 'sender_name' ? sender.name : '';
  };
  // Without a `recipient_id`, `tell` records nothing and `answer` finds no person whose status it
  // could change.
  const message: Message = {
    ...compose(book, campaign, say),
    kind: 'email',
    from: sender.email,
    to,
    name: '',
    sent_at: new Date().toISOString(),
  };
  book.messages.push(message);
  bookChanged(store);
  return message;
}

export function findMessage(store: Store, id: string) {
  for (const [userId, book] of Object.entries(allBooks(store))) {
    const message = book.messages.find((one) => one.id === id);
    if (message) return { userId, book, message };
  }
  return undefined;
}

type Found = NonNullable<ReturnType<typeof findMessage>>;

/** The recipient has opened a message. */
export function open(store: Store, { userId, message }: Found): void {
  // Only the first opening counts: a reload neither moves the time nor records a second event.
  if (message.opened_at) return;
  message.opened_at = new Date().toISOString();
  bookChanged(store);
  if (message.kind === 'email') tell(store, userId, message, 'email_opened', message.opened_at);
}

/** The recipient answers: it stands on their account, and nothing more is expected of them. */
export function answer(store: Store, { userId, book, message }: Found, text: string): void {
  const at = new Date().toISOString();
  message.answers.push({ text, at });
  bookChanged(store);
  const campaign = book.campaigns.find(({ id }) => id === message.campaign_id);
  const person = campaign?.recipients.find(({ id }) => id === message.recipient_id);
  // Ends the wait before `done_at`. Whoever has bounced or failed stays so, and the campaign
  // itself is completed by a later `advance`.
  if (person?.status === 'active') person.status = 'completed';
  const type = message.kind === 'email' ? 'email_received' : 'linkedin_message_received';
  const subject = message.subject && `Re: ${message.subject}`;
  tell(store, userId, { ...message, subject }, type, at, { notes: text });
}

const SENT = {
  email: 'email_sent',
  message: 'linkedin_message_sent',
  invitation: 'linkedin_connect_sent',
};

/**
 * Values are escaped only in the body of an e-mail, which is HTML; its subject and LinkedIn texts
 * are filled in as plain text.
 */
function compose(book: Book, campaign: Campaign, say: (name: string) => string) {
  const { subject, body } = contentOf(campaign, book.templates);
  const isEmail = campaign.channel === 'email';
  return {
    id: randomUUID(),
    campaign_id: campaign.id,
    campaign: campaign.name,
    subject: isEmail ? fill(subject, say) : '',
    body: fill(body, say, isEmail),
    answers: [],
  };
}

/** One in twelve of the people whom we made up, the same every time, and whoever's address begins with "bounce". */
function bounces(email: string): boolean {
  // The sum depends on the address alone, so a repeated send ends the same way: 1080 is 90 times
  // 12 and bounces, 1075 leaves 7 and arrives.
  const sum = [...email.toLowerCase()].reduce((all, letter) => all + letter.charCodeAt(0), 0);
  return email.startsWith('bounce') || (email.endsWith('.example') && sum % 12 === 0);
}

function contactKind(store: Store, userId: string, profile: string) {
  const known = new ConnectionBook(store, userId).search();
  const isKnown = known.some((one) => comparable(one.linkedin_url) === comparable(profile));
  return isKnown ? 'message' : 'invitation';
}

export function senderOf(store: Store, userId: string) {
  const accounts = googleAccounts(store, userId, 'gmail').filter(isUsable);
  // Without a primary account the first usable one sends. With none at all the address is blank,
  // and so is the name unless the profile has one.
  const account = accounts.find(({ is_primary }) => is_primary) ?? accounts[0];
  const email = account?.email ?? '';
  return { name: readProfile(store, userId)?.display_name || email, email };
}

/** The person's account; someone unknown gets one. */
function accountOf(accounts: AccountBook, person: Recipient): Account {
  const { email, linkedin_url, name, first_name, last_name, company, title } = person;
  // An account found by the e-mail address goes before the one noted at enrolment.
  const known = (email && accounts.findBy('email', email)) || accounts.get(person.account_id ?? '');
  const addresses = [
    { type: 'email', value: email },
    { type: 'linkedin_url', value: linkedin_url },
  ].filter((one): one is { type: string; value: string } => !!one.value);
  if (known) {
    // A known account gains only addresses that no account has yet; one that belongs to somebody
    // else stays there.
    for (const { type, value } of addresses) {
      if (!accounts.findBy(type, value)) accounts.identify(known, type, value);
    }
    return known;
  }
  const attributes = { ...(company && { company }), ...(title && { title }) };
  // Whoever gets here was reachable by e-mail or profile, so the list has at least one address to
  // fall back on.
  const display_name = name || last_name || addresses[0]!.value;
  const names = { display_name, first_name, last_name };
  return accounts.bringIn({ entity_type: 'person', ...names, attributes, addresses }).account;
}

/** Notes it on the recipient's account. Tests are no news. */
function tell(
  store: Store,
  userId: string,
  { id, recipient_id, account_id, kind, to, subject, campaign }: Message,
  event_type: string,
  occurred_at: string,
  more: Record<string, string> = {},
): void {
  if (!recipient_id) return;
  // The time in `source_record_id` keeps two answers to one message apart, which share its id and
  // event type.
  new AccountBook(store, userId).record({
    event_type,
    entity_id: account_id,
    identifiers: [{ type: kind === 'email' ? 'email' : 'linkedin_url', value: to }],
    occurred_at,
    source_system: 'campaign',
    source_record_id: `${event_type}:${id}:${occurred_at}`,
    payload: { ...(subject && { subject }), campaign, ...more },
  });
}

function plannedTime(time: number, timeZone: string): string {
  return new Date(time).toLocaleString('en-US', {
    timeZone,
    weekday: 'short',
    month: 'short',
    day: 'numeric',
    hour: 'numeric',
    minute: '2-digit',
    timeZoneName: 'short',
  });
}
