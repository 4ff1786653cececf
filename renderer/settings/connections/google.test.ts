// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest';
import { fakeBridge, fakeEvent } from '../../app/page-fixture';
import { type GoogleAccount, withPrimary } from './google-accounts';
import { startConsent } from './use-google-consent';

const account = (id: string, more: Partial<GoogleAccount> = {}): GoogleAccount => ({
  id,
  email: `${id}@example.com`,
  isExpired: false,
  needsRefresh: false,
  isPrimary: false,
  canSend: true,
  ...more,
});
const primary = { isPrimary: true };
const lapsed = { isExpired: true };

test.each([
  ['the one that the backend names', [account('a'), account('b', primary)], [], 'b'],
  ['the one of before', [account('a'), account('b')], [account('b', primary)], 'b'],
  [
    'the first that works, when that of before has lapsed',
    [account('a', { needsRefresh: true }), account('b', lapsed), account('c')],
    [account('b', primary)],
    'c',
  ],
  ['the first, when none works', [account('a', lapsed), account('b', lapsed)], [], 'a'],
])('the primary account is %s', (_which, accounts, shown, id) => {
  const primaries = withPrimary(accounts, shown).filter(({ isPrimary }) => isPrimary);
  expect(primaries.map((one) => one.id)).toEqual([id]);
});

test('a consent ends once: by its first event, or because no window opened', async () => {
  const success = fakeEvent<void>();
  const cancelled = fakeEvent<void>();
  const connect = vi.fn().mockResolvedValue({ success: true });
  fakeBridge({
    gmail: {
      connect,
      onOAuthSuccess: success.subscribe,
      onOAuthCancelled: cancelled.subscribe,
      onOAuthError: fakeEvent<string>().subscribe,
    },
  });
  const onEnd = vi.fn();
  startConsent('gmail', onEnd);
  await connect.mock.results[0]!.value;
  expect(onEnd).not.toHaveBeenCalled();
  success.send();
  cancelled.send();
  expect(onEnd.mock.calls).toEqual([[{ kind: 'connected' }]]);

  connect.mockResolvedValue({ success: false, error: 'API client not initialized' });
  const error = await new Promise((end) => startConsent('gmail', end));
  expect(error).toEqual({ kind: 'failed', error: 'API client not initialized' });

  connect.mockReturnValue(new Promise(() => {}));
  const stop = startConsent('gmail', onEnd);
  stop();
  success.send();
  expect(onEnd).toHaveBeenCalledOnce();
});
