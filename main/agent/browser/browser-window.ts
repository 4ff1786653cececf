import { messageOf } from '../../../bridge/shared/message-of';
import { traceLog } from '../../shell/debug-log';
import { commandsWithin } from '../../shell/run-command';
import { hasPage, withDevTools } from './dev-tools';

const COMMAND_LIMIT_MS = 3_000;
const WINDOW_CHECK_MS = 3_000;

export interface Bounds {
  x: number;
  y: number;
  width: number;
  height: number;
}

/** The window of the browser that the agent works in. */
export class AgentBrowserWindow {
  private watch: NodeJS.Timeout | undefined;

  constructor(
    private readonly port: number,
    private readonly run = commandsWithin(COMMAND_LIMIT_MS),
    private readonly platform: NodeJS.Platform = process.platform,
  ) {}

  /** Puts the window in its place and in front. Answers whether there is one. */
  async show(bounds: Bounds | undefined): Promise<boolean> {
    try {
      await withDevTools(this.port, async ({ pageId: targetId, send }) => {
        const { windowId } = await send('Browser.getWindowForTarget', { targetId });
        const place = (to: object) => send('Browser.setWindowBounds', { windowId, bounds: to });
        // A minimised window can't be moved before it is back.
        await place({ windowState: 'normal' });
        if (bounds) {
          const { x: left, y: top, width, height } = bounds;
          await place({ left, top, width, height });
        }
        await send('Target.activateTarget', { targetId });
      });
    } catch (error) {
      traceLog(`[GatewayClient] CDP browser positioning failed: ${messageOf(error)}`);
      return false;
    }
    if (this.platform === 'darwin') await this.bringApplicationForward().catch(() => {});
    return true;
  }

  /** Tells once when the last page has been closed, until `ignoreClosing`. */
  noticeClosing(onClosed: () => void): void {
    let wasOpen = false;
    this.watch ??= setInterval(async () => {
      const watch = this.watch;
      const isOpen = await hasPage(this.port);
      if (watch !== this.watch) return;
      if (wasOpen && !isOpen) {
        this.ignoreClosing();
        onClosed();
      }
      wasOpen = isOpen;
    }, WINDOW_CHECK_MS).unref();
  }

  ignoreClosing(): void {
    clearInterval(this.watch);
    this.watch = undefined;
  }

  private async bringApplicationForward(): Promise<void> {
    const listeners = await this.run('lsof', [`-iTCP:${this.port}`, '-sTCP:LISTEN', '-t']);
    const [pid = ''] = listeners.split('\n');
    if (!/^\d+$/.test(pid)) return;
    const application = `first process whose unix id is ${pid}`;
    const script = `tell application "System Events" to set frontmost of ${application} to true`;
    await this.run('osascript', ['-e', script]);
  }
}
