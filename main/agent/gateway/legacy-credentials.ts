import { existsSync, readFileSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { writeJsonFile } from '../../shell/write-file';
import { getAgentWorkspaceDir } from '../state-dir';

const PROFILE = 'tindral:default';

/** Removes sign-in tokens that earlier versions left in the agent's files. */
export function migrateLegacyGatewayAuth(workspace = getAgentWorkspaceDir()): void {
  try {
    const tokenFile = join(workspace, 'token');
    if (existsSync(tokenFile)) {
      rmSync(tokenFile);
      console.log('[migration] Deleted stale token file');
    }
    const profilesFile = join(workspace, 'auth-profiles.json');
    if (existsSync(profilesFile)) cleanProfiles(profilesFile);
  } catch (error) {
    console.warn('[migration] Legacy auth cleanup failed (non-fatal):', error);
  }
}

function cleanProfiles(file: string): void {
  const content = JSON.parse(readFileSync(file, 'utf8'));
  if (typeof content !== 'object' || content === null || Array.isArray(content)) {
    throw new Error('auth-profiles.json is not an object');
  }
  const profile = content.profiles?.[PROFILE];
  const holdsToken = typeof profile?.key === 'string' && profile.key.startsWith('eyJ');
  const hasUsage = content.usageStats?.[PROFILE] !== undefined;
  if (!holdsToken && !hasUsage) return;

  if (holdsToken) profile.key = 'proxy:migrated';
  if (hasUsage) delete content.usageStats[PROFILE];
  writeJsonFile(file, content, { mode: 0o600 });
  console.log('[migration] Cleaned stale JWT / cooldown from auth-profiles.json');
}
