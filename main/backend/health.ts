import { messageOf } from '../../bridge/shared/message-of';

const LIMIT_MS = 15_000;

/** Whether the backend says of itself that it is well. Needs no sign-in and never fails. */
export async function checkBackendHealth(baseUrl: string): Promise<boolean> {
  const start = Date.now();
  const elapsed = () => `${Date.now() - start}ms`;
  try {
    const response = await fetch(`${baseUrl}/health/`, {
      signal: AbortSignal.timeout(LIMIT_MS),
    });
    if (!response.ok) {
      console.warn(`[HealthCheck] unhealthy: ${response.status} (${elapsed()})`);
      return false;
    }
    const body = (await response.json()) as { data?: { status?: unknown }; status?: unknown };
    const healthy = (body?.data ?? body)?.status === 'healthy';
    console.log(`[HealthCheck] ${healthy ? 'healthy' : 'unhealthy'} (${elapsed()})`);
    return healthy;
  } catch (error) {
    console.warn(`[HealthCheck] failed (${elapsed()}): ${messageOf(error)}`);
    return false;
  }
}
