import type { SettingsWindowBounds } from '../../../bridge/permissions';

export type Box = SettingsWindowBounds;
export interface Size {
  width: number;
  height: number;
}
export interface Point {
  x: number;
  y: number;
}

/** What the window's reported height has more than there is to see. */
const SHADOW = { top: 0, right: 0, bottom: 34, left: 0 };

const limit = (value: number, least: number, most: number) =>
  Math.max(least, Math.min(value, most));

/** The hole for System Settings, in a page that begins at `origin` on the screen. */
export function cutoutOf(bounds: Box, origin: Point): Box {
  return {
    x: bounds.x - origin.x + SHADOW.left,
    y: bounds.y - origin.y + SHADOW.top,
    width: bounds.width - SHADOW.left - SHADOW.right,
    height: bounds.height - SHADOW.top - SHADOW.bottom,
  };
}

/** Where System Settings is to stand in a page of that size: on the left, with room beside it. */
export function settingsPlace({ width, height }: Size): Box {
  const panel = limit(width * 0.28, 280, 380);
  const settings = {
    width: Math.round(limit(width - panel - 24 - 80, 480, 660)),
    height: limit(height - 200, 400, 560),
  };
  return { x: 40, y: Math.max(60, Math.round((height - settings.height) / 2)), ...settings };
}

const GAP = 20;
const MARGIN = 16;
const LEAST_PANEL = 240;

interface PanelPlace {
  left: number;
  top: number;
  width: number;
  /** Missing below the hole, where the panel is as high as its text. */
  height?: number;
}

/** Where the explanation stands: beside the hole where it fits, else below. */
export function panelPlace(hole: Box, { width }: Size): PanelPlace {
  const ideal = limit(width * 0.26, 260, 360);
  const right = width - (hole.x + hole.width) - GAP - MARGIN;
  const left = hole.x - GAP - MARGIN;
  const rightEdge = hole.x + hole.width + GAP;
  const beside = (at: number, panel: number): PanelPlace => ({
    left: limit(at, MARGIN, Math.max(MARGIN, width - panel - MARGIN)),
    top: hole.y,
    width: panel,
    height: hole.height,
  });
  if (right >= ideal) return beside(rightEdge, ideal);
  if (left >= ideal) return beside(hole.x - ideal - GAP, ideal);
  if (right >= LEAST_PANEL && right >= left) return beside(rightEdge, right);
  if (left >= LEAST_PANEL) return beside(MARGIN, left);
  const below = Math.min(ideal, width - 2 * MARGIN);
  return {
    left: Math.round((width - below) / 2),
    top: hole.y + hole.height + GAP,
    width: below,
  };
}

export function isInside(hole: Box, { x, y }: Point): boolean {
  return x >= hole.x && x <= hole.x + hole.width && y >= hole.y && y <= hole.y + hole.height;
}
