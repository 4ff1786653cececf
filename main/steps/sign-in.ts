import { powerMonitor } from 'electron';
import { within } from '../../bridge/shared/within';
import { clearAuthProfileCooldown } from '../agent/gateway/gateway-config';
import { giveAgentTo } from '../agent/give-agent';
import { isAgentOf } from '../agent/persona/agent-owner';
import { initializeBootstrap } from '../agent/persona/persona-files';
import { getAgentWorkspaceDir } from '../agent/state-dir';
import { createApiClient, getApiClient } from '../backend/api-client';
import { getSupabaseConfig, getTindralApiUrl } from '../backend/environment';
import { createAuthService, getAuthService } from '../sign-in/auth-service';

/** How long start-up waits for the network before it goes on without its answer. */
const NETWORK_LIMIT_MS = 3_000;

/** Makes the sign-in service and the backend client, and restores the last sign-in. */
export async function prepareSignIn(): Promise<void> {
  const config = getSupabaseConfig();
  if (!config) {
    console.warn('Supabase credentials not found - Tindral auth will be unavailable');
    return;
  }
  const auth = createAuthService(config.url, config.anonKey);
  createApiClient(getTindralApiUrl());
  console.log('Tindral auth service initialized');
  await within(auth.getSession(), NETWORK_LIMIT_MS);
}

/** Brings the agent's files up to date with the user's profile. */
export async function preparePersonaFiles(): Promise<void> {
  const auth = getAuthService();
  if (!auth) return;
  const write = async () => {
    const user = await auth.getUser();
    const client = getApiClient();
    if (!user || !client) return;
    await giveAgentTo(user);
    console.log('[Bootstrap] Fetching user profile for bootstrap files...');
    const profile = await client.getUserProfileComplete();
    if (!profile.profile?.onboarding_completed) {
      console.log('[Bootstrap] Onboarding not completed, skipping bootstrap generation');
    } else if (isAgentOf(user.id) && initializeBootstrap(getAgentWorkspaceDir(), user, profile)) {
      console.log('[Bootstrap] Bootstrap files generated successfully');
    }
  };
  const guarded = write().catch((error) =>
    console.error('[Bootstrap] Failed to initialize bootstrap files:', error),
  );
  // While the sign-in itself is still held up, the window comes first.
  if (auth.getAccessToken()) await within(guarded, NETWORK_LIMIT_MS);
}

/** A computer that slept wakes with an old token, and the agent with old failures. */
export function refreshOnResume(): void {
  powerMonitor.on('resume', async () => {
    console.log('[PowerMonitor] System resumed — refreshing auth token');
    await getAuthService()?.ensureFreshToken();
    clearAuthProfileCooldown();
  });
}
