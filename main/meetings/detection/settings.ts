/*
 * Keeps the detection switches in memory, backed by a JSON file. The first loadConfig lays the
 * file's values over the defaults; saveConfig lays a patch over the result and writes the whole.
 * File and patch both pass through sanitizeConfig.
 */
import { readFileSync } from 'node:fs';
import type { MeetingDetectionConfig } from '../../../bridge/meetings';
import { writeJsonFile } from '../../shell/write-file';

const DEFAULTS: MeetingDetectionConfig = {
  enabled: true,
  dnd: false,
  micDetectionEnabled: true,
  browserTabDetectionEnabled: true,
  calendarPromptsEnabled: true,
};

/** What the user wants to be told of. Read once; a change counts at once, also when it can't be kept. */
export class DetectionSettings {
  private current: MeetingDetectionConfig | undefined;

  constructor(private readonly file: () => string) {}

  loadConfig(): MeetingDetectionConfig {
    this.current ??= { ...DEFAULTS, ...this.read() };
    return this.current;
  }

  saveConfig(patch: unknown): MeetingDetectionConfig {
    this.current = { ...this.loadConfig(), ...sanitizeConfig(patch) };
    try {
      writeJsonFile(this.file(), this.current);
    } catch (error) {
      console.error('[MeetingDetectionConfig] Failed to save:', error);
    }
    return this.current;
  }

  private read(): Partial<MeetingDetectionConfig> {
    try {
      return sanitizeConfig(JSON.parse(readFileSync(this.file(), 'utf8')));
    } catch {
      // A missing or broken file counts as empty, which leaves the defaults.
      return {};
    }
  }
}

function sanitizeConfig(patch: unknown): Partial<MeetingDetectionConfig> {
  // Object turns null and undefined into an empty object, so looking up names in it doesn't throw.
  const given = Object(patch);
  // Goes by the names in DEFAULTS, so a new switch is kept only once it has a default there.
  const names = Object.keys(DEFAULTS).filter((name) => typeof given[name] === 'boolean');
  return Object.fromEntries(names.map((name) => [name, given[name]]));
}
