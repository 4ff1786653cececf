/*
 * Runs the handler that registration gives to a mocked `handle`, and checks which addresses get
 * through to Electron's `openExternal`.
 */
import { shell } from 'electron';
import { expect, test, vi } from 'vitest';
import { handle } from './channels';
import { registerUtilityChannels } from './utility-channels';

vi.mock('./channels', () => ({ handle: vi.fn(), listen: vi.fn() }));

test('the page opens web addresses outside, and no files or programs', async () => {
  const open = vi.spyOn(shell, 'openExternal').mockResolvedValue();
  registerUtilityChannels();
  // 'shell:open-external' is registered last, so the second argument of the last `handle` call is
  // its handler.
  const [, ask] = vi.mocked(handle<'shell:open-external'>).mock.lastCall!;
  for (const url of ['file:///etc/passwd', 'http://a.example/', 'tindral://x', 'calc.exe']) {
    await expect(ask(url), url).rejects.toThrow();
  }
  await ask('https://a.example/');
  expect(open.mock.calls).toEqual([['https://a.example/']]);
});
