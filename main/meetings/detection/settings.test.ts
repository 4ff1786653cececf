/*
 * Puts config files on the disk and checks what DetectionSettings makes of them and what it writes
 * back.
 */
import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { newFolder } from '../../../bridge/shared/folder-fixture';
import { DetectionSettings } from './settings';

test('only the switches it knows are read and kept', () => {
  const folder = newFolder('detection');
  const file = join(folder, 'config.json');
  // Each instance reads the file only once, so a new one is needed to see a change on disk.
  const open = () => new DetectionSettings(() => file);

  expect(open().loadConfig()).toMatchObject({ enabled: true, dnd: false });
  writeFileSync(file, '{"enabled": "no", "dnd": true, "other": true}');
  const settings = open();
  // Neither the text "no" nor the number 0 is a boolean, so enabled keeps its default.
  expect(settings.saveConfig({ micDetectionEnabled: false, enabled: 0 })).toEqual({
    enabled: true,
    dnd: true,
    micDetectionEnabled: false,
    browserTabDetectionEnabled: true,
    calendarPromptsEnabled: true,
  });
  expect(JSON.parse(readFileSync(file, 'utf8'))).toEqual(settings.loadConfig());
  writeFileSync(file, '{');
  expect(open().loadConfig()).toMatchObject({ enabled: true, dnd: false });
});
