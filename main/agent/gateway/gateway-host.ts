import { type ChildProcess, spawn } from 'node:child_process';
import { FAILURES } from '../../../bridge/shared/failures';
import { watchForPortTaken, watchForReady } from './gateway-output';

const READY_WAIT_MS = 5_000;
/** Time to end by itself after a polite request. */
const EXIT_WAIT_MS = 5_000;
/** After a crash or a failed start: quick first, then with patience, then not again until somebody asks. */
const RESTART_DELAYS_MS = [250, 1_000, 4_000, 15_000, 60_000];
/** A gateway that ran this long was sound; its crash begins a new count. */
const STEADY_MS = 60_000;

interface GatewayHostOptions {
  /** Starts the process. Called only when the one before it has gone. */
  spawn(): ChildProcess;
  onOutput(chunk: string): void;
  /** Hears that a process has ended, however it came to that: nothing it worked on goes on. */
  onEnd?(): void;
  onReady?(): void;
  port: number;
  readyWaitMs?: number;
  restartDelaysMs?: readonly number[];
}

/** Keeps one gateway process: starts it, knows whether it is ready, and brings it back after a crash. */
export class GatewayHost {
  readonly #options: Required<GatewayHostOptions>;
  #child: ChildProcess | undefined;
  /** Settles when every process that was told to end has ended, and so freed the port. */
  #gone: Promise<unknown> = Promise.resolve();
  /** Counts starts and stops: whoever waited and finds it changed was overtaken. */
  #turn = 0;
  #readySince: number | undefined;
  #crashes = 0;
  #nextStart: NodeJS.Timeout | undefined;
  /** Settles when the latest process is ready, or was never to be. */
  #ready: Promise<void> = Promise.resolve();
  /** The start under way, up to its end. */
  #launching: Promise<void> | undefined;
  /** The restart whose process has not started yet. */
  #restart: Promise<void> | undefined;

  constructor(options: GatewayHostOptions) {
    this.#options = {
      readyWaitMs: READY_WAIT_MS,
      restartDelaysMs: RESTART_DELAYS_MS,
      onEnd: () => {},
      onReady: () => {},
      ...options,
    };
  }

  get isReady(): boolean {
    return this.#readySince !== undefined;
  }

  /** Resolves when the gateway counts as ready. One that still runs is ended first. */
  start(): Promise<void> {
    this.#crashes = 0;
    return this.#launch();
  }

  /** For whoever needs the gateway: one on its way is waited for, one that is down is started. */
  async ensureReady(): Promise<void> {
    // One that is about to be restarted would take the work it is given with it.
    if (this.isReady && !this.#restart) return;
    const launching = this.#restart ?? this.#launching ?? this.#launch();
    await launching.catch((error) => {
      const isOvertaken = this.#launching && this.#launching !== launching;
      if (!isOvertaken) throw error;
      return this.ensureReady();
    });
  }

  /**
   * Calls share one restart until its process starts. That process may have read its files before
   * the change that a later call is about, so such a call gets one more restart afterwards.
   */
  restart(): Promise<void> {
    if (this.#restart) return this.#restart;
    const restart = this.#startAnew();
    this.#restart = restart;
    restart.catch(() => {
      if (this.#restart === restart) this.#restart = undefined;
    });
    return restart;
  }

  /** Resolves when the process has ended. */
  stop(): Promise<unknown> {
    this.#turn++;
    clearTimeout(this.#nextStart);
    this.#endChild();
    return this.#gone;
  }

  async #startAnew(): Promise<void> {
    const turn = this.#turn;
    await this.#ready.catch(() => {});
    this.#checkTurn(turn);
    return this.start();
  }

  #launch(): Promise<void> {
    const gone = this.stop();
    const turn = this.#turn;
    const launching = this.#spawnAfter(gone, turn);
    this.#launching = launching;
    launching
      .catch(() => {
        // Unless it was told to end, or another start has taken over.
        if (turn === this.#turn) this.#startLater();
      })
      .finally(() => {
        if (this.#launching === launching) this.#launching = undefined;
      });
    return launching;
  }

  async #spawnAfter(gone: Promise<unknown>, turn: number): Promise<void> {
    await gone;
    this.#checkTurn(turn);
    this.#restart = undefined;
    const child = this.#options.spawn();
    this.#child = child;
    this.#ready = this.#untilReady(child);
    await this.#ready;
  }

  #checkTurn(turn: number): void {
    if (turn !== this.#turn) throw new Error('Gateway start was called off');
  }

  #untilReady(child: ChildProcess): Promise<void> {
    const { port, onOutput, onEnd, onReady, readyWaitMs } = this.#options;
    return new Promise((resolve, reject) => {
      let waiting = true;
      const settle = (message: string, error?: Error) => {
        if (!waiting) return;
        waiting = false;
        clearTimeout(timer);
        if (error) return reject(error);
        console.log(message);
        this.#readySince = Date.now();
        resolve();
        onReady();
      };
      const timer = setTimeout(
        () => settle('Gateway startup timeout - assuming ready'),
        readyWaitMs,
      );

      const saysReady = watchForReady();
      child.stdout?.setEncoding('utf8').on('data', (chunk: string) => {
        console.log('[gateway]', chunk);
        if (waiting && saysReady(chunk)) settle('Gateway ready');
        onOutput(chunk);
      });

      const saysPortTaken = watchForPortTaken();
      child.stderr?.setEncoding('utf8').on('data', (chunk: string) => {
        console.error('[gateway error]', chunk);
        if (waiting && saysPortTaken(chunk)) {
          // Whoever holds the port doesn't know our token: no gateway of ours answers there.
          settle('', new Error(`${FAILURES.gatewayPortTaken} ${port}`));
          if (this.#child === child) this.#endChild();
        }
        onOutput(chunk);
      });

      child.on('error', (error) => {
        console.error('Failed to start gateway:', error);
        if (this.#child === child && child.pid === undefined) this.#child = undefined;
        settle('', new Error(`${FAILURES.gatewayNotStarted}: ${error.message}`, { cause: error }));
      });

      child.on('exit', (code, signal) => {
        console.log('Gateway process exited with code:', code ?? signal);
        const wasReady = !waiting;
        settle('', new Error(`${FAILURES.gatewayCrashed} with code ${code ?? signal}`));
        // One that was told to end is nobody's concern any more, least of all its successor's.
        if (this.#child === child) {
          const readySince = this.#readySince;
          this.#child = undefined;
          this.#readySince = undefined;
          if (wasReady) this.#startLater(readySince);
        }
        onEnd();
      });
    });
  }

  #startLater(readySince = Date.now()): void {
    if (Date.now() - readySince > STEADY_MS) this.#crashes = 0;
    const delay = this.#options.restartDelaysMs[this.#crashes++];
    if (delay === undefined) {
      console.error('Gateway keeps ending; it is not started again by itself');
      return;
    }
    console.warn(`Gateway is down; starting it again in ${delay} ms`);
    this.#nextStart = setTimeout(() => {
      this.#launch().catch((error) => console.error('Gateway did not come back:', error));
    }, delay);
  }

  #endChild(): void {
    const child = this.#child;
    this.#child = undefined;
    this.#readySince = undefined;
    if (!child) return;
    console.log('Stopping gateway...');
    this.#gone = Promise.all([this.#gone, end(child)]);
  }
}

function end(child: ChildProcess): Promise<void> {
  return new Promise((resolve) => {
    if (child.pid === undefined || child.exitCode !== null || child.signalCode !== null) {
      return resolve();
    }
    const force = setTimeout(() => signal(child, 'SIGKILL'), EXIT_WAIT_MS);
    force.unref();
    child.once('exit', () => {
      clearTimeout(force);
      resolve();
    });
    signal(child, 'SIGTERM');
  });
}

function signal(child: ChildProcess, name: NodeJS.Signals): void {
  if (process.platform !== 'win32') return void child.kill(name);
  // A development tree's gateway runs below a command shell, which would end alone.
  spawn('taskkill', ['/pid', String(child.pid), '/t', '/f'], { stdio: 'ignore' }).on('error', () =>
    child.kill(),
  );
}
