import { type ChildProcess, spawn } from 'node:child_process';
import { createInterface } from 'node:readline';
import type { Clock } from '../../../bridge/shared/clock';
import { messageOf } from '../../../bridge/shared/message-of';

const DEBOUNCE_MS = 3_000;
const RESPAWN_MS = 5_000;

interface Deps {
  clock: Clock;
  /** Where the program lies that watches the microphone. */
  helper: () => string | undefined;
  onChange: (isActive: boolean) => void;
}

/**
 * Tells when some program begins to use the microphone, and when none does any more. It learns that
 * from a helper program, which prints a line of JSON for each change.
 */
export class Microphone {
  private child: ChildProcess | undefined;
  private isActive = false;
  private cancelChange = () => {};
  private cancelRespawn = () => {};

  constructor(private readonly deps: Deps) {}

  start(): void {
    const path = this.deps.helper();
    if (!path) {
      console.log('[MicDetector] audio-monitor helper not found — app poller only');
      return;
    }
    try {
      this.run(path);
    } catch (error) {
      console.error('[MicDetector] Failed to spawn helper — app poller only', error);
    }
  }

  private run(path: string): void {
    const child = spawn(path, { stdio: ['ignore', 'pipe', 'pipe'] });
    this.child = child;
    createInterface(child.stdout).on('line', (line) => this.read(line));
    child.stderr.on('data', (text) =>
      console.error('[MicDetector] Helper stderr:', String(text).trim()),
    );
    child.on('error', (error) =>
      console.error('[MicDetector] Helper spawn error — app poller only', error),
    );
    child.on('exit', (code) => {
      console.log(`[MicDetector] Helper exited with code ${code}`);
      if (child !== this.child) return;
      this.cancelRespawn = this.deps.clock.after(RESPAWN_MS, () => this.start());
    });
  }

  stop(): void {
    this.cancelChange();
    this.cancelRespawn();
    this.child?.kill();
    this.child = undefined;
  }

  private read(line: string): void {
    if (!line.trim()) return;
    try {
      const { mic, error } = JSON.parse(line);
      if (error) console.error('[MicDetector] Helper error:', error);
      else if (mic !== 'stopped') this.hear(mic === 'active');
    } catch (error) {
      console.warn('[MicDetector] Unparseable helper output:', line, messageOf(error));
    }
  }

  /** Takes a change for true once it is some seconds old. */
  private hear(isActive: boolean): void {
    if (isActive === this.isActive) return;
    this.cancelChange();
    this.cancelChange = this.deps.clock.after(DEBOUNCE_MS, () => {
      this.isActive = isActive;
      this.deps.onChange(isActive);
    });
  }
}
