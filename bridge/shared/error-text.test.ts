import { afterEach, expect, test, vi } from 'vitest';
import { consoleText, RecentErrors, sanitizeErrorMessage } from './error-text';

const jwt = 'eyJhbGciOiJIUzI1NiJ9.eyJzdWIiOiJ1MSJ9.c2lnbmF0dXJl';

test.each([
  ['no such file /home/ada/work/plan.txt', 'no such file <path>/plan.txt'],
  ['in /etc/hosts', 'in /etc/hosts'],
  ['C:\\Users\\ada\\plan.txt', '<path>\\plan.txt'],
  ['C:\\ada\\plan.txt', 'C:\\ada\\plan.txt'],
  ['with bearer abc.def refused', 'with Bearer <redacted> refused'],
  ['password-1234567 password-12345678', 'password-1234567 <redacted>'],
  ['on the keyboard', 'on the keyboard'],
  ['GET https://a.example/b/c?q=Jane', 'GET https:/<path>/c?<redacted>'],
  ['(at b?page=2) again', '(at b?<redacted>) again'],
  ['invalid x-api-key sk-ant-api03-Ab_c-dE', 'invalid x-api-key <redacted>'],
  [`{"access":"${jwt}"}`, '{"access":"<redacted>"}'],
])('%s becomes %s', (text, scrubbed) => {
  expect(sanitizeErrorMessage(text)).toBe(scrubbed);
  expect(sanitizeErrorMessage(scrubbed)).toBe(scrubbed);
});

afterEach(() => void vi.useRealTimers());

test('an error that repeats itself counts once every five seconds, and few are remembered', () => {
  vi.useFakeTimers();
  const recent = new RecentErrors();
  const same = 'x'.repeat(200);
  const admitted = Array.from({ length: 11 }, (_, second) => {
    vi.setSystemTime(second * 1000);
    return recent.admit(`${same}${second}`);
  });
  expect(admitted.flatMap((isNew, second) => (isNew ? [second] : []))).toEqual([0, 5, 10]);

  for (let count = 0; count < 250; count++) recent.admit(`burst ${count}`);
  expect(recent.admit('burst 249')).toBe(false);
  expect(recent.admit('burst 0')).toBe(true);
});

test('whatever is written to the console has a text', () => {
  const circle: Record<string, unknown> = {};
  circle.self = circle;
  expect(consoleText(['failed:', { code: 7 }, undefined, circle])).toBe(
    'failed: {"code":7} undefined [object Object]',
  );
  expect(consoleText(['x'.repeat(6000)])).toHaveLength(5000);
});
