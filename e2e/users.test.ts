import { readdirSync, readFileSync, statSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { withUser } from './user';

const user = withUser();
const stateDir = () => join(user.home, '.tindral');
const aboutTheUser = () => readFileSync(join(stateDir(), 'agents/main/agent/USER.md'), 'utf8');
const ownKey = `sk-ant-${'mine'.repeat(10)}`;
const filesWithKey = () =>
  readdirSync(user.home, { recursive: true, encoding: 'utf8' })
    .map((name) => join(user.home, name))
    .filter((file) => statSync(file, { throwIfNoEntry: false })?.isFile())
    .filter((file) => readFileSync(file, 'latin1').includes(ownKey));
const startsOfGateway = () => user.application.log().split('Gateway ready').length - 1;

test("the next user of the machine finds neither the last one's key nor their agent", async () => {
  await user.open();
  await user.page.evaluate(() => window.api.auth.login('demo@tindral.local', 'tindral-demo'));
  const name = /\*\*Name:\*\* (.*)/.exec(aboutTheUser())![1]!;

  const setKey = (apiKey: string) =>
    user.page.evaluate((apiKey) => window.api.byok.setConfig({ enabled: true, apiKey }), apiKey);
  expect(await setKey('no key')).toMatchObject({ success: false });
  expect(filesWithKey()).toEqual([]);
  const before = startsOfGateway();
  expect(await setKey(ownKey)).toEqual({ success: true });
  expect(startsOfGateway()).toBeGreaterThan(before);
  expect(filesWithKey()).toEqual([expect.stringMatching(/auth-profiles.json$/)]);

  await user.page.evaluate(() => window.api.auth.logout());
  expect(await user.page.evaluate(() => window.api.byok.getConfig())).toMatchObject({
    enabled: false,
    hasKey: false,
  });
  await expect.poll(filesWithKey).toEqual([]);

  await user.page.evaluate(() => window.api.auth.signup('ben@example.com', 'long enough', 'Ben'));
  const code = () => /\b(\d{6})\b/.exec(user.services.lines.join('\n'))?.[1];
  await expect.poll(code).toBeDefined();
  await user.page.evaluate((code) => window.api.auth.verifyOtp('ben@example.com', code), code()!);
  expect(aboutTheUser()).toContain('**Name:** Ben');
  expect(aboutTheUser()).not.toContain(name);
});
