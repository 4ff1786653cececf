/*
 * Runs one application for all tests, signed in once, and checks it with axe and with the
 * keyboard. The axe script is put into the page at the start and stays there while the tests go
 * from screen to screen by clicks and keys. Each test begins on the screen, and in the theme, that
 * the one before it left.
 */
import { readFileSync } from 'node:fs';
import { createRequire } from 'node:module';
import type * as Axe from 'axe-core';
import { beforeAll, expect, test } from 'vitest';
import { withUser } from './user';

const user = withUser();
/**
 * Read as text, since the page can't import Node modules. An ES module has no `require` of its
 * own, so one is made to find the file.
 */
const axe = readFileSync(createRequire(import.meta.url).resolve('axe-core/axe.min.js'), 'utf8');

beforeAll(async () => {
  await user.open();
  await user.signIn();
  // Colours are there at once, not on their way from one theme to the other.
  await user.page.emulateMedia({ reducedMotion: 'reduce' });
  // Comes after the sign-in because a page that loads anew loses what was evaluated in it.
  await user.page.evaluate(axe);
});

/** What keeps somebody from reading or using the screen. */
const findFaults = () =>
  user.page.evaluate(async () => {
    // This function runs inside the page, where the test's variables don't exist: `axe` here is
    // the global that the script has set, not the text above.
    const { axe } = window as unknown as { axe: typeof Axe };
    const { violations } = await axe.run({
      runOnly: ['wcag2a', 'wcag2aa', 'wcag21a', 'wcag21aa'],
      rules: {
        // The browser itself lets the keyboard into whatever scrolls.
        'scrollable-region-focusable': { enabled: false },
        // A row is named by its title; the rest of its text is its description.
        'label-content-name-mismatch': { enabled: false },
      },
      resultTypes: ['violations'],
    });
    // Lesser impacts pass. One entry for each element, with rule, markup and first message, lets a
    // failed comparison with `[]` show what to mend.
    return violations
      .filter(({ impact }) => impact === 'serious' || impact === 'critical')
      .flatMap(({ id, nodes }) => nodes.map(({ html, any }) => [id, html, any[0]?.message]));
  });

test('the unfolded rail takes its clicks, which would move the window by the header below', async () => {
  const { page } = user;
  const rail = page.getByRole('navigation', { name: 'Main' });
  await rail.getByRole('button', { name: 'Accounts', exact: true }).click();
  const header = page.locator('header', { has: page.getByRole('heading', { name: 'Accounts' }) });
  const region = () =>
    header.evaluate((element) => getComputedStyle(element).getPropertyValue('app-region'));
  // The click has left the pointer on the rail, which keeps it unfolded. The header can be seen to
  // drag only once the pointer is elsewhere.
  await page.mouse.move(400, 300);
  await expect.poll(region).toBe('drag');
  await rail.hover();
  await expect.poll(region).toBe('no-drag');
});

test.each([
  ['Chat', /^Activity$/],
  ['Meetings', /^Add event$/],
  ['Accounts', /^Open Tomas/],
  ['Campaigns', /^Open campaign/],
  ['Skills', /^View .* details$/],
  ['Settings', /^Close settings$/],
])('%s can be read and named in both themes', async (screen, loaded) => {
  const { page } = user;
  const rail = page.getByRole('navigation', { name: 'Main' });
  await rail.getByRole('button', { name: screen, exact: true }).click();
  await page.mouse.move(400, 300);
  // Axe would find little to fault on a screen that is still empty, so a button that comes with
  // the content is awaited first.
  await page.getByRole('button', { name: loaded }).first().waitFor();
  expect(await findFaults()).toEqual([]);
  // Pressed by key, so that the pointer stays off the rail. The theme isn't set back: the next
  // screen is checked first in this one, then in the other.
  await rail.getByRole('button', { name: /^Theme/ }).press('Enter');
  expect(await findFaults()).toEqual([]);
});

test('the keyboard stays where it was when a step, or a row with its dialog, is gone', async () => {
  const { page } = user;
  const press = (name: string) => page.getByRole('button', { name, exact: true }).press('Enter');
  // Gives '' when nothing has the focus, instead of waiting for an element, so that a poll can go
  // on asking.
  const place = () => page.locator(':focus').evaluateAll(([element]) => element?.textContent ?? '');
  await press('Home');
  await page.getByRole('textbox').fill('Bakers in Oslo');
  await press('Preview');
  await expect.poll(place).toContain('Bakers in Oslo');

  await press('Settings');
  const rows = page.getByRole('button', { name: 'Disconnect' });
  await rows.first().press('Enter');
  await page.getByRole('alertdialog').getByRole('button', { name: 'Disconnect' }).press('Enter');
  await expect.poll(place).toContain('No Gmail accounts connected');

  // A neighbour that Enter would press, such as "Remove", does not come in the place of a button.
  await press('Close settings');
  await press('Campaigns');
  await press('Open campaign: Spring territory plans');
  await page
    .getByRole('button', { name: /^Retry / })
    .first()
    .press('Enter');
  await expect.poll(place).toMatch(/enrolled/i);
});
