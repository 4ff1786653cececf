import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { WhatsApp } from './whatsapp';
import { humanizeError, parseWhatsAppStatus } from './whatsapp-status';

test.each([
  [undefined, { linked: false, phoneNumber: null, lastConnectedAt: null, lastError: null }],
  [{ channels: { whatsapp: { linked: false, configured: true } } }, { linked: false }],
  [{ channels: { whatsapp: { configured: true } } }, { linked: true, connected: false }],
  [{ channelAccounts: { whatsapp: [{ self: { jid: '1@s' } }] } }, { phoneNumber: '1@s' }],
  [
    {
      channels: { whatsapp: { self: { e164: '+1', jid: '1@s' } } },
      channelAccounts: { whatsapp: [{ self: { e164: '+2' } }] },
    },
    { phoneNumber: '+1' },
  ],
])('the status %j is read as %j', (payload, status) => {
  expect(parseWhatsAppStatus(payload)).toMatchObject({ known: true, ...status });
});

const withCode = (statusCode: number) => ({ error: { output: { statusCode } } });

test.each([
  ['', null],
  [withCode(401), 'WhatsApp session expired. Please reconnect.'],
  [
    { output: { payload: { message: 'Connection Failure' } } },
    'WhatsApp session expired. Please reconnect.',
  ],
  [withCode(408), 'WhatsApp connection timed out. Please try again.'],
  [JSON.stringify(withCode(515)), 'WhatsApp is reconnecting...'],
  [{ output: { statusCode: 500, payload: { message: 'Busy' } } }, 'Busy'],
  ['a short text', 'a short text'],
  ['x'.repeat(101), 'Connection error. Please try reconnecting.'],
])('the error %j reads "%s"', (raw, text) => {
  expect(humanizeError(raw)).toBe(text);
});

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

/** An agent whose waits end, one after another, after so many seconds and with or without a link. */
function openWhatsApp(...waits: [seconds: number, connected: boolean][]) {
  const calls: string[] = [];
  const callGatewayMethod = async (method: string) => {
    calls.push(method);
    if (method === 'web.login.start') return { qrDataUrl: 'data:,' };
    if (method !== 'web.login.wait') return {};
    const [seconds, connected] = waits.shift()!;
    await new Promise((resolve) => setTimeout(resolve, seconds * 1000));
    return { connected };
  };
  const whatsapp = new WhatsApp({ isConnected: () => true, callGatewayMethod }, () => {});
  return { whatsapp, calls };
}

test.each([
  [
    [
      [10, false],
      [5, true],
    ],
    true,
    2,
  ],
  [
    [
      [10, false],
      [5, false],
    ],
    false,
    2,
  ],
  [[[60, false]], false, 1],
  [[[10, true]], true, 1],
] as const)('waits %j end with a link: %s, after %i waits', async (waits, connected, count) => {
  const { whatsapp, calls } = openWhatsApp(...(waits as unknown as [number, boolean][]));
  await whatsapp.startLogin();
  const end = whatsapp.waitForLogin();
  await vi.advanceTimersByTimeAsync(70_000);
  expect(await end).toEqual({ success: true, connected });
  expect(calls.filter((method) => method === 'web.login.wait')).toHaveLength(count);
});

test('a login that was begun anew is left alone by the end of the earlier one', async () => {
  const { whatsapp, calls } = openWhatsApp([10, false], [30, true]);
  await whatsapp.startLogin();
  const first = whatsapp.waitForLogin();
  await whatsapp.startLogin();
  const second = whatsapp.waitForLogin();
  await vi.advanceTimersByTimeAsync(40_000);
  expect(await first).toEqual({ success: true, connected: false });
  expect(await second).toEqual({ success: true, connected: true });
  expect(calls.filter((method) => method === 'web.login.start')).toHaveLength(2);
});
