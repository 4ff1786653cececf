import { existsSync, mkdirSync, readdirSync, readFileSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { writeJsonFile } from '../shell/write-file';
import { DealIndex, normalizeDomain, normalizeEmail } from './deal-index';
import {
  type DealContact,
  type DealSession,
  type DealTimelineEvent,
  dealSessionSchema,
  makeContact,
  makeSession,
  type SessionInput,
} from './deal-session';
import { newId } from './values';

const INDEX_FILE = 'index.json';
const MAX_TIMELINE_EVENTS = 500;
const SESSION_ID = /^session_\d+_[a-z0-9]+$/;

interface SessionChanges {
  context?: Partial<DealSession['context']>;
  playbook?: Partial<DealSession['playbook']>;
  summary?: string;
}

/**
 * Keeps each deal session in a file of its own. Every change reads, changes and writes without a
 * pause in between, so that two of them can't lose each other's work.
 */
export class DealStore {
  private index: DealIndex | undefined;

  constructor(private readonly folder: string) {}

  /** Reads what there is, once; a failure leaves the next use to try again. Gives what it read. */
  initialize(): DealSession[] {
    if (this.index) return [];
    mkdirSync(this.folder, { recursive: true, mode: 0o700 });
    const sessions = this.getAllSessions();
    const index = new DealIndex();
    for (const session of sessions) index.add(session);
    this.index = index;
    this.writeIndex(index);
    console.log(`[DealStore] Initialized with ${sessions.length} sessions`);
    return sessions;
  }

  createSession(input: SessionInput): DealSession {
    const session = makeSession({ ...input, accountDomain: normalizeDomain(input.accountDomain) });
    this.write(session);
    this.changeIndex((index) => index.add(session));
    console.log(`[DealStore] Created session: ${session.id}`);
    return session;
  }

  getSession(id: string): DealSession | undefined {
    if (!SESSION_ID.test(id)) return undefined;
    const file = this.fileOf(id);
    if (!existsSync(file)) return undefined;
    try {
      return dealSessionSchema.parse(JSON.parse(readFileSync(file, 'utf8')));
    } catch (error) {
      console.error(`[DealStore] Error reading session ${id}:`, error);
      return undefined;
    }
  }

  findByDomain = (domain: string) => this.readAll(this.ready().ofDomain(domain));
  findByCompanyName = (name: string) => this.readAll(this.ready().ofCompany(name));
  findByEmail = (email: string) => this.readAll([this.ready().ofEmail(email)])[0];
  findByDealId = (dealId: string) => this.readAll([this.ready().ofDealId(dealId)])[0];

  /** Of the records, each given field replaces the session's own. */
  updateSession(
    id: string,
    { context, playbook, summary }: SessionChanges,
  ): DealSession | undefined {
    return this.change(id, (session) => {
      Object.assign(session.context, context);
      Object.assign(session.playbook, playbook);
      if (summary !== undefined) session.summary = summary;
    });
  }

  /** Newest first. The oldest fall away. */
  addTimelineEvent(id: string, entry: Omit<DealTimelineEvent, 'id'>): DealSession | undefined {
    return this.change(id, (session) => {
      session.timeline.unshift({ id: newId('evt'), ...entry } as DealTimelineEvent);
      session.timeline.length = Math.min(session.timeline.length, MAX_TIMELINE_EVENTS);
      session.lastEventAt = new Date().toISOString();
      session.context.lastActivity = session.lastEventAt;
    });
  }

  /** A contact is known by its e-mail address. */
  upsertContact(id: string, contact: Partial<DealContact> & { email: string }) {
    const email = normalizeEmail(contact.email);
    let isNew = false;
    const session = this.change(id, ({ contacts }) => {
      const known = contacts.find((other) => normalizeEmail(other.email) === email);
      isNew = !known;
      if (known) Object.assign(known, contact);
      else contacts.push(makeContact(contact));
    });
    if (session && isNew) this.changeIndex((index) => index.addEmail(email, id));
    return session;
  }

  /** Every one that can be read, the oldest first. */
  getAllSessions(): DealSession[] {
    const ids = readdirSync(this.folder)
      .filter((name) => name.endsWith('.json'))
      .map((name) => name.slice(0, -'.json'.length));
    return this.readAll(ids).sort((a, b) => (a.createdAt < b.createdAt ? -1 : 1));
  }

  deleteSession(id: string): boolean {
    const session = this.getSession(id);
    if (!session) return false;
    this.changeIndex((index) => index.remove(session));
    rmSync(this.fileOf(id), { force: true });
    console.log(`[DealStore] Deleted session: ${id}`);
    return true;
  }

  private change(id: string, apply: (session: DealSession) => void): DealSession | undefined {
    const session = this.getSession(id);
    if (!session) return undefined;
    apply(session);
    session.updatedAt = new Date().toISOString();
    this.write(session);
    return session;
  }

  private changeIndex(apply: (index: DealIndex) => void): void {
    const index = this.ready();
    apply(index);
    this.writeIndex(index);
  }

  /** Every start makes the index anew: without its file nothing is lost. */
  private writeIndex(index: DealIndex): void {
    try {
      writeJsonFile(join(this.folder, INDEX_FILE), index, { mode: 0o600 });
    } catch (error) {
      console.error('[DealStore] Error saving index:', error);
    }
  }

  private ready(): DealIndex {
    this.initialize();
    return this.index!;
  }

  private readAll(ids: (string | undefined)[]): DealSession[] {
    return ids.flatMap((id) => (id && this.getSession(id)) || []);
  }

  private write(session: DealSession): void {
    writeJsonFile(this.fileOf(session.id), session, { mode: 0o600 });
  }

  private readonly fileOf = (id: string) => join(this.folder, `${id}.json`);
}
