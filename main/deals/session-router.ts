/*
 * Each incoming event is matched to a deal session and written into its timeline, and a session is
 * created when none fits. `routeAndRecord` is the way in: it looks for a match, creates a session
 * if needed, updates the stage, adds the entry and marks the event with the session's id.
 * `getOrCreateSession` does the lookup for bare identifiers without recording anything. Domains of
 * free mail providers never identify an account, neither in the search nor in a new session.
 */
import type { GtmEvent } from '../../bridge/deals';
import { normalizeDomain, UNKNOWN } from './deal-index';
import type { DealSession, DealTimelineEvent } from './deal-session';
import type { DealStore } from './deal-store';
import { generateEventDescription } from './event-texts';
import { textIn } from './values';

/** How sure it is that an event belongs to the session found by it. */
const CONFIDENCE = {
  EXACT_DEAL: 1,
  EXACT_DOMAIN: 0.95,
  EXACT_EMAIL: 0.9,
  DOMAIN_EXTRACTED: 0.8,
  FUZZY_COMPANY: 0.7,
};

/**
 * The match type 'domain' covers both a domain that was given and one taken from an address; the
 * confidence tells them apart, 0.95 against 0.8.
 */
interface SessionMatch {
  session: DealSession;
  matchType: 'exact_deal' | 'domain' | 'email' | 'company_fuzzy';
  confidence: number;
}

export interface SessionIdentifiers {
  dealId?: string;
  domain?: string;
  email?: string;
  companyName?: string;
}

/** Decides whose deal an event is about, and writes it down there. */
export class SessionRouter {
  constructor(
    private readonly store: DealStore,
    /** Mail domains that anybody can have an address at: they name no account. */
    private readonly freeMailDomains: ReadonlySet<string>,
  ) {}

  /** Records the event in the session it belongs to, or in a new one. */
  routeAndRecord(event: GtmEvent): { session: DealSession; isNew: boolean } {
    // The search has to come before the creation, since the missing match is what makes the
    // session count as new.
    const match = this.routeEvent(event);
    const session = match?.session ?? this.createSessionFor(event);
    const currentStage = stageAfter(event);
    // An empty stage means that the event changes none, and the stored one is left alone.
    if (currentStage) this.store.updateSession(session.id, { context: { currentStage } });
    const recorded = this.store.addTimelineEvent(session.id, entryOf(event));
    // By now a new session or a changed stage may already be stored; the throw doesn't undo them.
    if (!recorded) throw new Error(`Deal session ${session.id} can't be read`);
    // This changes the caller's event object, and only after the entry was written.
    event.sessionId = session.id;
    console.log(
      match
        ? `[SessionRouter] Routed event ${event.type} to session ${session.id} (${match.matchType}, confidence: ${match.confidence})`
        : `[SessionRouter] Created new session ${session.id} for event ${event.type}`,
    );
    return { session: recorded, isNew: !match };
  }

  /** The surest sign that finds a session wins. */
  routeEvent(event: GtmEvent): SessionMatch | undefined {
    const { dealId, accountDomain, contactEmail, companyName, payload } = event;
    const { store } = this;
    const { EXACT_DEAL, EXACT_DOMAIN, EXACT_EMAIL, DOMAIN_EXTRACTED, FUZZY_COMPANY } = CONFIDENCE;
    const inPayload = this.extractIdentifiersFromPayload(payload);
    // The order of the rows decides, not the confidence: signs from the payload carry 0.8 but are
    // tried after the company name with 0.7. Some store methods are passed on detached, so they
    // have to work without being called on `store`.
    const signs: [
      string | undefined,
      SessionMatch['matchType'],
      number,
      (sign: string) => DealSession | undefined,
    ][] = [
      [dealId, 'exact_deal', EXACT_DEAL, store.findByDealId],
      [accountDomain, 'domain', EXACT_DOMAIN, (sign) => latest(store.findByDomain(sign))],
      [contactEmail, 'email', EXACT_EMAIL, store.findByEmail],
      [
        this.extractDomainFromEmail(contactEmail),
        'domain',
        DOMAIN_EXTRACTED,
        (sign) => latest(store.findByDomain(sign)),
      ],
      [
        companyName,
        'company_fuzzy',
        FUZZY_COMPANY,
        (sign) => latest(store.findByCompanyName(sign)),
      ],
      [inPayload.domain, 'domain', DOMAIN_EXTRACTED, (sign) => latest(store.findByDomain(sign))],
      [inPayload.email, 'email', DOMAIN_EXTRACTED, store.findByEmail],
    ];
    // An empty or missing sign is skipped without a lookup, and the first session found ends the
    // search.
    for (const [sign, matchType, confidence, find] of signs) {
      const session = sign && find(sign);
      if (session) return { session, matchType, confidence };
    }
    return undefined;
  }

  /** The session that the identifiers name, else a new one. */
  getOrCreateSession({ dealId, domain, email, companyName }: SessionIdentifiers) {
    const emailDomain = this.extractDomainFromEmail(email);
    // Tries the deal id, then the domain, the address and the address's domain. Unlike
    // `routeEvent` it takes the first session of a domain, not the latest, and it never searches
    // by company name.
    const known =
      (dealId && this.store.findByDealId(dealId)) ||
      (domain && this.store.findByDomain(domain)[0]) ||
      (email && this.store.findByEmail(email)) ||
      (emailDomain && this.store.findByDomain(emailDomain)[0]);
    if (known) return { session: known, isNew: false };
    // Without any domain the session is filed under `UNKNOWN`, which then also serves as the
    // company name if none was given.
    const accountDomain = domain || emailDomain || UNKNOWN;
    const session = this.store.createSession({
      accountDomain,
      companyName: companyName || accountDomain,
      dealId,
      contacts: email ? [{ email }] : [],
    });
    return { session, isNew: true };
  }

  /** Nothing for an address that anybody could have. */
  extractDomainFromEmail(email = ''): string | undefined {
    const domain = email.split('@')[1]?.trim().toLowerCase();
    return domain && !this.freeMailDomains.has(domain) ? domain : undefined;
  }

  extractIdentifiersFromPayload(payload: GtmEvent['payload']) {
    // The order of the fields is the order of preference: the sender in `from` comes before the
    // recipient in `to`. A field without an address in it is passed over.
    const email = ['email', 'emailAddress', 'from', 'to', 'recipient', 'sender']
      .map((field) => addressIn(textIn(payload, field)))
      .find(Boolean);
    const domain = textIn(payload, 'domain', 'website', 'url', 'companyDomain');
    // A domain that is stated outright goes before the one derived from the address.
    return { email, domain: normalizeDomain(domain) || this.extractDomainFromEmail(email) };
  }

  private createSessionFor(event: GtmEvent): DealSession {
    const { companyName, dealId, payload } = event;
    // One name on the event itself is enough to keep the payload's addresses and domains out of
    // the new session.
    const isNamed = companyName || event.accountDomain || event.contactEmail;
    // Only what is surely the account's: whoever sends and receives may be the user.
    const found = isNamed ? {} : payload;
    const contactEmail = event.contactEmail || addressIn(textIn(found, 'email', 'emailAddress'));
    // The event's own domain comes first, then one in the payload, and last that of the contact's
    // address, which yields nothing for free mail.
    const domain =
      event.accountDomain ||
      normalizeDomain(textIn(found, 'domain', 'website', 'companyDomain')) ||
      this.extractDomainFromEmail(contactEmail);
    return this.store.createSession({
      accountDomain: domain || UNKNOWN,
      companyName: companyName || domain || 'Unknown',
      dealId,
      contacts: contactEmail
        ? [{ email: contactEmail, name: textIn(payload, 'name', 'contactName') }]
        : [],
    });
  }
}

/**
 * The payload is attached as it is, not copied, so a later change to the event's payload would
 * show in this object too.
 */
function entryOf(event: GtmEvent): Omit<DealTimelineEvent, 'id'> {
  return {
    timestamp: event.timestamp.toISOString(),
    type: event.type,
    description: generateEventDescription(event),
    source: event.source,
    contactId: event.contactId,
    metadata: event.payload,
  };
}

/**
 * An empty text stands for no change of stage. Won and lost deals both end as 'closed'; which it
 * was remains visible in the event type.
 */
function stageAfter({ type, payload }: GtmEvent): string {
  if (type === 'deal_stage_changed') return textIn(payload, 'newStage');
  return type === 'deal_closed_won' || type === 'deal_closed_lost' ? 'closed' : '';
}

/** The address itself, also in "Jane Doe <jane@acme.com>". */
const addressIn = (text: string) => /[^\s<>"',;]+@[^\s<>"',;]+/.exec(text)?.[0];

/** The one in which something happened last; of equal ones the first. */
function latest(sessions: DealSession[]): DealSession | undefined {
  // The starting value lets an empty list give undefined, where `reduce` without one would throw.
  return sessions.reduce<DealSession | undefined>(
    (best, session) => (best && best.lastEventAt >= session.lastEventAt ? best : session),
    undefined,
  );
}
