/*
 * Walks through the permissions page of a Mac in a plain browser, without starting the
 * application. The built page is served locally, and pretendMac stands in for the bridge: it
 * paints the settings window, notes the clicks and reports the permissions back. The page has to
 * be in dist/renderer already, as nothing here builds it.
 */
import { mkdtempSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { chromium } from 'playwright-core';
import { expect, onTestFinished, test } from 'vitest';
import { startLocalServer } from '../main/shell/renderer-server';
import { findChromium } from '../standins/electron/chromium';
import { pretendMac } from './pretended-mac';

test('on a Mac three permissions are given one after the other, each in its pane', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'mac-'));
  const server = await startLocalServer(join(process.cwd(), 'dist/renderer'), join(folder, 'port'));
  const browser = await chromium.launch({ executablePath: findChromium(), args: ['--no-sandbox'] });
  onTestFinished(async () => {
    await browser.close();
    server.close();
  });
  const page = await browser.newPage({ viewport: { width: 1280, height: 800 } });
  // Has to come before goto: the page's own scripts expect to find the bridge when they start.
  await page.addInitScript(pretendMac);
  await page.goto(`http://127.0.0.1:${server.port}/index.html?mode=permissions`);

  const list = page.getByRole('region', { name: 'Permissions' });
  for (const [label, pane] of [
    ['Microphone', 'microphone'],
    ['Screen & Audio', 'screenRecording'],
    ['Accessibility', 'accessibility'],
  ]) {
    await list.getByText(label!).click();
    await page.getByRole('button', { name: `Enable ${label}` }).click();
    // For the microphone a request opens nothing, so this text appears only if the page asks for
    // the settings pane itself.
    await page.getByText(`System Settings: ${pane}`).waitFor();
    await page.getByText('Click inside to interact with System Settings').waitFor();
    // The move lets the page notice the pointer over its hole and let the mouse through. A click
    // before that grants nothing.
    await page.mouse.move(200, 300);
    await page.mouse.click(210, 300);
    await list.getByRole('button', { name: new RegExp(`${label}.*Enabled`) }).waitFor();
  }
  await page.getByRole('button', { name: 'Continue to Tindral' }).click();
  await page.getByRole('button', { name: 'Get started with Tindral' }).click();
  // The pretended bridge sets this title when the page reports that it is done.
  await expect.poll(() => page.title()).toBe('complete');
});
