/*
 * Keeps one queue of jobs per session key and works through it from the front, while the queues of
 * different keys overlap. send starts a worker only where the key has no queue yet; the worker
 * deletes the queue once it is empty, so an entry in the map means that a worker is running or
 * about to start. abort only marks jobs and tells the watchers, and the worker settles them when
 * it reaches them.
 */
import { messageOf } from '../../bridge/shared/message-of';
import type { Browser } from './browser';
import type { History } from './history';
import { runTurn, type Turn } from './turn';

export type Emit = (event: string, payload: Record<string, unknown>) => void;

interface Job {
  turn: Turn;
  abort: AbortController;
  finished: (text: string | undefined) => void;
}

/** Runs turns: one at a time within a session, sessions side by side. */
export class Sessions {
  private readonly waiting = new Map<string, Job[]>();

  constructor(
    private readonly stateDir: string,
    private readonly history: History,
    private readonly browser: Browser,
    private readonly emit: Emit,
    private readonly log: (line: string) => void,
  ) {}

  /** Resolves when the turn is over: with its text, or with nothing when it failed or was stopped. */
  send(turn: Turn): Promise<string | undefined> {
    return new Promise((finished) => {
      const job = { turn, abort: new AbortController(), finished };
      const queue = this.waiting.get(turn.sessionKey);
      if (queue) {
        queue.push(job);
        return;
      }
      this.waiting.set(turn.sessionKey, [job]);
      // The sender hears that the message was taken before it hears the answer.
      setImmediate(() => void this.work(turn.sessionKey));
    });
  }

  /** Stops what the session is doing and what it still had to do. */
  abort(sessionKey: string): void {
    for (const { turn, abort } of this.waiting.get(sessionKey) ?? []) {
      // A stopped job stays in the queue until the worker reaches it, so a second abort would
      // otherwise announce it again.
      if (abort.signal.aborted) continue;
      abort.abort();
      const { runId } = turn;
      this.emit('chat', { runId, sessionKey, state: 'aborted', stopReason: 'user' });
    }
  }

  abortAll(): void {
    for (const sessionKey of this.waiting.keys()) this.abort(sessionKey);
  }

  private async work(sessionKey: string): Promise<void> {
    const queue = this.waiting.get(sessionKey)!;
    // The job stays at the front while it runs, so that abort can find it and send sees a queue to
    // join. Nothing is awaited between the last shift and the delete below, so no job can slip
    // into a queue that is about to go.
    for (let job = queue[0]; job; job = queue[0]) {
      const text = job.abort.signal.aborted ? undefined : await this.run(job);
      queue.shift();
      job.finished(text);
    }
    this.waiting.delete(sessionKey);
  }

  private async run({ turn, abort }: Job): Promise<string | undefined> {
    const { runId, sessionKey } = turn;
    const tell = (stream: string, data: Record<string, unknown>) => {
      // abort has already told the end, so what a stopped run still reports is dropped.
      if (!abort.signal.aborted) this.emit('agent', { runId, sessionKey, stream, data });
    };
    // The clock starts here and not in send, so time spent waiting in the queue doesn't count.
    const limit = AbortSignal.timeout(turn.config.timeoutMs);
    tell('lifecycle', { phase: 'start' });
    try {
      const text = await runTurn(turn, {
        stateDir: this.stateDir,
        history: this.history,
        browser: this.browser,
        signal: AbortSignal.any([abort.signal, limit]),
        emit: tell,
        log: this.log,
      });
      if (abort.signal.aborted) return undefined;
      tell('lifecycle', { phase: 'end' });
      this.emit('chat', { runId, sessionKey, state: 'final', stopReason: 'end_turn' });
      return text;
    } catch (error) {
      const why = limit.aborted ? 'The agent took too long: request timed out.' : messageOf(error);
      tell('lifecycle', { phase: 'error', error: why });
      return undefined;
    }
  }
}
