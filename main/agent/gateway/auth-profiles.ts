import { existsSync, statSync } from 'node:fs';
import { join } from 'node:path';
import { isObject, type JsonObject } from '../../../bridge/shared/json';
import { writeJsonFile } from '../../shell/write-file';
import { getTindralStateDir } from '../state-dir';
import { editJsonFile } from '../state-file';

/** The provider's name in the gateway's settings. */
export const PROVIDER = 'tindral';
const PROFILE = `${PROVIDER}:default`;
const PRIVATE = { mode: 0o600 };

/** Tells the gateway the key it sends with its model calls: the proxy's secret or the user's own. */
export function writeTindralAuthProfile(stateDir: string, key: string): void {
  const content = {
    version: 1,
    profiles: { [PROFILE]: { type: 'api_key', provider: PROVIDER, key } },
  };
  writeJsonFile(authProfilesPath(stateDir), content, PRIVATE);
}

/** Takes a model key of the user's own out of the file. A proxy's secret, dead or alive, may stay. */
export function removeOwnKeyProfile(stateDir: string): void {
  editJsonFile(
    authProfilesPath(stateDir),
    ({ profiles }) => {
      const profile = isObject(profiles) && profiles[PROFILE];
      if (!isObject(profile) || String(profile.key).startsWith('proxy:')) return;
      delete (profiles as JsonObject)[PROFILE];
    },
    PRIVATE,
  );
}

/**
 * Lets the gateway call the model again at once after failures that are dealt with (a fresh sign-in,
 * a computer that slept). Returns whether there was anything to clear.
 */
export function clearAuthProfileCooldown(stateDir = getTindralStateDir()): boolean {
  try {
    const cleared = editJsonFile(
      authProfilesPath(stateDir),
      ({ usageStats }) => {
        if (!isObject(usageStats)) return;
        for (const usage of Object.values(usageStats)) {
          if (!isObject(usage)) continue;
          const { cooldownUntil, errorCount } = usage;
          const coolingDown = typeof cooldownUntil === 'number' && cooldownUntil > Date.now();
          if (!coolingDown && !(typeof errorCount === 'number' && errorCount > 0)) continue;
          usage.errorCount = 0;
          delete usage.cooldownUntil;
        }
      },
      PRIVATE,
    );
    if (cleared) console.log('[AuthCooldown] Cleared cooldown from auth-profiles.json');
    return cleared;
  } catch {
    return false;
  }
}

/** Drops the list of skills that each session remembers, so that it works with those of today. */
export function clearSkillsSnapshot(stateDir: string): void {
  const path = join(stateDir, 'agents', 'main', 'sessions', 'sessions.json');
  try {
    if (!existsSync(path)) return;
    const cleared = editJsonFile(
      path,
      (sessions) => {
        for (const session of Object.values(sessions)) {
          if (isObject(session)) delete session.skillsSnapshot;
        }
      },
      { mode: statSync(path).mode & 0o777 },
    );
    if (cleared) console.log('Cleared stale skillsSnapshot from sessions.json');
  } catch {
    // The gateway then works from the older lists until it makes new ones.
  }
}

function authProfilesPath(stateDir: string): string {
  return join(stateDir, 'agents', 'main', 'agent', 'auth-profiles.json');
}
