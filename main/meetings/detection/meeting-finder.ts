import type { Clock } from '../../../bridge/shared/clock';
import type { RunCommand } from '../../shell/run-command';
import {
  BROWSERS,
  type FoundMeeting,
  meetingAt,
  meetingTitled,
  readList,
  TITLES_SCRIPT,
  tabsScript,
} from './browser-meetings';

/** Applications of their own, and how `pgrep` knows that they are in a meeting. */
const MEETING_APPS = [
  { id: 'zoom', label: 'Zoom Call', process: ['-x', 'CptHost'] },
  { id: 'teams', label: 'Microsoft Teams', process: ['-x', 'Teams'] },
  { id: 'webex', label: 'Webex Meeting', process: ['-f', 'Webex'] },
  { id: 'facetime', label: 'FaceTime Call', process: ['-x', 'FaceTime'] },
];

const DISMISS_TTL_MS = 2 * 3_600_000;

interface Deps {
  clock: Clock;
  run: RunCommand;
  /** Hears which browser the user doesn't let us look into. */
  onRefused: (browser: string) => void;
}

/** Looks for a meeting among the running programs and in the browsers of a Mac. */
export class MeetingFinder {
  private automationPermissionDenied = false;
  /** When the user wanted to hear no more of a meeting, by its key. */
  private readonly dismissedKeys = new Map<string, number>();

  constructor(private readonly deps: Deps) {}

  /** The first meeting there is that wasn't dismissed. */
  async identifyMeetingApp(): Promise<FoundMeeting | undefined> {
    for (const { id, label, process } of MEETING_APPS) {
      if (this.isDismissed(id)) continue;
      if (await this.isRunning(process)) return { app: { id, label }, meetingKey: id };
    }
    const inBrowsers = await this.detectBrowserMeetingUrls();
    return inBrowsers.find(({ meetingKey }) => !this.isDismissed(meetingKey));
  }

  isDismissed(key: string): boolean {
    const at = this.dismissedKeys.get(key);
    return at !== undefined && this.deps.clock.now() - at <= DISMISS_TTL_MS;
  }

  rememberDismissed(key: string): void {
    for (const old of this.dismissedKeys.keys()) {
      if (!this.isDismissed(old)) this.dismissedKeys.delete(old);
    }
    this.dismissedKeys.set(key, this.deps.clock.now());
  }

  /** The user may have let us look into the browser meanwhile. */
  retryAfterPermissionGrant(): void {
    this.automationPermissionDenied = false;
  }

  private isRunning(process: string[]): Promise<boolean> {
    return this.deps.run('pgrep', process).then(
      () => true,
      () => false,
    );
  }

  private async detectBrowserMeetingUrls(): Promise<FoundMeeting[]> {
    if (this.automationPermissionDenied) return [];
    const found: FoundMeeting[] = [];
    for (const browser of BROWSERS) {
      try {
        found.push(...(await this.ask(tabsScript(browser))).flatMap(meetingAt));
      } catch (error) {
        if (!/Not authorized|-1743|not allowed/.test(String(error))) continue;
        console.warn(`[MicDetector] Automation permission denied for ${browser}`);
        this.automationPermissionDenied = true;
        this.deps.onRefused(browser);
        return [];
      }
    }
    if (found.length > 0) return found;
    const titles = await this.ask(TITLES_SCRIPT).catch(() => []);
    return titles.flatMap(meetingTitled);
  }

  private async ask(script: string): Promise<string[]> {
    return readList(await this.deps.run('osascript', ['-e', script]));
  }
}
