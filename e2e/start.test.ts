import { beforeAll, expect, test } from 'vitest';
import { withUser } from './user';

const user = withUser();
beforeAll(() => user.open());

test('the window opens as a sidebar at the right edge of the screen', async () => {
  const place = () =>
    user.page.evaluate(() => ({
      isAtEdge: screenX + outerWidth === screen.availWidth,
      width: outerWidth,
      isFullHeight: outerHeight === screen.availHeight,
    }));
  // The page is there before its window is shown.
  await expect.poll(place).toEqual({ isAtEdge: true, width: 600, isFullHeight: true });
  expect(await user.page.title()).toBe('Tindral Assistant');
});

test('the setup can maximise the window and put it back', async () => {
  const width = () => user.page.evaluate(() => window.outerWidth);
  await user.page.evaluate(() => window.api.window.maximize());
  await expect.poll(width).toBeGreaterThan(1000);
  await user.page.evaluate(() => window.api.window.restoreSidebar());
  await expect.poll(width).toBe(600);
});

test('the permissions setup opens once, over the screen, and puts the window back when it is done', async () => {
  const { page } = user;
  const opened = page.context().waitForEvent('page');
  await page.evaluate(() => {
    window.api.window.maximize();
    window.api.permissions.showSetup();
    window.api.permissions.showSetup();
  });
  const setup = await opened;
  await setup.waitForURL(/mode=permissions/);
  const closed = setup.waitForEvent('close');
  await setup.getByRole('button', { name: 'Continue to Tindral' }).click();
  await setup.getByRole('button', { name: 'Get started with Tindral' }).click();
  await closed;
  await expect.poll(() => page.evaluate(() => window.outerWidth)).toBe(600);
  expect(page.context().pages()).toEqual([page]);
});

test('the page has the bridge and nothing else of the main process', async () => {
  const globals = await user.page.evaluate(() => ({
    api: typeof window.api.auth.login,
    require: typeof (globalThis as Record<string, unknown>).require,
    process: typeof (globalThis as Record<string, unknown>).process,
  }));
  expect(globals).toEqual({ api: 'function', require: 'undefined', process: 'undefined' });
});

test('a request that is refused fails in words', async () => {
  const error = await user.page.evaluate(() =>
    window.api.openExternal('http://example.com').then(
      () => 'no error',
      (error: Error) => error.message,
    ),
  );
  expect(error).toContain('Only HTTPS URLs are allowed');
});

test('nothing leads the window to a foreign page', async () => {
  const before = user.page.url();
  const foreign = before.replace('127.0.0.1', 'localhost');
  await user.page.evaluate((url) => {
    location.href = url;
  }, foreign);
  await expect.poll(user.application.log).toContain('Blocked the window from leaving its page');
  expect(user.page.url()).toBe(before);
  expect(await user.page.evaluate(() => typeof window.api)).toBe('object');
});

test('it quits also when nobody is left to read what it writes', async () => {
  const { process: application, exited } = user.application;
  application.stdout?.destroy();
  application.stderr?.destroy();
  await user.quit();
  await exited;
});
