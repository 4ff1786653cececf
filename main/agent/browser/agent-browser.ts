import { screen } from 'electron';
import type { SafeSend } from '../../shell/channels';
import { debugLog } from '../../shell/debug-log';
import { wait } from '../../shell/wait';
import { getMainWindow } from '../../shell/window';
import type { GatewayEmitter } from '../gateway/gateway-events';
import type { BrowserActionEvent } from '../gateway/gateway-frames';
import type { RunRegistry } from '../turns/run-registry';
import type { AgentBrowserWindow, Bounds } from './browser-window';

/** What a browser needs to open its first window. */
const OPENING_MS = 1_500;
/** A slow machine takes several times as long. */
const MAX_TRIES = 6;
/** Narrower than this, a browser beside our window would be of no use. */
const MIN_WIDTH = 400;

interface AgentBrowserDeps {
  window: Pick<AgentBrowserWindow, 'show' | 'noticeClosing' | 'ignoreClosing'>;
  registry: Pick<RunRegistry, 'conversationOf'>;
  send: SafeSend;
  /** The place for the browser. */
  area?: () => Bounds | undefined;
}

/** Shows the agent's browser beside our window when a run begins to work in it. */
export class AgentBrowser {
  /** The runs that work in it, and whether it was brought into view for them. */
  private readonly runs = new Map<string, 'opening' | 'shown' | 'hidden'>();

  constructor(private readonly deps: AgentBrowserDeps) {}

  listenTo(client: GatewayEmitter): void {
    client.on('browser-action', (action) => void this.noteAction(action));
    client.on('message', ({ type, runId }) => {
      if (type !== 'progress' && runId) this.noteEnd(runId);
    });
    client.on('connected', () => this.forgetRuns());
  }

  /** Waits for a browser that a run has just opened. Fails when there is none for the user to see. */
  async show(): Promise<void> {
    const { window, area = besideMainWindow } = this.deps;
    for (let tries = MAX_TRIES; !(await window.show(area())); tries--) {
      if (tries === 0 || this.runs.size === 0) throw new Error('The browser is not open');
      await wait(OPENING_MS);
    }
  }

  /** Whoever closed it is shown it again when the agent goes on in it. */
  forgetRuns(): void {
    this.runs.clear();
    this.deps.window.ignoreClosing();
  }

  private async noteAction(action: BrowserActionEvent): Promise<void> {
    const { runId } = action;
    const state = this.runs.get(runId);
    if (state === 'opening' || state === 'shown') return;
    this.runs.set(runId, 'opening');
    if (!state) this.announce(action);
    const { window, area = besideMainWindow } = this.deps;
    window.noticeClosing(() => {
      debugLog('[IPC] Browser window closed');
      this.forgetRuns();
    });
    await wait(OPENING_MS);
    const isShown = await window.show(area());
    // One that takes longer to open is shown with the run's next step.
    if (this.runs.has(runId)) this.runs.set(runId, isShown ? 'shown' : 'hidden');
  }

  private announce(action: BrowserActionEvent): void {
    const { runId } = action;
    const conversationId = this.deps.registry.conversationOf(runId);
    if (!conversationId) return;
    const data = { browserAction: true };
    const notice = {
      type: 'progress',
      content: labelOf(action),
      runId,
      sessionKey: conversationId,
      data,
    } as const;
    this.deps.send('agent:message', notice);
  }

  private noteEnd(runId: string): void {
    this.runs.delete(runId);
    if (this.runs.size === 0) this.deps.window.ignoreClosing();
  }
}

function labelOf({ actionType, target, details }: BrowserActionEvent): string {
  if (actionType === 'navigate' && target) return `Opening ${target}`;
  if (actionType === 'click' && target) return `Clicking ${target}`;
  if (actionType === 'type' && details) return `Typing "${details.slice(0, 20)}..."`;
  if (actionType === 'screenshot') return 'Taking screenshot';
  return actionType === 'scroll' ? 'Scrolling page' : 'Starting browser automation';
}

/** Everything left of our window; nothing when that fills the screen. */
function besideMainWindow(): Bounds | undefined {
  const { x, y, height } = screen.getPrimaryDisplay().workArea;
  const width = (getMainWindow()?.getBounds().x ?? 0) - x;
  return width < MIN_WIDTH ? undefined : { x, y, width, height };
}
