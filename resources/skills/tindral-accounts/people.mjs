// Reads the accounts of people: whether they were ever in touch, what moved, and who waits for whom.
import { backend, query, required } from '../_shared/cli.mjs';

export const PAGE_SIZE = 100;
const DAY_MS = 24 * 60 * 60 * 1000;
const NEWS_DAYS = 3;
const NEWS = 8;
const AT_ONCE = 10;
/** How many timelines are read, the latest first, beside those with news. Each is a request. */
const MOST_READ = 1000;
const MOST_ACTIVITIES = 100;
/** How much is told of what was said: the first answers whole, of the others how they begin. */
const MOST_ANSWERS = 60;
const ANSWERS_EACH = 3;
const LONG_ANSWERS = 20;
const LONG = 3000;
const SHORT = 300;

/** What people do towards the user: an answer, a booked meeting, an accepted invitation. */
const FROM_THEM = /_(received|replied|accepted|booked)$|^meeting_scheduled$/;
/** What of it the user owes a reply. */
const ANSWER = /_(received|replied)$/;
/** The user's own words, written or spoken. */
const FROM_US = /_sent$|^phone_call$|^meeting_(held|completed)$/;
/** What the user or a campaign does, and what comes of it by itself. */
const NO_NEWS = /_sent$|^email_opened$|^lead_/;
/** Stands for what happened last with somebody of whom the backend can't tell it now. */
const NOT_READABLE = 'not_readable';

/** How accounts come in without the user's doing, and how long that may take. */
const FOUND = ['tindral', 'web_discovery'];
const BROUGHT_IN = [...FOUND, 'auto_extracted', 'linkedin_import', 'csv_import'];
const BROUGHT_IN_MS = 5_000;

/**
 * Who got back to the user, what else moved, and who has waited longest to hear from the user: those with
 * whom nothing was said or sent for `quiet` days.
 */
export async function tellOfPeople(quiet, limit) {
  const people = (await everybody())
    .filter(hasMoved)
    .sort((a, b) => Date.parse(b.last_activity_at) - Date.parse(a.last_activity_at));
  // Of whoever is left out, the list still tells since when nothing has moved.
  const isRead = (index) =>
    index < MOST_READ ||
    index >= people.length - limit ||
    daysSince(people[index].last_activity_at) <= NEWS_DAYS;
  const told = [];
  for (let start = 0; start < people.length; start += AT_ONCE) {
    const some = people.slice(start, start + AT_ONCE).map(async (person, index) => {
      const activities = isRead(start + index) && (await timelineOf(person).catch(() => false));
      return standingOf(person, activities || notReadable(person), quiet);
    });
    told.push(...(await Promise.all(some)));
  }
  const waiting = told
    .flatMap((one) => one.waiting ?? [])
    .sort((a, b) => Date.parse(a.activity.occurred_at) - Date.parse(b.activity.occurred_at));
  return {
    ...newsOf(told.flatMap((one) => one.news ?? [])),
    waiting: waiting.slice(0, limit).map((one) => tell(one)),
    waiting_total: waiting.length,
  };
}

/** Whether a search has brought somebody in, and nothing has happened since. */
export function isOnlyFound(account) {
  return FOUND.includes(account.source_type) && !hasMoved(account);
}

/** Not every account has its company among its details. */
export function companyOf({ id, attributes, relationships = [] }) {
  const job = relationships.find(
    (one) => one.relationship_type === 'works_at' && one.source_entity_id === id,
  );
  return attributes?.company || job?.related_entity_name;
}

export function pathOf(options) {
  return `/accounts/entities/${encodeURIComponent(required(options, 'id'))}`;
}

/** The day on the user's own calendar. */
export function dateOf(time) {
  return time && new Date(time).toLocaleDateString('en-CA');
}

const daysSince = (time) => Math.floor((Date.now() - Date.parse(time)) / DAY_MS);

async function everybody() {
  const found = [];
  for (let page = 1; ; page++) {
    const path = `/accounts/entities${query({ type: 'person', page, limit: PAGE_SIZE })}`;
    const { entities = [] } = await backend('GET', path);
    found.push(...entities);
    if (entities.length < PAGE_SIZE) return found;
  }
}

const isBroughtIn = ({ source_type }) => BROUGHT_IN.includes(source_type);

/** Being found or imported is nothing that has happened with somebody: only what came after it can be. */
function hasMoved(account) {
  const { first_seen_at, last_activity_at } = account;
  if (!last_activity_at) return false;
  const later = Date.parse(last_activity_at) - Date.parse(first_seen_at ?? last_activity_at);
  return !isBroughtIn(account) || later > BROUGHT_IN_MS;
}

/** Newest first, back to the user's own last words. */
async function timelineOf(person) {
  const found = [];
  let cursor;
  do {
    const path = `${pathOf(person)}/timeline${query({ cursor, limit: 20 })}`;
    const { activities = [], next_cursor } = await backend('GET', path);
    found.push(...activities);
    cursor = next_cursor || undefined;
  } while (cursor && found.length < MOST_ACTIVITIES && !found.some(isReply));
  return found;
}

const notReadable = ({ last_activity_at }) => [
  { activity_type: NOT_READABLE, occurred_at: last_activity_at },
];

/** A campaign's mail is no reply to anybody. */
const isReply = ({ activity_type, source_type }) =>
  FROM_US.test(activity_type) && source_type !== 'campaign';

const isContact = ({ activity_type: type }) =>
  FROM_US.test(type) || FROM_THEM.test(type) || type === NOT_READABLE;

/** An answer is news until the user has replied, everything else for some days. */
function standingOf(person, activities, quiet) {
  const isNew = ({ occurred_at }) => daysSince(occurred_at) <= NEWS_DAYS;
  const theirs = activities.flatMap((activity, index) => {
    if (!FROM_THEM.test(activity.activity_type)) return [];
    const written_back = activities.slice(0, index).some(isReply);
    const isOpen = ANSWER.test(activity.activity_type) && !written_back;
    return isOpen || isNew(activity) ? [{ person, activity, from_them: true, written_back }] : [];
  });
  if (theirs.length > 0) return { news: theirs.slice(0, ANSWERS_EACH) };

  // Whoever was only noted down waits since then. Whoever was only found doesn't wait at all.
  const noted = activities.at(-1) ?? { occurred_at: person.last_activity_at };
  const last = activities.find(isContact) ?? (isBroughtIn(person) ? undefined : noted);
  const waits = last && daysSince(last.occurred_at) >= quiet;
  const other = activities.find((one) =>
    one.activity_type === NOT_READABLE ? !waits : isNew(one) && !NO_NEWS.test(one.activity_type),
  );
  return {
    ...(other && { news: { person, activity: other } }),
    ...(waits && { waiting: { person, activity: last } }),
  };
}

/** Everybody who did something towards the user stands first, then some of those who may have. */
function newsOf(news) {
  const answered = news.filter((one) => one.from_them);
  const unreadable = news.filter(({ activity }) => activity.activity_type === NOT_READABLE);
  const others = news.filter((one) => !answered.includes(one) && !unreadable.includes(one));
  return {
    news: [
      ...answered
        .slice(0, MOST_ANSWERS)
        .map((one, index) => tell(one, index < LONG_ANSWERS ? LONG : SHORT)),
      ...[...unreadable.slice(0, NEWS), ...others.slice(0, NEWS)].map((one) => tell(one)),
    ],
    from_them_total: answered.length,
    not_readable_total: unreadable.length,
  };
}

function tell({ person, activity, ...more }, most = SHORT) {
  const { activity_type, activity_data, occurred_at } = activity;
  const about = [activity_data?.subject, activity_data?.notes].filter(Boolean).join(' – ');
  const told = about.length > most ? `${about.slice(0, most)}…` : about;
  return {
    id: person.id,
    name: person.display_name,
    company: companyOf(person),
    date: dateOf(occurred_at),
    what: [activity_type, told].filter(Boolean).join(': '),
    ...more,
  };
}
