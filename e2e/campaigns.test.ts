/*
 * Follows one campaign from its template to a recipient's answer, through the application's window
 * and the mailbox page of the services. The tests build on each other and need their order: the
 * first saves the template, the second makes a campaign of it and enrolls people, the third sends
 * and pauses, and the fourth answers one of the mails sent. They share one user, signed in once,
 * and the view each test leaves open is where the next one starts.
 */
import type { Page } from 'playwright-core';
import { beforeAll, expect, test } from 'vitest';
import { withUser } from './user';

const user = withUser();
const { button } = user;

beforeAll(async () => {
  await user.open();
  await user.signIn();
});

async function openCampaigns(): Promise<Page> {
  await user.goTo('Campaigns');
  return user.page;
}

/**
 * The option is matched exactly, so that “Name” can't also fit a longer column name that contains
 * it.
 */
async function mapColumn(variable: string, column: string): Promise<void> {
  const { page } = user;
  await page.getByRole('combobox', { name: `Column for ${variable}` }).click();
  await page.getByRole('option', { name: column, exact: true }).click();
}

/** How many people the campaign on show has written to. */
const sent = async () =>
  Number(await user.page.locator('dl', { hasText: 'Sent' }).locator('dd').textContent());

test('a template is written, kept while one looks elsewhere, and previewed before it is saved', async () => {
  const page = await openCampaigns();
  await button('Templates').click();
  await button('New').click();
  await page.getByLabel('Template name').fill('Round table');
  await page.getByLabel('Subject').fill('Is  growing?');
  // Puts the caret between the two spaces of “Is  growing?”. The variable inserted there makes “Is
  // {{company}} growing?”, previewed as “Is Larkfield growing?”.
  await page.getByLabel('Subject').evaluate((field: HTMLInputElement) => {
    field.setSelectionRange(3, 3);
  });
  await button('Insert Company variable').click();
  await page.getByRole('textbox', { name: 'Body' }).click();
  // Typed by keyboard, not filled, because the text goes in around a variable: after the
  // insertion, typing has to go on in the body without another click.
  await page.keyboard.type('Hi ');
  await button('Insert First name variable').click();
  await page.keyboard.type(', see you there?');

  // Nothing is saved yet: the draft has to outlive a visit to another view.
  await button('Chat').click();
  await openCampaigns();
  await page.getByRole('tab', { name: 'Preview' }).click();
  await page.getByText('Is Larkfield growing?').waitFor();
  await page.getByText('Hi Nora, see you there?').waitFor();
  // One is still trying values.
  await page.getByLabel('{{company}}').fill('Half');
  // Enter must not save the template, since the button that creates it is still needed below.
  await page.getByLabel('{{company}}').press('Enter');
  await page.getByText('Is Half growing?').waitFor();
  await button('Create template').click();
  await button('Edit template: Round table').waitFor();
  await button('Back').click();
});

test('a campaign takes its limit from Settings and its people from a dataset; a failure costs nothing that was chosen', async () => {
  const { page } = user;
  await button('Settings').click();
  await page.getByRole('tab', { name: 'Limits' }).click();
  // This limit comes back below as “20 a day”.
  await page.getByLabel('Emails').fill('20');
  await button('Close settings').click();
  await openCampaigns();
  await button('New').click();
  await page.getByLabel('Campaign name').fill('Autumn round table');
  await button('Continue').click();
  await page.getByRole('button', { name: 'Round table Is' }).click();
  await button('Create campaign').click();
  // Nobody is enrolled yet, so there is nobody to send to.
  expect(await button('Activate').isDisabled()).toBe(true);

  await button('Enroll').click();
  await page.getByRole('button', { name: 'RevOps leaders in Europe' }).click();
  await mapColumn('email', 'Email');
  await mapColumn('{{first_name}}', 'Name');
  // Two of the three fields are mapped; the button stays shut until the last one is.
  expect(await button('Map all fields to continue').isDisabled()).toBe(true);
  await mapColumn('{{company}}', 'Company');
  expect(await page.getByLabel('Skip duplicate companies').isChecked()).toBe(true);
  // Makes the campaign requests fail until clearFaults. The second press of “Enroll recipients”
  // follows without any mapping done again, so it succeeds only if the choices outlived the
  // failure.
  const fault = { kind: 'failure', path: '/api/v1/campaigns/*', error: 'Too many at once.' };
  await user.services.addFault(fault);
  await button('Enroll recipients').click();
  await page.getByRole('alert').getByText('Too many at once.').waitFor();
  await user.services.clearFaults();
  await button('Enroll recipients').click();
  await page.getByText('24 enrolled').waitFor();
  await page.getByText('1 skipped').waitFor();
  // Of the 24 enrolled, one has no e-mail address, which leaves 23 to write to. The skipped one is
  // not among the 24.
  await page.getByText('“Activate” sends real emails to 23 people, 20 a day.').waitFor();
  await page.getByText('no message: Felix Grant').waitFor();

  await button('Enroll').click();
  await page.getByRole('tab', { name: 'Add Individual' }).click();
  await page.getByPlaceholder('Email address *').fill('ada@engines.example');
  // Enter in the first field must not add the recipient while the name and company are still
  // empty.
  await page.getByPlaceholder('Email address *').press('Enter');
  await page.getByPlaceholder('Name', { exact: true }).fill('Ada Byron');
  await page.getByPlaceholder('Company', { exact: true }).fill('Engines');
  await button('Add recipient').click();
  await page.getByText('Ada Byron').waitFor();
  // Taken out again so that the count at the end depends on Felix Grant alone.
  await button('Remove Ada Byron').click();

  await button('Missing email').click();
  // A domain without a dot is not accepted: after Enter the field has to be there still, to be
  // filled properly.
  await page.getByLabel('email *').fill('felix.grant@harbor');
  await page.getByLabel('email *').press('Enter');
  await page.getByLabel('email *').fill('felix.grant@harborpoint.example');
  await button('Save').click();
  await button('Missing email').waitFor({ state: 'detached' });
  // 23 and the one whose address was just added.
  await page.getByText('real emails to 24 people').waitFor();
});

test('a test mail is read; once activated, mails go out until it is paused', async () => {
  const { page } = user;
  await button('Send test email').click();
  const dialog = page.getByRole('dialog');
  await dialog.getByLabel('Recipient email for test send').fill('maya@fernhollow.example');
  await dialog.getByPlaceholder('Value for company').fill('Fernhollow');
  // Enter here must not send; the count of log lines below would be 2 if it did.
  await dialog.getByPlaceholder('Value for company').press('Enter');
  await dialog.getByRole('button', { name: 'Send test email' }).click();
  const mail = await dialog.getByRole('link').getAttribute('href');
  // Fetched by the test itself, outside the window, to read the mail as it was delivered.
  expect(await (await fetch(mail!)).text()).toContain('Is Fernhollow growing?');
  const tests = user.services.lines.filter((line) => line.includes('Test e-mail to'));
  expect(tests).toHaveLength(1);
  await dialog.getByRole('button', { name: 'Close' }).last().click();

  // The test mail doesn't count as sent.
  expect(await sent()).toBe(0);
  await button('Activate').click();
  // More than one, so that sending is seen to go on after the first mail.
  await expect.poll(sent).toBeGreaterThan(1);
  await button('Pause').click();
  await button('Activate').waitFor();
  const before = await sent();
  await button('Refresh campaign stats').click();
  // The button is enabled again once the refresh is over; only then does an unchanged number show
  // that the pause holds.
  await expect.poll(() => button('Refresh campaign stats').isEnabled()).toBe(true);
  expect(await sent()).toBe(before);
});

test('what a recipient answers in the mailbox stands on their account', async () => {
  const mailbox = await user.page.context().newPage();
  await mailbox.goto(`${user.services.addresses.webUrl}/mailbox?to=ben.bishop`);
  // Ben Bishop has to be among those written to before the pause. Opening his mail here is also
  // what the “Opened” entry on his account rests on.
  await mailbox.getByRole('link', { name: 'Ben Bishop' }).click();
  await mailbox.getByText('Hi Ben, see you there?').waitFor();
  await mailbox.getByLabel('Answer as Ben Bishop').fill('Gladly, on Thursday.');
  await mailbox.getByRole('button', { name: 'Send answer' }).click();
  await mailbox.getByText('Gladly, on Thursday.').waitFor();
  await mailbox.close();

  const { page } = user;
  await button('Accounts').click();
  await page.mouse.move(400, 300);
  await page.getByRole('searchbox', { name: 'Search accounts' }).fill('Ben Bishop');
  await button('Open Ben Bishop').click();
  await page.getByRole('tab', { name: 'Activity' }).click();
  await page.getByText('Opened: Is Bluefinpath growing?').waitFor();
  await page.getByText('Email received: Re: Is Bluefinpath growing?').click();
  await page.getByText('Gladly, on Thursday.').waitFor();
});
