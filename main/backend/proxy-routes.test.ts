import { expect, onTestFinished, test, vi } from 'vitest';
import * as authService from '../sign-in/auth-service';
import { createApiClient, TindralApiClient } from './api-client';
import { proxyApiRequest } from './proxy-channel';
import { buildSafePath, isRouteAllowed } from './proxy-routes';

const uuid = '0b6f0f0e-1c2d-4e3f-8a9b-0c1d2e3f4a5b';

test.each([
  ['get', '/campaigns'],
  ['GET', '/campaigns/'],
  ['GET', '/campaigns?limit=5'],
  ['GET', '/campaigns/abc?x=1'],
  ['GET', '/accounts/entities/counts'],
  ['GET', '/accounts/search?q=c%23%20..%2F%0A&type=person'],
  ['POST', '/linkedin/auth/verify-code'],
  ['GET', `/lead-tables-v2/${uuid.toUpperCase()}`],
  ['POST', `/LEAD-tables/${uuid}/columns`],
  ['DELETE', '/user-network/connections'],
  ['DELETE', '/user-network/connections/7'],
])('%s %s reaches the backend', (method, path) => {
  expect(isRouteAllowed(method, path)).toBe(true);
});

test.each([
  ['GET', '/gmail/connections/'],
  ['GET', '/gmail/connections?x=1'],
  ['GET', '/Campaigns'],
  ['PUT', '/campaigns'],
  ['GET', `/lead-tables-v2/${uuid.slice(1)}`],
  ['POST', '/user-network/import'],
  ['GET', '/social-signals/events'],
  ['GET', '/x/campaigns'],
  // These match a row, but lead somewhere else once the address is resolved.
  ['DELETE', '/campaigns/abc/recipients/..'],
  ['DELETE', '/campaigns/abc/recipients/%2e%2E'],
  ['DELETE', '/campaigns/abc/recipients/.%2e?x=1'],
  ['DELETE', '/campaigns/abc/recipients/..\\..'],
  ['DELETE', '/campaigns/abc%2Frecipients'],
  ['DELETE', '/campaigns/..%5Cabc'],
  ['DELETE', '/campaigns/abc#'],
  ['DELETE', '/campaigns/.\t.'],
  ['DELETE', '/campaigns/%0A'],
  ['DELETE', '/campaigns/%'],
])('%s %s is refused', (method, path) => {
  expect(isRouteAllowed(method, path)).toBe(false);
});

test('the page reaches nothing else, whatever it asks for', async () => {
  createApiClient('http://backend.example');
  const request = vi.spyOn(TindralApiClient.prototype, 'request');
  request.mockResolvedValue('data');
  expect(await proxyApiRequest('GET', '/campaigns')).toEqual({ success: true, data: 'data' });
  expect(await proxyApiRequest('GET', '/admin')).toMatchObject({ success: false });
  expect(request).toHaveBeenCalledOnce();
});

test('what is asked again before its answer is done once for each user, a change of mind apart', async () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  createApiClient('http://backend.example');
  const answers: ((data: never) => void)[] = [];
  const request = vi
    .spyOn(TindralApiClient.prototype, 'request')
    .mockImplementation(() => new Promise<never>((resolve) => answers.push(resolve)));
  const sent = async (...asked: Parameters<typeof proxyApiRequest>) => {
    request.mockClear();
    void proxyApiRequest(...asked);
    return request.mock.calls.length;
  };
  const userId = vi.fn(() => 'ada');
  vi.spyOn(authService, 'getAuthService').mockReturnValue({ getUserId: userId } as never);
  const body = { name: 'Spring' };
  const first = proxyApiRequest('POST', '/campaigns/', body);
  const second = proxyApiRequest('post', '/campaigns/', { ...body });
  expect(await sent('POST', '/campaigns/', { name: 'Autumn' })).toBe(1);
  expect(await sent('POST', '/email-templates/', body)).toBe(1);
  for (const [method, path] of [
    ['PATCH', '/campaigns/c'],
    ['POST', '/campaigns/c/pause'],
    ['POST', '/campaigns/c/resume'],
    ['POST', '/gmail/set-primary-email?gmail_token_id=1'],
  ] as const) {
    expect([await sent(method, path), await sent(method, path)]).toEqual([1, 1]);
  }
  expect([await sent('DELETE', '/campaigns/c'), await sent('DELETE', '/campaigns/c')]).toEqual([
    1, 0,
  ]);
  userId.mockReturnValue('ben');
  expect(await sent('POST', '/campaigns/', body)).toBe(1);
  userId.mockReturnValue('ada');
  answers[0]!('made' as never);
  expect(await Promise.all([first, second])).toEqual(
    Array(2).fill({ success: true, data: 'made' }),
  );
  expect(await sent('POST', '/campaigns/', body)).toBe(1);
  expect(await sent('POST', '/campaigns/', body)).toBe(0);
  vi.advanceTimersByTime(60_000);
  expect(await sent('POST', '/campaigns/', body)).toBe(1);
});

test('log lines carry no identifiers', () => {
  expect(buildSafePath(`/campaigns/${uuid}/recipients/${uuid}?status=sent`)).toBe(
    '/campaigns/:id/recipients/:id?status=sent',
  );
});
