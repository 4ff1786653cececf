import { isDeepStrictEqual } from 'node:util';
import type { SavedContacts } from '../../bridge/accounts';
import type { ToolCallEvent } from '../../bridge/agent';
import { fieldsOf } from '../../bridge/shared/json';
import { messageOf } from '../../bridge/shared/message-of';
import { makeRoom } from '../agent/make-room';
import { normalizeContacts } from './contacts';
import { matchToolCall } from './match-tool-call';
import { type ContactEntry, type LogEntry, SyncLog } from './sync-log';

const FLUSH_INTERVAL_MS = 10_000;
const REQUEST_LIMIT_MS = 30_000;
const BATCH_SIZE = 100;

interface AccountSyncOptions {
  logPath: string;
  apiUrl: string;
  /** The user of this moment. */
  getUserId(): string | null;
  /** The user and their token, out of one session. */
  getSignIn(): Promise<{ userId: string; token: string } | null>;
}

/** How the backend took a batch. */
type Answer = 'accepted' | 'refused' | 'later' | 'away';

/**
 * Brings what the agent did, and the contacts that were saved, into the accounts of the user whom they
 * belong to. Until the backend has them they stand in a log, over restarts and times without a network.
 */
export class AccountSync {
  private readonly log: SyncLog;
  /** What the calls at work were asked for, the oldest first, by their run and tool. */
  private readonly inputs = new Map<string, unknown[]>();
  private isFlushing = false;

  constructor(private readonly options: AccountSyncOptions) {
    this.log = new SyncLog(options.logPath);
  }

  start(): void {
    void this.flush();
    setInterval(() => void this.flush(), FLUSH_INTERVAL_MS).unref();
  }

  handleToolCall(call: ToolCallEvent): void {
    const event = matchToolCall({ ...call, input: this.inputOf(call) });
    const userId = this.options.getUserId();
    if (!event || !userId) return;
    try {
      this.log.append('event', [event], userId);
      console.log('[AccountSync] Queued event:', event.event_type, event.source_record_id);
    } catch (error) {
      console.error('[WAL] Disk write failed:', error);
    }
  }

  async saveContacts(raw: unknown): Promise<SavedContacts> {
    const contacts = normalizeContacts(raw);
    if (contacts.length === 0) return { saved: 0, reason: 'No valid contacts found in input' };
    try {
      this.log.append('contact', contacts, this.options.getUserId());
    } catch (error) {
      console.error('[WAL] Disk write failed:', error);
      return { saved: 0, reason: messageOf(error) };
    }
    await this.flush();
    return { saved: contacts.length };
  }

  /** Never fails: what can't be sent now waits for the next time. */
  async flush(): Promise<void> {
    if (this.isFlushing) return;
    this.isFlushing = true;
    try {
      const signIn = await this.options.getSignIn();
      if (signIn) await this.send(this.log.waitingFor(signIn.userId), signIn.token);
    } catch (error) {
      console.error('[AccountSync] Flush error:', error);
    } finally {
      this.isFlushing = false;
    }
  }

  private async send(entries: LogEntry[], token: string): Promise<void> {
    for (const type of ['contact', 'event']) {
      const ofType = entries.filter((entry) => entry.type === type);
      for (let start = 0; start < ofType.length; start += BATCH_SIZE) {
        const goesOn = await this.deliver(ofType.slice(start, start + BATCH_SIZE), token);
        if (!goesOn) return;
      }
    }
  }

  /** Returns whether it is worth going on to the next. */
  private async deliver(batch: LogEntry[], token: string): Promise<boolean> {
    const answer = await this.post(batch, token);
    if (answer === 'refused' && batch.length > 1) {
      // One entry that the backend won't have must not hold the others up.
      for (const entry of batch) if (!(await this.deliver([entry], token))) return false;
      return true;
    }
    if (answer === 'refused') console.warn('[AccountSync] Dropped what was refused:', batch[0]?.id);
    if (answer === 'accepted' || answer === 'refused') this.log.remove(batch);
    return answer !== 'away';
  }

  /** All of a batch are of one type. */
  private async post(batch: LogEntry[], token: string): Promise<Answer> {
    const isContact = (entry: LogEntry): entry is ContactEntry => entry.type === 'contact';
    const contacts = batch.filter(isContact);
    const [path, body] =
      contacts.length > 0
        ? ['/accounts/import', importOf(contacts)]
        : ['/accounts/events/batch', { events: batch.map(({ data }) => data) }];
    try {
      const response = await fetch(this.options.apiUrl + path, {
        method: 'POST',
        headers: { 'Content-Type': 'application/json', Authorization: `Bearer ${token}` },
        body: JSON.stringify(body),
        signal: AbortSignal.timeout(REQUEST_LIMIT_MS),
      });
      await response.body?.cancel();
      const { ok, status } = response;
      if (ok) return 'accepted';
      console.warn(`[AccountSync] ${path} answered ${status}`);
      if (status === 401) return 'away';
      // What is too much for one request may go in several.
      const isRefused = status === 400 || status === 422 || (status === 413 && batch.length > 1);
      return isRefused ? 'refused' : 'later';
    } catch (error) {
      console.warn(`[AccountSync] ${path} can't be reached:`, messageOf(error));
      return 'away';
    }
  }

  /** The report of a tool's result may lack what the report of its start has told. */
  private inputOf({ runId, tool, input, output }: ToolCallEvent): unknown {
    const key = `${runId}:${tool}`;
    const waiting = this.inputs.get(key) ?? [];
    if (output !== undefined) {
      const first = waiting.shift();
      return input ?? first;
    }
    // A start may be told more than once, and hinted at without what the call is to do.
    const { subcommand, command, action } = fieldsOf(input);
    const isOwn = subcommand || command || action;
    if (!isOwn || waiting.some((one) => isDeepStrictEqual(one, input))) return input;
    if (!this.inputs.has(key)) makeRoom(this.inputs);
    this.inputs.set(key, [...waiting, input]);
    return input;
  }
}

function importOf(entries: ContactEntry[]) {
  return {
    source: entries[0]?.data.source || 'openclaw',
    source_tag: null,
    contacts: entries.map(({ data }) => {
      const { entity_type, first_name, last_name, display_name, confidence_state } = data;
      const addresses = [
        ['email', data.email],
        ['linkedin_url', data.linkedin_url],
        ['phone', data.phone],
        ['domain', data.website],
      ];
      return {
        entity_type,
        first_name,
        last_name,
        display_name,
        confidence_state,
        identifiers: addresses.flatMap(([type, value]) => (value ? [{ type, value }] : [])),
        attributes: data.title ? { title: data.title } : {},
        company: data.company,
        source_url: data.source_url,
      };
    }),
  };
}
