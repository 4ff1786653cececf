import { existsSync, readdirSync, readFileSync, statSync } from 'node:fs';
import { join } from 'node:path';
import { chromium, type Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { freePort } from '../scripts/run-app.mjs';
import { findChromium } from '../standins/electron/chromium';
import { withUser } from './user';

const user = withUser();
const chatIsOpen = () => user.page.getByRole('navigation', { name: 'Main' }).waitFor();

test('a wrong password is told; the right one opens the chat and lasts over a restart', async () => {
  await user.open();
  await user.signIn('demo@tindral.local', 'not-the-password');
  await user.page.getByText('Invalid email or password').waitFor();
  await user.signIn();
  await chatIsOpen();

  await user.quit();
  await user.open();
  await chatIsOpen();
});

test('the token is in no log, in no file in the clear, and not in the page', async () => {
  const inPage = await user.page.evaluate(
    () => document.documentElement.outerHTML + JSON.stringify({ ...localStorage }),
  );
  const log = user.application.log();
  // The browser writes and deletes until it ends.
  await user.quit();
  const places = [
    ['page', inPage],
    ['log', log],
    ...filesBelow(user.home)
      .filter((file) => !file.startsWith(join(user.home, 'services')))
      .map((file) => [file, readFileSync(file, 'latin1')] as const),
  ] as const;
  // Every signed web token begins so; the anonymous key is one too, but a public one.
  const token = /eyJ[\w-]{10,}\.eyJ[\w-]{10,}\.[\w-]{10,}/g;
  const { anonKey } = user.services.addresses;
  const leaks = places.filter(([, text]) => text.match(token)?.some((found) => found !== anonKey));
  expect(leaks.map(([place]) => place)).toEqual([]);
  expect(places.length).toBeGreaterThan(10);
});

test('without a network nobody is signed out, and the window recovers by itself', async () => {
  const { port } = user.services;
  await user.services.stop();
  await user.open();
  await user.page
    .getByText(/can.t reach|no connection|offline/i)
    .first()
    .waitFor();

  const { runServices } = await import('../scripts/run-app.mjs');
  user.services = await runServices({ home: user.home, port });
  await chatIsOpen();
});

test('a new account is confirmed with the code that was sent', async () => {
  await user.signOut();
  const { page } = user;
  await page.getByRole('button', { name: 'Sign up free' }).click();
  await page.getByPlaceholder('First name').fill('Ada');
  await page.getByPlaceholder('Work email').fill('ada@example.com');
  await page.getByPlaceholder('Create password (8+ characters)').fill('correct horse');
  await page.getByRole('button', { name: 'Create account' }).click();
  await page.getByText('Verify your email').waitFor();

  const code = () => /\b(\d{6})\b/.exec(user.services.lines.join('\n'))?.[1];
  await expect.poll(code).toBeDefined();
  await page.getByPlaceholder('000000').fill(code()!);
  await page.getByRole('button', { name: 'Verify' }).click();
  await page.getByPlaceholder('000000').waitFor({ state: 'detached' });
  expect(await page.evaluate(() => window.api.auth.getUser())).toMatchObject({
    user: { email: 'ada@example.com', firstName: 'Ada' },
  });
});

test('Google sign-in goes through the system browser and back', async () => {
  const opened = join(user.home, 'opened-outside');
  await user.quit();
  await user.open({
    TINDRAL_OPEN_EXTERNAL_LOG: opened,
    TINDRAL_CALLBACK_PORT: String(await freePort()),
  });
  await user.signOut();
  const button = user.page.getByRole('button', { name: 'Continue with Google' });
  const addresses = () =>
    existsSync(opened) ? readFileSync(opened, 'utf8').trim().split('\n') : [];

  await button.click();
  await expect.poll(() => addresses().length).toBe(1);
  await user.page.getByRole('button', { name: 'Cancel' }).click();
  await button.click();
  await expect.poll(() => addresses().length).toBe(2);

  await inSystemBrowser(addresses()[1]!, async (page) => {
    await page.getByRole('button', { name: 'demo@tindral.local' }).click();
    await page.getByText('Sign in successful!').waitFor();
  });
  await chatIsOpen();
});

async function inSystemBrowser(address: string, act: (page: Page) => Promise<void>) {
  const browser = await chromium.launch({ executablePath: findChromium() });
  try {
    const page = await browser.newPage();
    await page.goto(address);
    await act(page);
  } finally {
    await browser.close();
  }
}

function filesBelow(folder: string): string[] {
  return readdirSync(folder, { recursive: true, encoding: 'utf8' })
    .map((name) => join(folder, name))
    .filter((file) => statSync(file, { throwIfNoEntry: false })?.isFile());
}
