/*
 * Runs one notify-send process for each `show` and turns its life into events: its start becomes
 * show, its output click, its exit close.
 */
import { type ChildProcess, spawn, spawnSync } from 'node:child_process';
import type { NotificationConstructorOptions } from 'electron';
import { PlatformObject } from './emitter';

let supported: boolean | undefined;

/** Shows notices through the desktop's own command, where it has one. */
export class Notification extends PlatformObject {
  private child: ChildProcess | undefined;

  static isSupported(): boolean {
    // Runs the command once and keeps the answer; if it can't be started the status is null, which
    // gives false.
    supported ??= spawnSync('notify-send', ['--version'], { stdio: 'ignore' }).status === 0;
    return supported;
  }

  constructor(private readonly options: NotificationConstructorOptions = {}) {
    super('Notification', ['show', 'click', 'close', 'failed']);
  }

  show(): void {
    const { title = '', body = '' } = this.options;
    // `--wait` keeps the process alive until the notice closes, and `--` stops a title such as `-5
    // degrees` from being read as an option.
    const options = ['--wait', '--action=default=Open', '--', title, body];
    this.child = spawn('notify-send', options, { stdio: ['ignore', 'pipe', 'ignore'] });
    this.child.stdout?.on('data', () => this.emit('click', {}));
    this.child.on('spawn', () => this.emit('show', {}));
    this.child.on('error', (error) => this.emit('failed', {}, error.message));
    this.child.on('exit', () => this.emit('close', {}));
    this.child.unref();
  }

  close(): void {
    this.child?.kill();
  }
}
