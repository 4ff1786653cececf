import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { WhatsAppLogin } from './whatsapp-login';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

function open() {
  const waits: ((answer: { success: true; connected: boolean }) => void)[] = [];
  const phases: string[] = [];
  const onLinked = vi.fn();
  const loginStart = vi.fn().mockResolvedValue({ success: true, qrDataUrl: 'data:,' });
  const loginWait = () =>
    new Promise<{ success: true; connected: boolean }>((end) => waits.push(end));
  const login = new WhatsAppLogin(
    { loginStart, loginWait },
    ({ name }) => phases.push(name),
    onLinked,
  );
  const scan = async (attempt: number, connected: boolean) => {
    waits[attempt]!({ success: true, connected });
    await vi.advanceTimersByTimeAsync(0);
  };
  return { login, phases, onLinked, loginStart, scan };
}

test('a scanned code links the phone, and the window closes after a moment', async () => {
  const { login, phases, onLinked, scan } = open();
  void login.start();
  await vi.advanceTimersByTimeAsync(0);
  await scan(0, true);
  expect(phases).toEqual(['starting', 'awaiting-scan', 'connected']);
  expect(onLinked).toHaveBeenCalledOnce();
  await vi.advanceTimersByTimeAsync(1_500);
  expect(phases.at(-1)).toBe('idle');
});

test('what an abandoned attempt hears does not touch the next one', async () => {
  const { login, phases, scan } = open();
  void login.start();
  await vi.advanceTimersByTimeAsync(0);
  login.cancel();
  void login.start();
  await vi.advanceTimersByTimeAsync(0);
  await scan(0, false);
  expect(phases.at(-1)).toBe('awaiting-scan');
  await scan(1, false);
  expect(phases.at(-1)).toBe('qr-expired');
});

test('a start that fails says why', async () => {
  const { login, phases, loginStart } = open();
  loginStart.mockRejectedValue(new Error('No answer'));
  await login.start();
  expect(phases).toEqual(['starting', 'error']);
});
