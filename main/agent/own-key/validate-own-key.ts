export const KEY_PREFIX = 'sk-ant-';

type Verdict = { valid: true } | { valid: false; error: string };

/** Asks Anthropic whether it takes a key. Never rejects. */
export async function validateOwnKey(key: string, baseUrl: string): Promise<Verdict> {
  if (!key.startsWith(KEY_PREFIX)) {
    return { valid: false, error: `Key must start with ${KEY_PREFIX}` };
  }
  try {
    const response = await fetch(`${baseUrl}/v1/models`, {
      headers: { 'x-api-key': key, 'anthropic-version': '2023-06-01' },
      signal: AbortSignal.timeout(20_000),
    });
    if (response.ok) return { valid: true };
    const reply = await response.json().catch(() => null);
    return { valid: false, error: reply?.error?.message || `HTTP ${response.status}` };
  } catch (error) {
    return { valid: false, error: `Connection failed: ${(error as Error).message}` };
  }
}
