import { join } from 'node:path';
import { z } from 'zod';
import { readJson, writeJson } from './json-file';

const profilesFile = z.looseObject({
  profiles: z.record(z.string(), z.looseObject({ key: z.string() })),
  usageStats: z
    .record(
      z.string(),
      z.looseObject({ cooldownUntil: z.number().optional(), errorCount: z.number().optional() }),
    )
    .optional(),
});

/** After this many failures in a row a profile rests for a while. */
const ERRORS_BEFORE_COOLDOWN = 3;
const COOLDOWN_MS = 60_000;

const pathIn = (stateDir: string) =>
  join(stateDir, 'agents', 'main', 'agent', 'auth-profiles.json');

function read(stateDir: string) {
  return profilesFile.safeParse(readJson(pathIn(stateDir))).data;
}

/** The key to call the model with. Throws while the profile rests after failures. */
export function keyOf(stateDir: string, profile: string): string {
  const file = read(stateDir);
  const key = file?.profiles[profile]?.key;
  if (!key) throw new Error('No model is connected: sign in, or add your own key in Settings.');
  if ((file.usageStats?.[profile]?.cooldownUntil ?? 0) > Date.now())
    throw new Error(`The model profile ${profile} is in cooldown after repeated failures.`);
  return key;
}

/** Notes how a call went. The application clears these notes once it has mended the cause. */
export function noteUse(stateDir: string, profile: string, succeeded: boolean): void {
  const file = read(stateDir);
  if (!file?.profiles[profile]) return;
  const stats = file.usageStats?.[profile];
  if (succeeded && !stats?.errorCount && !stats?.cooldownUntil) return;
  const errorCount = succeeded ? 0 : (stats?.errorCount ?? 0) + 1;
  const { cooldownUntil: _, ...others } = stats ?? {};
  const resting = errorCount >= ERRORS_BEFORE_COOLDOWN;
  file.usageStats = {
    ...file.usageStats,
    [profile]: {
      ...others,
      errorCount,
      ...(resting && { cooldownUntil: Date.now() + COOLDOWN_MS }),
    },
  };
  writeJson(pathIn(stateDir), file);
}
