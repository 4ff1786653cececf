/*
 * Checks where the widget opens for each state of its saved position, on a single screen of 1440
 * by 900.
 */
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { app, screen } from 'electron';
import { expect, test, vi } from 'vitest';
import { newFolder } from '../../../bridge/shared/folder-fixture';
import { widgetPlace } from './widget';

// The fallback is the right edge: 1440 - 70 - 12 = 1358 across, and 875 / 2 - 76 = 361.5, rounded
// to 362, down.
test.each([
  ['nothing', { x: 1358, y: 362 }],
  ['{"x": 10, "y": 20}', { x: 10, y: 20 }],
  ['{"x": "10", "y": 20}', { x: 1358, y: 362 }],
  // A screen that has been unplugged: nobody could reach the stop button there.
  ['{"x": 2000, "y": 20}', { x: 1358, y: 362 }],
])('left at %s, the widget opens at %j', (saved, place) => {
  // A new folder for each row, so that "nothing" really finds no file.
  const folder = newFolder('widget');
  app.setPath('userData', folder);
  if (saved !== 'nothing') writeFileSync(join(folder, 'widget-position.json'), saved);
  const display = {
    ...screen.getPrimaryDisplay(),
    bounds: { x: 0, y: 0, width: 1440, height: 900 },
    workAreaSize: { width: 1440, height: 875 },
  };
  vi.spyOn(screen, 'getPrimaryDisplay').mockReturnValue(display);
  vi.spyOn(screen, 'getAllDisplays').mockReturnValue([display]);
  expect(widgetPlace()).toEqual(place);
});
