import type { BridgeApi } from '../../../bridge';
import { FAILURES } from '../../../bridge/shared/failures';
import { messageOf } from '../../../bridge/shared/message-of';
import { errorText, getFriendlyErrorMessage } from '../../app/friendly-errors';
import { Observable } from '../../app/observable';
import type { Clock } from './surroundings';
import type { ConnectionStatus } from './types';

const RECONNECT_TRIES = 5;
/** What the first connection may take before the user is told what holds it up. */
const FIRST_IS_LATE_MS = 15_000;

/**
 * The link to the agent. The first connection is tried for as long as it takes; one that drops
 * later is tried a few times, and then waits for the user's `connect`.
 */
export class Connection {
  readonly status = new Observable<ConnectionStatus>('disconnected');
  /** What to tell the user about a connection that could not be had. */
  readonly error = new Observable<string | undefined>(undefined);
  /** Turns true with the first connection and stays so. */
  readonly wasConnected = new Observable(false);

  /** What keeps the first connection waiting, once that takes long. */
  readonly holdUp = new Observable<string | undefined>(undefined);

  /**
   * Whether the agent still has to be taken over from the last user of this machine: nothing that works
   * with its files may be shown before.
   */
  readonly isReserved = new Observable(false);

  /** The latest attempt; whatever an earlier one still answers is of no interest. */
  private current = {};
  private cancelRetry = () => {};
  private isLate = false;
  private latestReason: string = FAILURES.gatewayDown;

  constructor(
    private readonly api: BridgeApi,
    private readonly clock: Clock,
  ) {}

  listen(): () => void {
    const end = this.api.onStatusChange(({ connected }) => {
      if (connected) this.succeed();
      else if (this.status.value === 'connected') this.retryAfter(0);
    });
    const cancel = this.clock.after(FIRST_IS_LATE_MS, () => {
      this.isLate = true;
      this.tellHoldUp();
    });
    void this.reconnect();
    return () => {
      end();
      cancel();
      this.abandon();
    };
  }

  /** The user's wish to connect: one try, and an answer. */
  async connect(): Promise<void> {
    if (!this.wasConnected.value) return this.reconnect();
    const failure = await this.begin();
    if (failure) this.giveUp(failure);
  }

  /** Tries now, and keeps trying: the network or the machine has just come back. */
  async reconnect(): Promise<void> {
    if (this.status.value === 'connected') return;
    const failure = await this.begin();
    if (failure) this.retryAfter(0, failure);
  }

  async disconnect(): Promise<void> {
    this.abandon();
    await this.api.disconnect();
    this.status.set('disconnected');
  }

  dismissError(): void {
    this.error.set(undefined);
  }

  private begin(): Promise<string | undefined> {
    this.abandon();
    this.status.set('connecting');
    return this.attempt();
  }

  /** Schedules the next try after `failures` of them in a row. */
  private retryAfter(failures: number, reason = 'Connection failed'): void {
    this.latestReason = reason;
    this.tellHoldUp();
    const delay = this.delayAfter(failures);
    if (delay === undefined) {
      this.giveUp(reason);
      return;
    }
    this.status.set('retrying');
    this.logRetry(failures + 1, delay, reason);
    this.cancelRetry = this.clock.after(delay, async () => {
      const failure = await this.attempt();
      if (!failure) return;
      if (this.wasConnected.value) console.error('[AppContext] Reconnect failed:', failure);
      this.retryAfter(failures + 1, failure);
    });
  }

  private logRetry(number: number, delay: number, reason: string): void {
    if (this.wasConnected.value) {
      console.log(
        `[AppContext] Unexpected disconnect, reconnect attempt ${number}/${RECONNECT_TRIES}...`,
      );
      return;
    }
    console.log(`[Init] ${reason}, retry #${number} in ${Math.round(delay)}ms`);
  }

  private tellHoldUp(): void {
    if (!(this.isLate || this.isReserved.value) || this.wasConnected.value) return;
    const reason = this.latestReason;
    this.holdUp.set(errorText(reason, ''));
  }

  private delayAfter(failures: number): number | undefined {
    if (!this.wasConnected.value) {
      return Math.min(500 * 2 ** failures + Math.random() * 500, 30_000);
    }
    return failures < RECONNECT_TRIES ? Math.min(2_000 * 1.5 ** failures, 15_000) : undefined;
  }

  /** Answers why it failed; nothing when it succeeded or was overtaken by another attempt. */
  private async attempt(): Promise<string | undefined> {
    const mine = {};
    this.current = mine;
    const failure = await this.ask();
    if (this.current !== mine) return undefined;
    if (!failure) this.succeed();
    return failure;
  }

  private async ask(): Promise<string | undefined> {
    try {
      // Starts the gateway as well, should it be down.
      const result = await this.api.connect();
      this.isReserved.set(!result.success && result.isReserved === true);
      return result.success ? undefined : result.error || 'Connection failed';
    } catch (error) {
      return messageOf(error);
    }
  }

  private succeed(): void {
    this.abandon();
    this.error.set(undefined);
    this.wasConnected.set(true);
    this.status.set('connected');
  }

  private giveUp(reason: string): void {
    this.error.set(getFriendlyErrorMessage(reason).message);
    this.status.set('error');
  }

  private abandon(): void {
    this.current = {};
    this.cancelRetry();
  }
}
