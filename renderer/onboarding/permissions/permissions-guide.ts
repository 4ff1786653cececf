import type { BridgeApi } from '../../../bridge';
import type { PermissionStatus, SettingsWindowBounds } from '../../../bridge/permissions';
import type { Clock } from '../../../bridge/shared/clock';
import { messageOf } from '../../../bridge/shared/message-of';
import { Observable } from '../../app/observable';
import { type Size, settingsPlace } from './cutout';
import { type NeededPermission, PERMS } from './perms';

const CHECK_MS = 1_500;
const BOUNDS_MS = 500;
const JUST_GRANTED_MS = 1_500;
/** Long enough to see that it worked. */
const GRANTED_MS = 800;
const CLOSED_MS = 500;
const FIRST_PLACEMENT_MS = 1_200;
const RESIZED_MS = 150;

/** The page, as far as the place of System Settings hangs on it. */
export interface Viewport {
  size: () => Size;
  /** Where on the screen it begins. */
  origin: () => { x: number; y: number };
  onResize: (listener: () => void) => () => void;
}

export interface GuideState {
  /** Nothing to show before the first answer. */
  isReady: boolean;
  perms: PermissionStatus;
  focusedIdx: number;
  /** The permission that the user is giving or looking at in System Settings. */
  activeKey: NeededPermission | null;
  justGranted: ReadonlySet<NeededPermission>;
  /** Where System Settings is, once it has a window. */
  bounds: SettingsWindowBounds | null;
  /** This system has no such settings. */
  isWithoutSettings: boolean;
}

interface Surroundings {
  api: BridgeApi['permissions'];
  clock: Clock;
  viewport: Viewport;
}

/** Follows the user through the permissions, and System Settings about the screen. */
export class PermissionsGuide {
  readonly state = new Observable<GuideState>({
    isReady: false,
    perms: {
      microphone: 'not-determined',
      screenRecording: 'not-determined',
      accessibility: 'denied',
      notifications: 'not-determined',
    },
    focusedIdx: 0,
    activeKey: null,
    justGranted: new Set(),
    bounds: null,
    isWithoutSettings: false,
  });
  /** The user looks at a permission that they have given already. */
  private isReviewing = false;
  private wasSettingsSeen = false;
  private isOver = false;
  private cancelLeaving = () => {};
  /** Ends what goes on only while a permission is active. */
  private endEpisode: (() => void) | undefined;

  constructor(private readonly surroundings: Surroundings) {}

  start(): () => void {
    void this.begin();
    return () => {
      this.isOver = true;
      this.cancelLeaving();
      this.endEpisode?.();
    };
  }

  readonly selectRow = (focusedIdx: number): void => this.change({ focusedIdx });

  /** Asks for a permission; how that ends shows in the next check. */
  readonly enable = async (key: NeededPermission): Promise<void> => {
    if (this.isGranted(key)) return;
    this.activate(key);
    const { api } = this.surroundings;
    const answer = await api.request(key).catch(() => undefined);
    // Refused before: the system doesn't ask a second time, and only its settings help.
    if (key === 'microphone' && answer?.success === false)
      await api.openSettings(key).catch(() => {});
  };

  readonly openSettings = async (index: number): Promise<void> => {
    const { key } = PERMS[index]!;
    this.selectRow(index);
    if (!this.isGranted(key)) return this.enable(key);
    this.review(key);
    await this.openPane(key);
  };

  /** To another permission while System Settings is open. */
  readonly goToStep = async (index: number): Promise<void> => {
    const { key } = PERMS[index]!;
    this.selectRow(index);
    if (this.isGranted(key)) this.review(key);
    else this.activate(key);
    await this.openPane(key);
  };

  readonly goBack = (): void => {
    this.cancelLeaving();
    this.endEpisode?.();
    this.endEpisode = undefined;
    this.isReviewing = false;
    this.wasSettingsSeen = false;
    this.change({ activeKey: null, bounds: null });
  };

  private async begin(): Promise<void> {
    await this.check();
    this.change({
      isReady: true,
      focusedIdx: Math.max(
        0,
        PERMS.findIndex(({ key }) => !this.isGranted(key)),
      ),
    });
    this.checkLater();
  }

  /** What is taken away again later shows the next time. */
  private checkLater(): void {
    if (PERMS.every(({ key }) => this.isGranted(key))) return;
    this.after(CHECK_MS, async () => {
      await this.check();
      this.checkLater();
    });
  }

  private async check(): Promise<void> {
    const before = this.state.value.perms;
    let perms: PermissionStatus;
    try {
      perms = await this.surroundings.api.check();
    } catch (error) {
      console.error('[PermissionsSetup] check failed:', messageOf(error));
      const unknown = 'not-determined';
      perms = {
        microphone: unknown,
        screenRecording: unknown,
        accessibility: unknown,
        notifications: unknown,
      };
    }
    if (this.isOver) return;
    this.change({ perms });
    this.celebrate(PERMS.map(({ key }) => key).filter((key) => before[key] !== 'granted'));
    this.leaveWhenGranted();
  }

  private celebrate(candidates: NeededPermission[]): void {
    const granted = candidates.filter((key) => this.isGranted(key));
    if (granted.length === 0) return;
    this.change({ justGranted: new Set([...this.state.value.justGranted, ...granted]) });
    this.after(JUST_GRANTED_MS, () => {
      const left = [...this.state.value.justGranted].filter((key) => !granted.includes(key));
      this.change({ justGranted: new Set(left) });
    });
  }

  private leaveWhenGranted(): void {
    const { activeKey } = this.state.value;
    if (activeKey && !this.isReviewing && this.isGranted(activeKey)) this.leaveAfter(GRANTED_MS);
  }

  private leaveAfter(ms: number): void {
    this.cancelLeaving();
    this.cancelLeaving = this.surroundings.clock.after(ms, this.goBack);
  }

  private review(key: NeededPermission): void {
    this.isReviewing = true;
    this.wasSettingsSeen = false;
    this.activate(key);
  }

  private activate(activeKey: NeededPermission): void {
    this.cancelLeaving();
    this.change({ activeKey, isWithoutSettings: false });
    this.endEpisode ??= this.followSettings();
  }

  private async openPane(key: NeededPermission): Promise<void> {
    const answer = await this.surroundings.api.openSettings(key).catch(() => undefined);
    if (answer?.success !== false) return;
    this.goBack();
    this.change({ isWithoutSettings: true });
  }

  /** Moves System Settings to its place, and keeps an eye on where it is. */
  private followSettings(): () => void {
    const { api, clock, viewport } = this.surroundings;
    let isOver = false;
    const look = async () => {
      const bounds = await api.getSettingsBounds().catch(() => null);
      if (isOver) return;
      this.change({ bounds });
      this.leaveWhenClosed(bounds !== null);
      if (!isOver) cancelLook = clock.after(BOUNDS_MS, look);
    };
    const place = () => {
      const { x, y, width, height } = settingsPlace(viewport.size());
      const origin = viewport.origin();
      api.positionSettings(origin.x + x, origin.y + y, width, height).catch(() => {});
    };
    let cancelLook = () => {};
    let cancelPlace = clock.after(FIRST_PLACEMENT_MS, place);
    const stopWatching = viewport.onResize(() => {
      cancelPlace();
      cancelPlace = clock.after(RESIZED_MS, place);
    });
    void look();
    return () => {
      isOver = true;
      cancelLook();
      cancelPlace();
      stopWatching();
    };
  }

  private leaveWhenClosed(isOpen: boolean): void {
    if (!this.isReviewing) return;
    if (isOpen) {
      this.cancelLeaving();
      this.wasSettingsSeen = true;
    } else if (this.wasSettingsSeen) {
      this.wasSettingsSeen = false;
      this.leaveAfter(CLOSED_MS);
    }
  }

  private isGranted(key: NeededPermission): boolean {
    return this.state.value.perms[key] === 'granted';
  }

  private after(ms: number, action: () => void): void {
    this.surroundings.clock.after(ms, () => !this.isOver && action());
  }

  private change(changes: Partial<GuideState>): void {
    this.state.set({ ...this.state.value, ...changes });
  }
}
