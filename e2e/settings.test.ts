import type { Page } from 'playwright-core';
import { beforeAll, expect, test } from 'vitest';
import { withUser } from './user';

const user = withUser();
const { noteOf } = user;
const PRACTICE_KEY = 'sk-ant-practice';
const faults = { MOLTBOT_FAULTS: JSON.stringify({ whatsappLinksAfterMs: 300 }) };

beforeAll(async () => {
  await user.open(faults);
  await user.signIn();
});

async function openSettings(tab: string): Promise<Page> {
  const { page } = user;
  await page.getByRole('button', { name: 'Settings', exact: true }).click();
  await page.getByRole('tab', { name: tab }).click();
  return page;
}

const section = (name: string) => user.page.getByRole('region', { name, exact: true });

/** Sends a message and waits for words of the answer. */
async function ask(question: string, answer: RegExp): Promise<void> {
  const { page } = user;
  await page.getByRole('button', { name: 'Chat', exact: true }).click();
  await page.getByRole('textbox', { name: /message/i }).fill(question);
  await page.keyboard.press('Enter');
  await page.getByRole('article', { name: 'Tindral' }).getByText(answer).last().waitFor();
}

test('a cancelled Google consent is told, a finished one connects the account for good', async () => {
  const page = await openSettings('Connections');
  const connect = async () => {
    const opened = page.context().waitForEvent('page');
    await section('Gmail').getByRole('button', { name: 'Add Account' }).click();
    return opened;
  };
  await (await connect()).getByRole('button', { name: 'Cancel' }).click();
  await section('Gmail').getByText('Google gave no access').waitFor();
  await (await connect()).getByRole('button', { name: 'Fernhollow Sales' }).click();
  const row = section('Gmail').getByRole('listitem').filter({ hasText: 'sales@fernhollow' });
  await row.getByRole('button', { name: 'Make Primary' }).click();
  await row.getByText('PRIMARY').waitFor();
});

test('access to write is asked for also while the plain consent is open', async () => {
  const { page } = user;
  const consentFor = async (upgradeScope: boolean) => {
    const opened = page.context().waitForEvent('page');
    await page.evaluate(
      (upgradeScope) => window.api.calendar.connect({ upgradeScope }),
      upgradeScope,
    );
    return opened;
  };
  const plain = await consentFor(false);
  const upgrade = await consentFor(true);
  await expect.poll(() => plain.isClosed()).toBe(true);
  await upgrade.close();
});

test('a linked WhatsApp is known to the agent, and stays over a restart', async () => {
  const page = await openSettings('Connections');
  await page.getByRole('button', { name: 'Connect WhatsApp' }).click();
  await section('WhatsApp').getByText('(practice)').waitFor();
  await expect.poll(() => noteOf('CONNECTIONS.md')).toContain('Linked: true');

  await user.quit();
  await user.open(faults);
  await openSettings('Connections');
  await section('WhatsApp').getByText('(practice)').waitFor();
  await section('Gmail').getByText('sales@fernhollow.example').waitFor();
  await ask('Is my WhatsApp connected?', /Your WhatsApp is linked/);

  await openSettings('Connections');
  await section('WhatsApp').getByRole('button', { name: 'Disconnect' }).click();
  await user.page.getByRole('alertdialog').getByRole('button', { name: 'Disconnect' }).click();
  await user.page.getByText('WhatsApp Not Connected').waitFor();
  await expect.poll(() => noteOf('CONNECTIONS.md')).toContain('Linked: false');
});

test('the agent that is told to ask first does so, and its notes hold no other rule', async () => {
  const page = await openSettings('Account');
  await page.getByRole('radio', { name: 'Ask before acting' }).click();
  await page.getByRole('button', { name: 'Save preferences' }).click();
  await page.getByText('Your agent is up to date').waitFor();
  const rules = noteOf('SOUL.md').match(/Autonomy Level: .*/g);
  expect(rules).toEqual(['Autonomy Level: Ask Before Acting (STRICT)**']);
  await ask('Find 3 bakeries in Oslo', /Shall I go ahead\?/);
});

test('an own key is refused or saved, and answers the next question', async () => {
  const page = await openSettings('General');
  await page.getByRole('switch', { name: 'Use your own API key' }).click();
  const field = page.getByLabel('Anthropic API Key');
  await field.fill('not-a-key');
  await page.getByRole('button', { name: 'Verify' }).click();
  await page.getByText('Key must start with').waitFor();
  await field.fill(` ${PRACTICE_KEY} `);
  await page.getByRole('button', { name: 'Verify' }).click();
  await page.getByRole('button', { name: 'Save & enable' }).click();
  await page.getByText('Your next message uses it').waitFor();

  const direct = () => user.services.lines.filter((line) => line.includes('POST /v1/messages'));
  expect(direct()).toEqual([]);
  await ask('Show me a table', /Three ways to reach a prospect/);
  await expect.poll(direct).not.toEqual([]);
});

test('a limit is kept in the profile; without a network settings say so, and work again after', async () => {
  const page = await openSettings('Limits');
  await page.getByLabel('Emails').fill('150');
  await page.getByRole('tab', { name: 'Connections' }).click();
  await expect.poll(() => noteOf('USER.md')).toContain('at most 150');
  await section('LinkedIn').getByText('Maya Lindqvist').waitFor();

  await user.services.addFault({ kind: 'server-error', path: '*' });
  await section('LinkedIn').getByRole('button', { name: 'Validate' }).click();
  await section('LinkedIn').getByText('Unable to validate').waitFor();
  await page.getByRole('tab', { name: 'Limits' }).click();
  await page.getByRole('button', { name: 'Try again' }).waitFor();
  await user.services.clearFaults();
  await page.getByRole('button', { name: 'Try again' }).click();
  await expect.poll(() => page.getByLabel('Emails').inputValue()).toBe('150');
  await expect.poll(() => page.getByRole('button', { name: 'Try again' }).count()).toBe(0);
});
