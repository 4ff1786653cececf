/*
 * Checks the practice WhatsApp channel through several instances over one state folder, so that
 * what one instance writes is what the next one reads, as after a restart.
 */
import { beforeEach, expect, test } from 'vitest';
import { newFolder } from '../../bridge/shared/folder-fixture';
import { parseWhatsAppStatus } from '../../main/connections/whatsapp-status';
import type { Faults } from './faults';
import { WhatsApp } from './whatsapp';

let stateDir: string;
beforeEach(() => {
  stateDir = newFolder('whatsapp');
});

/**
 * The 1 ms delay replaces the five seconds of normal use; `faults` is spread after it, so a test's
 * own delay wins.
 */
const open = (faults: Faults = {}, print: (text: string) => void = () => {}) =>
  new WhatsApp(stateDir, { whatsappLinksAfterMs: 1, ...faults }, print);

test('a phone stays linked until it is logged out, whatever restarts between', async () => {
  const printed: string[] = [];
  const first = open({}, (text) => printed.push(text));
  expect(first.startLogin(false).qrDataUrl).toMatch(/^data:image/);
  expect(printed).toEqual([]);
  expect(await first.waitForLogin(1000)).toEqual({ connected: true });
  expect(parseWhatsAppStatus(open().status())).toMatchObject({
    linked: true,
    connected: true,
    phoneNumber: expect.stringContaining('practice'),
  });
  // Another instance logs out here, and `first` still holds its link in memory, so the status is
  // read from a newly opened one.
  open().logout();
  expect(parseWhatsAppStatus(open().status())).toMatchObject({ linked: false, phoneNumber: null });
});

test('a wait ends without a link when it is cut short, runs out or has a newer code beside it', async () => {
  const cut = open({ whatsappCutsShort: true });
  cut.startLogin(false);
  expect(await cut.waitForLogin(1000)).toMatchObject({ connected: false });
  // The cut strikes once per instance, so the second try has to be made on `cut` itself.
  cut.startLogin(false);
  expect(await cut.waitForLogin(1000)).toEqual({ connected: true });

  const never = open({ whatsappNeverLinks: true });
  never.startLogin(false);
  expect(await never.waitForLogin(1)).toEqual({ connected: false });

  const twice = open({ whatsappLinksAfterMs: 20 });
  twice.startLogin(false);
  // The call runs up to its sleep before it returns, so it already holds the first code when the
  // next line replaces it.
  const overtaken = twice.waitForLogin(1000);
  twice.startLogin(false);
  expect(await overtaken).toEqual({ connected: false });
});
