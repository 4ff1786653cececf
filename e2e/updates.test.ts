import { existsSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { withUser } from './user';

const user = withUser();
const installed = join(user.home, 'Tindral.AppImage');

function installation() {
  const feed = join(user.home, 'updates.yml');
  const url = `${new URL(user.services.addresses.apiUrl).origin}/updates`;
  writeFileSync(feed, `provider: generic\nurl: ${url}\nupdaterCacheDirName: tindral-updates\n`);
  writeFileSync(installed, 'the old version');
  return {
    url,
    env: {
      TINDRAL_UPDATE_CONFIG: feed,
      APPIMAGE: installed,
      XDG_CACHE_HOME: join(user.home, 'cache'),
    },
  };
}

const publish = (url: string, version: string) =>
  fetch(url, {
    method: 'POST',
    headers: { 'content-type': 'application/json' },
    body: JSON.stringify({ version }),
  });

test('a new version comes in the background and is installed when the user says so', async () => {
  const { url, env } = installation();
  await user.open(env);
  await user.signIn();
  const { page, services } = user;
  await page.getByRole('button', { name: 'Settings', exact: true }).click();
  await page.getByRole('tab', { name: 'General' }).click();
  const check = async (outcome: string) => {
    await page.getByRole('button', { name: 'Check now' }).click();
    await page.getByText(outcome).waitFor();
  };
  await check('You are on the latest version');
  await services.addFault({ kind: 'server-error', path: '/updates/*.yml', count: 1 });
  await check('The check did not work');

  await publish(url, '7.0.0');
  await services.addFault({ kind: 'not-json', path: '/updates/*.AppImage', count: 1 });
  await check('Update failed: The download was damaged');
  await check('Update ready');
  await page.getByRole('button', { name: 'Update ready — restart to install' }).click();
  await user.application.exited;
  expect(readFileSync(installed, 'utf8')).toContain('7.0.0');
  await expect.poll(() => existsSync(`${installed}.started`)).toBe(true);
});

test('a version found at start is applied before the work begins', async () => {
  const { url, env } = installation();
  await publish(url, '8.0.0');
  await user.open(env);
  await user.application.exited;
  expect(user.application.log()).toContain('Startup update downloaded');
  expect(readFileSync(installed, 'utf8')).toContain('8.0.0');
});

test('without the network the start goes on, and the check says what is wrong', async () => {
  const { env } = installation();
  writeFileSync(env.TINDRAL_UPDATE_CONFIG, 'provider: generic\nurl: http://127.0.0.1:1/\n');
  await user.open(env);
  await expect.poll(user.application.log).toContain('Startup check failed');
  const answers = await user.page.evaluate(async () => [
    await window.api.updater.check(),
    await window.api.updater.getStartupStatus(),
  ]);
  expect(answers).toEqual([{ status: 'error', answered: false }, { phase: 'not-available' }]);
});
