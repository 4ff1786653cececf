/*
 * Drives the accounts screen through one application whose home outlives its restarts. The tests
 * build on each other and need their order: the account made in the second gets a call in the
 * third, and the panel that one test leaves open is where the next may begin. Helpers look up
 * elements afresh on each use, so they still work after a restart. Native file dialogs are
 * answered from a file that the tests write beforehand.
 */
import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { strToU8, zipSync } from 'fflate';
import { beforeAll, expect, test } from 'vitest';
import { withUser } from './user';

const user = withUser();
/**
 * Holds what the next native dialog is to answer, as JSON with its kind and answer. It has to be
 * written before the click that opens the dialog.
 */
const answers = join(user.home, 'dialog-answers');

/**
 * Where a name occurs more than once, the last in the document is taken; without that, Playwright
 * refuses to click on several matches.
 */
const button = (name: string | RegExp) => user.button(name).last();
const heading = (name: string) => user.page.getByRole('heading', { name, exact: true }).last();
const tab = (name: string) => user.page.getByRole('tab', { name, exact: true }).last();
const filter = (name: RegExp) => user.page.getByRole('radio', { name });
const search = () => user.page.getByRole('searchbox', { name: 'Search accounts' });
const entry = (text: string | RegExp) =>
  user.page.getByRole('list', { name: 'Activity timeline' }).getByRole('button', { name: text });

/**
 * Restarts have to go through this too, or the application would not be told where the dialog
 * answers are.
 */
const open = () => user.open({ TINDRAL_DIALOG_ANSWERS: answers });

const openAccounts = () => user.goTo('Accounts');

/** Opens an account out of the list, wherever one is. */
async function openAccount(name: string) {
  // The list keeps its filter and search, as the first test checks. A filter left on companies
  // would hide a person who is looked for.
  await filter(/^All /).click();
  await search().fill(name);
  await search().press('Enter');
  await button(`Open ${name}`).click();
  await heading(name).waitFor();
}

/**
 * Reads the number out of a filter's label: "People 1,204" gives 1204, and a label without digits
 * gives 0.
 */
const countOf = async (name: RegExp) =>
  Number((await filter(name).textContent())?.replace(/\D/g, ''));

beforeAll(async () => {
  await open();
  await user.signIn();
  await openAccounts();
});

test('one finds a company, and comes back to the list as it was', async () => {
  const first = user.page.getByRole('listitem').first();
  await first.getByText('Tomas Verhoeven').waitFor();
  // The label carries the count, so this click also waits until the companies have been counted.
  await filter(/^Companies 5/).click();
  await search().fill('oak');
  await expect.poll(() => user.page.getByRole('button', { name: /^Open / }).count()).toBe(1);
  await button('Open Oakline Software').click();
  await button('Back').click();
  await button('Open Oakline Software').waitFor();
  // Not polled: once the list is back, the search text and the single match must be there already.
  expect(await search().inputValue()).toBe('oak');
  expect(await user.page.getByRole('button', { name: /^Open / }).count()).toBe(1);
});

test('a person is created once, with all contacts', async () => {
  // Fills in the same name and address each time, which is what makes the second attempt a
  // duplicate. Enter in a contact row must not send the form, as more is filled in after it.
  const create = async () => {
    await button('Create a new account').click();
    await user.page.getByLabel('First name').fill('Ada');
    await user.page.getByLabel('Last name').fill('Byron');
    await user.page.getByLabel('Contact value for row 1').fill('ada@engines.example');
    await user.page.getByLabel('Contact value for row 1').press('Enter');
  };
  await create();
  await button('Add contact').click();
  await user.page.getByLabel('Contact value for row 3').fill('+44 20 5550 123');
  await user.page.getByRole('combobox', { name: 'Contact type for row 3' }).click();
  // Escape closes the list alone.
  await user.page.keyboard.press('Escape');
  await user.page.getByRole('combobox', { name: 'Contact type for row 3' }).click();
  await user.page.getByRole('option', { name: 'Phone' }).click();
  await button('Create account').click();
  await heading('Ada Byron').waitFor();
  await user.page.getByText('+44 20 5550 123').waitFor();
  await button('Back').click();

  // This time no phone number is given. That it appears nonetheless shows that the existing
  // account was opened, and the single "Account created" entry shows that no second one was made.
  await create();
  await button('Create account').click();
  await user.page.getByText('+44 20 5550 123').waitFor();
  await tab('Activity').click();
  await entry('Account created').waitFor();
  expect(await entry('Account created').count()).toBe(1);
});

test('a call that is logged stands in the timeline, also after a restart', async () => {
  await button('Log interaction').click();
  const dialog = user.page.getByRole('dialog');
  await dialog.getByRole('radio', { name: 'Phone call' }).click();
  await dialog.getByLabel('With').fill('ines');
  await user.page.getByRole('option', { name: /Ines Calder/ }).click();
  await dialog.getByLabel('Notes').fill('Wants a demo');
  await dialog.getByLabel('Date').fill('2026-01-05T10:30');
  await dialog.getByRole('button', { name: 'Log interaction' }).click();
  await entry('Phone call — Wants a demo').click();
  await user.page.getByText('With: Ines Calder').waitFor();
  await user.page.getByText('Jan 5, 2026, 10:30').waitFor();
  await filter(/^Manual/).click();
  await entry('Phone call — Wants a demo').waitFor();

  await user.quit();
  // Nobody signs in here: the stored sign-in has to hold after a restart, just as the logged call
  // does.
  await open();
  await openAccounts();
  await openAccount('Ada Byron');
  await tab('Activity').click();
  await entry('Phone call — Wants a demo').waitFor();
  await button('Back').click();
});

test('links lead to the company and its people, and one step back to where one was', async () => {
  // Taken before the archiving, since the number depends on what earlier tests have added.
  const before = await countOf(/^People/);
  await openAccount('Tomas Verhoeven');
  await button('Navigate to Northfold Analytics').click();
  await heading('Northfold Analytics').waitFor();
  await tab('Connections').click();
  await button('Jonas Ekberg').click();
  await heading('Jonas Ekberg').waitFor();
  // Tomas, Northfold Analytics and Jonas were opened in turn, yet a single Escape has to lead back
  // to Tomas.
  await user.page.keyboard.press('Escape');
  await heading('Tomas Verhoeven').waitFor();
  // Nothing lies over the panel any more: the key is free for the working agent.
  await user.page.keyboard.press('Escape');
  await heading('Tomas Verhoeven').waitFor();

  await button('Archive entity').click();
  await user.page.getByRole('alertdialog').getByRole('button', { name: 'Archive' }).click();
  // The search for Tomas still stands, so the list is empty once he is archived.
  await user.page.getByText('No accounts yet').waitFor();
  expect(await countOf(/^People/)).toBe(before - 1);
});

test('without a network a new name is not lost', async () => {
  await openAccount('Priya Raman');
  // From here the account requests fail, until the faults are cleared.
  await user.services.addFault({ kind: 'server-error', path: '/api/v1/accounts/*' });
  await button('Edit entity name').click();
  // Enter on an unchanged name must close the field even now; a save that was tried and failed
  // would keep it open.
  await user.page.keyboard.press('Enter');
  await button('Edit entity name').click();
  await user.page.getByRole('textbox', { name: 'Entity name' }).fill('Priya Raman-Holt');
  await button('Save entity name').click();
  await user.page.getByText('The name could not be saved').waitFor();
  await user.services.clearFaults();
  // The name isn't typed again: the field must have kept it through the failure.
  await button('Save entity name').click();
  await heading('Priya Raman-Holt').waitFor();
});

test('the agent writes to somebody, and their timeline knows it', async () => {
  // Starts from Priya's panel, which the test before left open; coming back from the chat has to
  // show it again.
  await button('Send LinkedIn message via chat').click();
  await user.page.getByRole('article', { name: 'Tindral' }).getByText('message is sent').waitFor();
  await openAccounts();
  await tab('Activity').click();
  // What the agent does is passed on within ten seconds.
  await expect
    .poll(
      async () => {
        // Changing the filter and back has the timeline drawn anew on every try. `/^All$/` is the
        // timeline's own filter, as the one for accounts has a count behind its name.
        await filter(/^LinkedIn/).click();
        await filter(/^All$/).click();
        return entry(/^LinkedIn message/).count();
      },
      { interval: 500 },
    )
    .toBe(1);
  await button('Back').click();
});

test('what the agent finds stands in the accounts, even if one quits at once', async () => {
  await button('Chat').click();
  const composer = user.page.getByRole('textbox', { name: 'Message', exact: true });
  await composer.fill('Find 5 fintech companies in Berlin');
  await composer.press('Enter');
  // Quitting sooner could come before anything was found. From this line on the event is queued,
  // and has to reach the accounts even though the application ends.
  await expect.poll(() => user.application.log()).toContain('Queued event: lead_discovered');
  await user.quit();
  await open();
  await openAccounts();
  await filter(/^Companies/).click();
  await user.page
    .getByRole('button', { name: /^Open / })
    .first()
    .click();
  await button('View source dataset').waitFor();
  await tab('Activity').click();
  await entry(/^Discovered: .*Berlin/).waitFor();
  // Exactly one: an event that is taken up again after the restart must not be entered twice.
  expect(await entry(/^Discovered/).count()).toBe(1);
  await button('Back').click();
});

test('LinkedIn’s archive comes in, one person goes, and the rest go out as a table', async () => {
  const heads = 'First Name,Last Name,URL,Email Address,Company,Position,Connected On';
  // URL, address and date stay empty, and the position looks like a formula, for the check of the
  // table at the end.
  const people = Array.from({ length: 250 }, (_, index) => `New,Person ${index},,,Engines,=1+1,`);
  const archive = join(user.home, 'export.zip');
  const csv = [heads, ...people].join('\n');
  writeFileSync(archive, zipSync({ 'Connections.csv': strToU8(csv) }));
  writeFileSync(answers, JSON.stringify({ kind: 'showOpenDialog', answer: [archive] }));

  await button('Import from LinkedIn').click();
  // A search that matches nobody would hide the new people; the import has to clear it, as is
  // checked below.
  await user.page.getByLabel('Search connections').fill('nobody at all');
  await button('Re-import').click();
  await user.page.getByText('Imported 250 new connections').waitFor();
  expect(await user.page.getByLabel('Search connections').inputValue()).toBe('');
  // Small letters have to find "Person 249", and of the 250 new names only that one matches.
  await user.page.getByLabel('Search connections').fill('person 249');
  await button('Remove New Person 249').click();
  await button('Delete?').click();
  await user.page.getByText('No connections match your search.').waitFor();

  const table = join(user.home, 'connections.csv');
  writeFileSync(answers, JSON.stringify({ kind: 'showSaveDialog', answer: table }));
  await button('Export CSV').click();
  // The file is empty once the dialog has taken its answer. The table is read only after the
  // button is back, as it may not be written in full before.
  await expect.poll(() => readFileSync(answers, 'utf8').trim()).toBe('');
  await button('Export CSV').waitFor();
  const lines = readFileSync(table, 'utf8').split('\n');
  // The heads, 60 connections that were there before, and 250 less the one removed: 310 lines,
  // with no line break at the end, which would count as one more.
  expect(lines).toHaveLength(1 + 60 + 249);
  // The apostrophe makes a spreadsheet show `=1+1` as text instead of working it out.
  expect(lines).toContain(`New Person 0,"'=1+1",Engines,,,`);
});
