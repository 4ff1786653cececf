import type { DealSessionQuery, GtmEvent } from '../../bridge/deals';
import type { DealSession } from './deal-session';
import type { DealStore } from './deal-store';
import type { SessionIdentifiers, SessionRouter } from './session-router';

const DAY_MS = 24 * 3_600_000;
const STALE_AFTER_MS = 7 * DAY_MS;
const MANY_EVENTS = 5;

/** The deals as the rest of the pipeline sees them. */
export class DealSessionManager {
  constructor(
    private readonly store: DealStore,
    private readonly router: SessionRouter,
  ) {}

  /** Gives the sessions that it had to read for it, if any. */
  initialize = () => this.store.initialize();

  processEvent = (event: GtmEvent) => this.router.routeAndRecord(event);

  getSession(query: DealSessionQuery): DealSession | undefined {
    const { sessionId, dealId, email, domain, companyName } = query;
    if (sessionId) return this.store.getSession(sessionId);
    if (dealId) return this.store.findByDealId(dealId);
    if (email) return this.store.findByEmail(email);
    if (domain) return this.store.findByDomain(domain)[0];
    return companyName ? this.store.findByCompanyName(companyName)[0] : undefined;
  }

  getContextForPrompt(sessionId: string): string {
    const session = this.store.getSession(sessionId);
    return session ? describeDeal(session) : '';
  }

  /** The latest activity first. */
  getAllSessions(): DealSession[] {
    this.initialize();
    return this.store
      .getAllSessions()
      .sort((a, b) => Date.parse(b.lastEventAt) - Date.parse(a.lastEventAt));
  }

  getSessionsNeedingAttention(sessions = this.getAllSessions()) {
    const now = Date.now();
    const lastDay = ({ timeline }: DealSession) =>
      timeline.filter(({ timestamp }) => Date.parse(timestamp) > now - DAY_MS);
    return {
      stale: sessions.filter(
        ({ lastEventAt, context }) =>
          Date.parse(lastEventAt) < now - STALE_AFTER_MS && context.currentStage !== 'closed',
      ),
      highActivity: sessions.filter((session) => lastDay(session).length >= MANY_EVENTS),
      recentReplies: sessions.filter((session) =>
        lastDay(session).some(({ type }) => /^(email|linkedin_message)_replied$/.test(type)),
      ),
    };
  }

  updateContext = (id: string, context: Partial<DealSession['context']>) =>
    this.store.updateSession(id, { context });
  updateSummary = (id: string, summary: string) => this.store.updateSession(id, { summary });
  updatePlaybook = (id: string, playbook: Partial<DealSession['playbook']>) =>
    this.store.updateSession(id, { playbook });
  getOrCreateSession = (identifiers: SessionIdentifiers) =>
    this.router.getOrCreateSession(identifiers).session;
  deleteSession = (id: string) => this.store.deleteSession(id);

  addNote(id: string, note: string, contactId?: string): DealSession | undefined {
    return this.store.addTimelineEvent(id, {
      timestamp: new Date().toISOString(),
      type: 'note',
      description: note,
      source: 'user',
      contactId,
      metadata: { isManualNote: true },
    });
  }
}

/** The deal's story for an agent's prompt. */
function describeDeal(session: DealSession): string {
  const { companyName, accountDomain, context, contacts, summary, timeline, playbook } = session;
  const day = (time: string) => new Date(time).toLocaleDateString();
  const list = (label: string, entries: string[]) =>
    entries.length > 0 ? [`**${label}:** ${entries.join(', ')}`] : [];
  return [
    `## Deal Context: ${companyName}`,
    '',
    `**Domain:** ${accountDomain}`,
    `**Current Stage:** ${context.currentStage}`,
    `**Last Activity:** ${day(context.lastActivity)}`,
    '',
    ...section(
      'Key Contacts',
      contacts
        .slice(0, 5)
        .map(({ name, title, role, email }) => `${name} (${title || role}) - ${email}`.trim()),
    ),
    ...(contacts.length > 0 ? [''] : []),
    ...list('Stakeholders', context.keyStakeholders),
    ...list('Objections', context.objectionsRaised),
    ...list('Next Steps', context.nextSteps),
    ...list('Pain Points', context.painPoints),
    ...(summary ? ['', '### Summary', summary] : []),
    '',
    '### Recent Activity',
    ...timeline
      .slice(0, 10)
      .map(({ timestamp, description }) => `- [${day(timestamp)}] ${description}`),
    ...(playbook.recommendedAngles.length > 0 ? [''] : []),
    ...section('Recommended Approaches', playbook.recommendedAngles),
  ].join('\n');
}

const section = (heading: string, entries: string[]) =>
  entries.length > 0 ? [`### ${heading}`, ...entries.map((entry) => `- ${entry}`)] : [];
