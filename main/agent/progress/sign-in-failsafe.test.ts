/*
 * Checks which texts make the failsafe renew the sign-in, and that its cooldown holds back a
 * repeated renewal.
 */
import { expect, test, vi } from 'vitest';
import { SignInFailsafe } from './sign-in-failsafe';

test.each([
  ['HTTP 401', true],
  ['{"error":"Expired token"}', true],
  ['403: this is forbidden', true],
  ['403\nforbidden', false],
  ['Page 401 of the report', false],
  [undefined, false],
])('%j refreshes the sign-in: %s', async (output, refreshes) => {
  const refresh = vi.fn(async () => {});
  await new SignInFailsafe(refresh).handlePossibleAuthFailure(output);
  expect(refresh).toHaveBeenCalledTimes(refreshes ? 1 : 0);
});

test('two refusals within ten seconds refresh it once', async () => {
  vi.useFakeTimers();
  const refresh = vi.fn(async () => {});
  const failsafe = new SignInFailsafe(refresh);
  // The calls fall at 0, 5 and 11 seconds: the first refreshes, the second is within ten seconds
  // of it, the third is past them.
  for (const wait of [5_000, 6_000, 0]) {
    await failsafe.handlePossibleAuthFailure('HTTP 401');
    vi.advanceTimersByTime(wait);
  }
  expect(refresh).toHaveBeenCalledTimes(2);
  vi.useRealTimers();
});
