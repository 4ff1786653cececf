import { Observable } from '../../app/observable';
import type { Clock } from './surroundings';
import type { JobProgress } from './work/job-progress';

const REPLY_DUE_MS = 60_000;

export interface PendingSend {
  readonly conversationId: string;
  isOverdue: boolean;
  /** The main process has the message; from here on only a reply can end the wait. */
  isTaken: boolean;
  /** The user changed their mind before the message was taken. */
  isStopped: boolean;
  end: () => void;
}

/**
 * Which conversations are at work. Nothing is marked as busy: it follows from the runs that the
 * main process reports, the messages on their way to one, and the jobs that a run has started.
 */
export class Activity {
  readonly working = new Observable<ReadonlySet<string>>(new Set());
  private running = new Set<string>();
  private readonly sends = new Set<PendingSend>();

  constructor(
    private readonly jobs: JobProgress,
    private readonly clock: Clock,
    private readonly tell: {
      /** Nothing runs for a conversation any more. */
      onIdle: (conversationId: string) => void;
      /** A message was sent, and no reply will come. */
      onNoReply: (conversationId: string) => void;
    },
  ) {}

  listen(): () => void {
    const end = this.jobs.jobs.subscribe(() => this.derive());
    return () => {
      end();
      for (const send of [...this.sends]) send.end();
    };
  }

  setRunning(conversationIds: readonly string[]): void {
    const before = this.running;
    this.running = new Set(conversationIds);
    for (const conversationId of before) {
      if (this.running.has(conversationId)) continue;
      // A run that ends without a word leaves nothing to wait for.
      for (const send of this.sendsOf(conversationId)) send.isOverdue ||= send.isTaken;
      this.tell.onIdle(conversationId);
    }
    this.giveUpOverdue();
    this.derive();
  }

  /** A message sets out: from now on its conversation is at work, until a reply or `end`. */
  sendBegins(conversationId: string): PendingSend {
    this.jobs.dropEnded(conversationId);
    const cancel = this.clock.after(REPLY_DUE_MS, () => {
      send.isOverdue = true;
      this.giveUpOverdue();
    });
    const send: PendingSend = {
      conversationId,
      isOverdue: false,
      isTaken: false,
      isStopped: false,
      end: () => {
        cancel();
        if (this.sends.delete(send)) this.derive();
      },
    };
    this.sends.add(send);
    this.derive();
    return send;
  }

  /** The agent of a conversation was heard; `isWriting` when more of the same run will come. */
  heard(conversationId: string, isWriting: boolean): void {
    if (isWriting) this.running.add(conversationId);
    for (const send of this.sendsOf(conversationId)) send.end();
    this.derive();
  }

  /** The user stopped a conversation. If its run goes on all the same, it will be heard again. */
  stop(conversationId: string): void {
    this.running.delete(conversationId);
    for (const send of this.sendsOf(conversationId)) {
      send.isStopped = true;
      send.end();
    }
    this.jobs.stop(conversationId);
    this.derive();
  }

  private sendsOf(conversationId: string): PendingSend[] {
    return [...this.sends].filter((send) => send.conversationId === conversationId);
  }

  private giveUpOverdue(): void {
    for (const send of [...this.sends]) {
      if (!send.isOverdue || this.running.has(send.conversationId)) continue;
      send.end();
      this.tell.onNoReply(send.conversationId);
    }
  }

  private derive(): void {
    const sending = [...this.sends].map(({ conversationId }) => conversationId);
    const next = new Set([...this.running, ...sending, ...this.jobs.atWork()]);
    const { value } = this.working;
    const isSame = next.size === value.size && [...next].every((id) => value.has(id));
    if (!isSame) this.working.set(next);
  }
}
