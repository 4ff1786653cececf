/*
 * Leads two new users through the welcome, the questions and the tour, and checks where their
 * answers end up. The first test signs Ada up and goes as far as her first leads; the second
 * restarts the application on what she left; the third signs her out and lets Ben begin in the
 * same home. The order matters, since the later tests look for what Ada said: first that it is
 * kept, then that Ben's page holds none of it.
 */
import { expect, test } from 'vitest';
import { withUser } from './user';

const user = withUser({ TINDRAL_LEAD_FILL_MS: '1000' });
const { button, noteOf } = user;
/**
 * The key goes to the element that has the focus. Where a test uses this, the page must have put
 * the focus in the right place by itself.
 */
const press = (key: string) => user.page.keyboard.press(key);
const heading = (name: string) => user.page.getByRole('heading', { name }).waitFor();
const tourStep = (number: number) =>
  user.page.getByRole('dialog', { name: `Tour step ${number} of 19` });

/** From the welcome to the questions about the user, with the keyboard alone. */
async function acceptTerms() {
  await button('Skip intro animation').press('Enter');
  await user.page.getByRole('checkbox').press('Space');
  await press('Enter');
}

test('a new user is asked a few questions, connects her mail, is shown around and has her first leads', async () => {
  await user.open();
  await user.signUp('ada@example.com', 'Ada Moreau');
  const { page } = user;
  await acceptTerms();
  await heading('Hey Ada, tell us about you');
  await button('Founder').press('Enter');
  await page.getByLabel('Company website').fill('larkfield.example');
  await press('Enter');
  await heading('What brings you here?');
  await button('Back').press('Enter');
  await heading('Hey Ada, tell us about you');
  // Going back must not cost the user what was typed.
  expect(await page.getByLabel('Company website').inputValue()).toBe('larkfield.example');
  await press('Enter');
  await page.getByRole('button', { name: 'Find People' }).press('Enter');
  // Enter in the empty field goes on: this answer may be left out.
  await page.getByLabel('What would an incredible result look like?').press('Enter');

  // Waited for before the click, since a window that opens at once would otherwise be missed. The
  // await comes later, when the click has been made.
  const consent = page.context().waitForEvent('page');
  await button('Connect Gmail').press('Enter');
  await (await consent).getByRole('button', { name: 'Fernhollow Sales' }).click();
  await page.getByText('1 connected').waitFor();
  // The focus must still be on the connected entry after the other window has closed, or somebody
  // using the keyboard would have lost the place.
  expect(await page.evaluate(() => document.activeElement?.textContent)).toBe('Connected');
  await button('Continue').press('Enter');
  await heading('One last thing');
  await button('Finish Setup').press('Enter');
  await button('Get started').press('Enter');

  await tourStep(1).waitFor();
  expect(await page.evaluate(() => innerWidth)).toBe(600);
  // Eighteen presses, for step 1 to 18, lead from the first step to step 19, which offers the
  // leads.
  for (let step = 1; step < 19; step++) await press('ArrowRight');
  await button('Find 5 leads for me').press('Enter');
  await page.getByRole('article').getByText('Done: 5 leads found').waitFor();
});

test('after a restart nobody asks again, and the agent knows what was said', async () => {
  await user.quit();
  await user.open();
  const { page } = user;
  await button('Settings').click();
  await page.getByRole('region', { name: 'Gmail' }).getByText('sales@fernhollow').waitFor();
  for (const said of ['Ada', 'Founder', 'Find People', 'larkfield.example'])
    expect(noteOf('SOUL.md')).toContain(said);
  const tourMark = () => localStorage.getItem('tindral_demo_tour_completed');
  // count() doesn't wait. A tour that is yet to open would be missed, so this comes after Settings
  // has been opened and read.
  expect([await page.evaluate(tourMark), await tourStep(1).count()]).toEqual(['true', 0]);

  await page.getByRole('tab', { name: 'General' }).click();
  await button('Start tour').click();
  await tourStep(1).waitFor();
  await press('Escape');
  await tourStep(1).waitFor({ state: 'detached' });
});

test('the next user finds nothing of hers; when saving fails he is told, and loses nothing', async () => {
  const { page, services } = user;
  await user.signOut();
  await user.signUp('ben@example.com', 'Ben');
  await acceptTerms();
  await heading('Hey Ben, tell us about you');
  // Spreading copies the stored keys and values into a plain object, so that one search covers
  // them all.
  const stored = await page.evaluate(() => JSON.stringify({ ...localStorage }));
  expect(stored).not.toContain('larkfield');

  await button('Sales').click();
  await page.getByLabel('Company website').fill('oakline.example');
  await press('Enter');
  await button('Skip').click();
  await button('Skip').click();
  // Added after the answers, so that signing up works and the save at the end is what fails.
  await services.addFault({ kind: 'server-error', path: '/rest/v1/*' });
  await button('Finish Setup').click();
  await button('Get started').click();
  await page.getByRole('alert').getByText("couldn't be saved").waitFor();
  await button('Go on').click();
  await tourStep(1).waitFor();

  await user.quit();
  await services.clearFaults();
  await user.open();
  await button('Chat').waitFor();
  // Reads user.page anew, because the page taken at the top belonged to the application that has
  // quit. Polled, as the answers may reach the profile some time after the start.
  const profile = () => user.page.evaluate(() => window.api.user.getProfile());
  await expect.poll(profile).toMatchObject({
    profile: { onboarding_completed: true, role: 'Sales', company_website: 'oakline.example' },
  });
});
