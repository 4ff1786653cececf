import type { Clock } from '../../../bridge/shared/clock';
import { isSafeMeetLink } from '../../../bridge/shared/meet-links';

/** A meeting that a card offers to record. */
export interface OverlayRequest {
  title: string;
  subtitle: string;
  appId: string;
  /** Of the calendar. */
  eventId?: string;
  meetLink?: string;
}

export interface OverlayWindow {
  close: () => void;
}

interface Deps {
  clock: Clock;
  userId: () => string | null;
  open: (request: OverlayRequest, onClosed: () => void) => OverlayWindow;
  openLink: (link: string) => void;
  onRecord: (request: OverlayRequest) => void;
  onDismiss: (request: OverlayRequest) => void;
  /** Hears that the user let the card go by. */
  onTimeout: (request: OverlayRequest) => void;
}

export const AUTO_DISMISS_MS = 30_000;
const SUPPRESS_AFTER_ACTION_MS = 60_000;

/** The card on the screen that tells of a meeting. There is one at most, and none right after an answer. */
export class DetectionOverlay {
  private card: { request: OverlayRequest; window: OverlayWindow; userId: string } | undefined;
  private suppressUntil = 0;
  private cancelTimeout = () => {};

  constructor(private readonly deps: Deps) {}

  readonly show = (request: OverlayRequest): void => {
    const { clock, open, onTimeout } = this.deps;
    const userId = this.deps.userId();
    // Without a user there is nobody to record for.
    if (!userId || clock.now() < this.suppressUntil) return;
    this.hide();
    const shown = isSafeMeetLink(request.meetLink) ? request : { ...request, meetLink: undefined };
    const window = open(shown, () => {
      if (this.card?.window === window) this.hide();
    });
    this.card = { request: shown, window, userId };
    this.cancelTimeout = clock.after(AUTO_DISMISS_MS, () => {
      this.hide();
      onTimeout(shown);
    });
  };

  hide(): void {
    this.cancelTimeout();
    const { card } = this;
    this.card = undefined;
    card?.window.close();
  }

  join(): void {
    const link = this.ownCard()?.request.meetLink;
    if (link) this.deps.openLink(link);
  }

  record(): void {
    this.answer(this.deps.onRecord);
  }

  dismiss(): void {
    this.answer(this.deps.onDismiss);
  }

  private answer(react: (request: OverlayRequest) => void): void {
    const card = this.ownCard();
    this.hide();
    if (!card) return;
    this.suppressUntil = this.deps.clock.now() + SUPPRESS_AFTER_ACTION_MS;
    react(card.request);
  }

  /** The card, unless its user has signed out meanwhile. */
  private ownCard() {
    return this.card?.userId === this.deps.userId() ? this.card : undefined;
  }
}
