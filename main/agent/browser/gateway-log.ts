import { constants, type FSWatcher, watch } from 'node:fs';
import { type FileHandle, open } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { StringDecoder } from 'node:string_decoder';
import { fieldsOf, parseJson } from '../../../bridge/shared/json';
import { messageOf } from '../../../bridge/shared/message-of';
import { debugLog } from '../../shell/debug-log';

const LOOK_MS = 5_000;
const DEBOUNCE_MS = 300;
const PIECE_BYTES = 256 * 1024;

const TOOL_START_RE = /embedded run tool start: runId=(\S+) tool=(\S+) toolCallId=(\S+)/;
const BROWSER_CLOSED_RE =
  /browser closed|page closed|context closed|browser disconnected|target closed/i;

interface LogReader {
  onToolStart(runId: string, tool: string, toolCallId: string): void;
  onBrowserClosed(): void;
}

const defaultFolder = process.platform === 'win32' ? join(tmpdir(), 'moltbot') : '/tmp/moltbot';

/** Follows the log that the gateway writes each day, from where it stands at the start. */
export class GatewayLog {
  private path = '';
  private file: FileHandle | undefined;
  private position = 0;
  private decoder = new StringDecoder('utf8');
  private unfinishedLine = '';
  private watcher: FSWatcher | undefined;
  private timer: NodeJS.Timeout | undefined;
  private soon: NodeJS.Timeout | undefined;
  private lastComplaint = '';
  private isLooking = false;
  private isFirstLook = true;

  constructor(
    private readonly reader: LogReader,
    private readonly folder = defaultFolder,
  ) {}

  /** The file may come later, and each day brings a new one. */
  start(): void {
    // Changes are told at once where the system does that, and found here where it doesn't.
    this.timer = setInterval(() => void this.look(), LOOK_MS).unref();
    void this.look();
  }

  stop(): void {
    clearInterval(this.timer);
    clearTimeout(this.soon);
    this.watcher?.close();
    void this.file?.close();
    this.file = undefined;
  }

  private async look(): Promise<void> {
    if (this.isLooking) return;
    this.isLooking = true;
    try {
      await this.readNew();
      const path = join(this.folder, `moltbot-${new Date().toISOString().slice(0, 10)}.log`);
      if (path !== this.path) {
        await this.follow(path);
        await this.readNew();
      }
    } catch (error) {
      this.complain(error);
    }
    this.isFirstLook = false;
    this.isLooking = false;
  }

  /** Once for each reason: a file that can't be read stays so for hours. */
  private complain(error: unknown): void {
    const complaint = messageOf(error);
    const isMissing = (error as NodeJS.ErrnoException).code === 'ENOENT';
    if (isMissing || complaint === this.lastComplaint) return;
    this.lastComplaint = complaint;
    debugLog(`[GatewayClient] Gateway log: ${complaint}`);
  }

  private async follow(path: string): Promise<void> {
    const file = await openOwnFile(path);
    this.watcher?.close();
    await this.file?.close();
    this.file = file;
    this.path = path;
    this.position = this.isFirstLook ? (await file.stat()).size : 0;
    this.unfinishedLine = '';
    this.watcher = watch(path, { persistent: false }, () => {
      clearTimeout(this.soon);
      this.soon = setTimeout(() => void this.look(), DEBOUNCE_MS).unref();
    });
    this.watcher.on('error', (error) => debugLog(`[GatewayClient] Log watch: ${error.message}`));
  }

  private async readNew(): Promise<void> {
    const buffer = Buffer.alloc(this.file ? PIECE_BYTES : 0);
    while (this.file) {
      const { bytesRead } = await this.file.read(buffer, 0, buffer.length, this.position);
      if (bytesRead === 0) return;
      this.position += bytesRead;
      const text = this.unfinishedLine + this.decoder.write(buffer.subarray(0, bytesRead));
      const lines = text.split('\n');
      this.unfinishedLine = lines.pop()!;
      for (const line of lines) this.parseLogLine(line);
    }
  }

  private parseLogLine(line: string): void {
    const message = messageIn(line);
    const [, runId, tool, toolCallId] = TOOL_START_RE.exec(message) ?? [];
    if (runId && tool && toolCallId) this.reader.onToolStart(runId, tool, toolCallId);
    if (BROWSER_CLOSED_RE.test(message)) this.reader.onBrowserClosed();
  }
}

/** Every user of the machine can write into the folder: a file there may be a trap, or not ours. */
async function openOwnFile(path: string): Promise<FileHandle> {
  const { O_RDONLY, O_NOFOLLOW = 0, O_NONBLOCK = 0 } = constants;
  const file = await open(path, O_RDONLY | O_NOFOLLOW | O_NONBLOCK);
  const stats = await file.stat();
  const isOwn = !process.getuid || stats.uid === process.getuid();
  if (isOwn && stats.isFile()) return file;
  await file.close();
  throw new Error(`${path} belongs to another user`);
}

/** The message stands under "1", or under "0" when it is the line's only part. */
function messageIn(line: string): string {
  const record = fieldsOf(parseJson(line));
  const message = record[1] || record[0];
  return typeof message === 'string' ? message : '';
}
