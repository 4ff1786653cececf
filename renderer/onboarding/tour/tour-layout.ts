import { type Box, DEMO_TOUR_STEPS, TOUR_SECTIONS, type TourStep } from './tour-steps';

export interface Size {
  width: number;
  height: number;
}

/** How long what the tour tells stays, until it goes on by itself. */
export const AUTO_PROGRESS_MS = 8_000;

const PADDING = 8;
const MARGIN = 16;
const GAP = 14;

/** Brings the step's target into view: where it is, with a little air. Nothing when it isn't displayed. */
export function getTargetRect(target: string | undefined, padding = PADDING): Box | undefined {
  if (!target) return undefined;
  const marked = document.querySelectorAll(`[data-demo-tour="${target}"]`);
  const element = [...marked].find((it) => it.checkVisibility());
  if (!element) return undefined;
  element.scrollIntoView({ block: 'nearest' });
  const { left, top, width, height } = element.getBoundingClientRect();
  return {
    x: left - padding,
    y: top - padding,
    width: width + 2 * padding,
    height: height + 2 * padding,
  };
}

/** Where the card stands: in the middle without a target, else below it, above it or over it. */
export function placeCard(card: Size, target: Box | undefined, view: Size) {
  const within = (place: number, length: number, room: number) =>
    Math.max(MARGIN, Math.min(place, room - length - MARGIN));
  const at = (left: number, top: number) => ({
    left: within(left, card.width, view.width),
    top: within(top, card.height, view.height),
  });
  if (!target) return at((view.width - card.width) / 2, (view.height - card.height) / 2);

  const right = target.x + target.width;
  const bottom = target.y + target.height;
  const centred = {
    left: target.x + (target.width - card.width) / 2,
    top: target.y + (target.height - card.height) / 2,
  };
  const isLarge = target.width > view.width / 2 && target.height > view.height / 2;
  if (isLarge) return at(centred.left, centred.top);
  const isInRail = target.x < 80 && target.width < 120;
  if (isInRail) return at(right + GAP, centred.top);

  const below = view.height - (bottom + GAP);
  const above = target.y - GAP;
  const needed = card.height + MARGIN;
  if (below >= needed) return at(centred.left, bottom + GAP);
  if (above >= needed) return at(centred.left, above - card.height);
  return at(centred.left, above > below ? MARGIN : bottom + GAP);
}

/** How long the view needs to come to rest after it has gone to a step. */
export function settleMs(index: number): number {
  const step = DEMO_TOUR_STEPS[index];
  const before = DEMO_TOUR_STEPS[index - 1];
  const isOtherTab =
    step?.navigateToSkillsTab && step.navigateToSkillsTab !== before?.navigateToSkillsTab;
  if (step?.navigateTo !== before?.navigateTo || isOtherTab) return 500;
  return step?.navigateTo ? 250 : 180;
}

interface SectionProgress {
  section: TourStep['section'];
  state: 'complete' | 'current' | 'ahead';
  /** From 0 to 1. */
  filled: number;
}

export function sectionProgress(index: number): readonly SectionProgress[] {
  return TOUR_SECTIONS.map((section) => {
    const first = DEMO_TOUR_STEPS.findIndex((step) => step.section === section);
    const last = DEMO_TOUR_STEPS.findLastIndex((step) => step.section === section);
    if (index > last) return { section, state: 'complete', filled: 1 };
    if (index < first) return { section, state: 'ahead', filled: 0 };
    const filled = Math.max(0.08, (index - first) / Math.max(last - first, 1));
    return { section, state: 'current', filled };
  });
}
