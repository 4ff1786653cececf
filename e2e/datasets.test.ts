/*
 * Follows datasets through the application's window: made by a described search, by a CSV file or
 * by the agent, then extended, previewed, searched and exported. The first four tests work on the
 * same dataset, which grows from 10 to 15 rows, and so need their order; the later ones make their
 * own. Rows arrive over time, so the tests wait for a row by its number or for the generating
 * notice to go.
 */
import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { beforeAll, expect, test } from 'vitest';
import { runServices } from '../scripts/run-app.mjs';
import { withUser } from './user';

/**
 * Kept in a constant because the services started anew further down need the same settings as the
 * first ones.
 */
const env = { TINDRAL_LEAD_FILL_MS: '4000' };
const user = withUser(env);
/**
 * The application gets this path when it opens; a test writes the answer into the file before it
 * causes the dialog.
 */
const answers = join(user.home, 'dialog-answers');

const { button, goTo } = user;
/**
 * Exact, or “Row 1” would also match “Row 10”.
 */
const row = (number: number) => user.page.getByRole('row', { name: `Row ${number}`, exact: true });
const cell = (name: string | RegExp) => user.page.getByRole('cell', { name, exact: true });
const generating = () => user.page.getByText("rows will appear as they're ready");
const heading = (name: string) => user.page.getByRole('heading', { name, exact: true });

beforeAll(async () => {
  await user.open({ TINDRAL_DIALOG_ANSWERS: answers });
  await user.signIn();
  await button('Preview').waitFor();
});

/** Describes a search at home, up to the point where it could start. */
async function describe(wish: string) {
  await goTo('Home');
  await user.page.getByRole('textbox', { name: 'Describe who you want to reach.' }).fill(wish);
  await button('Companies').click();
  await user.page.getByRole('menuitem', { name: 'People' }).click();
  await button('Preview').click();
  await user.page.getByText('Search criteria').waitFor();
}

test('a described search is put right, and its rows arrive by themselves', async () => {
  await describe('VPs of Sales at SaaS companies in Berlin');
  await button('In Berlin').click();
  // Still being typed when the next thing is done.
  await user.page.getByRole('textbox', { name: 'Criterion' }).fill('In Stockholm');
  // The pointer goes to the criterion first, then the second of the remove buttons is pressed.
  await button('At SaaS companies').hover();
  await button('Remove criterion').nth(1).click();
  await user.page.getByRole('group', { name: 'Rows' }).getByText('10').click();
  await button('Generate 10 leads').click();

  await generating().waitFor();
  // A third busy row shows that places for rows to come stand there before their contents do.
  await user.page.locator('tr[aria-busy]').nth(2).waitFor();
  await generating().waitFor({ state: 'detached' });
  await row(10).waitFor();
  // All ten rows, not just some, follow the criteria; Stockholm shows that the unfinished edit was
  // taken over.
  expect(await cell('VP of Sales').count()).toBe(10);
  expect(await cell('Stockholm').count()).toBe(10);
});

test('a new column is looked up for every row, and more rows are appended', async () => {
  // Kept until the end of the test: appended rows must leave the first one where it was.
  const first = await row(1).getByRole('cell').first().textContent();
  await button('Add column').click();
  await user.page.keyboard.type('Work e-mail');
  await user.page.keyboard.press('Enter');
  await user.page.getByRole('status', { name: 'Enriching…' }).first().waitFor();
  await row(1)
    .getByRole('link', { name: /^Email .+@/ })
    .waitFor();
  // first() is looked up afresh each time, so it is gone only when no cell is being looked up any
  // more.
  await user.page
    .getByRole('status', { name: 'Enriching…' })
    .first()
    .waitFor({ state: 'detached' });

  await button('Find more').click();
  // Exact, so that a larger number containing a 5 doesn't match.
  await user.page.getByRole('dialog').getByRole('button', { name: '5', exact: true }).click();
  await button('Find 5 more').click();
  await row(15).waitFor();
  expect(await row(1).getByRole('cell').first().textContent()).toBe(first);
});

test('a row tells why it matched and leads to its account, which leads back', async () => {
  const name = await row(2).getByRole('cell').first().textContent();
  await row(1).getByRole('cell').first().click();
  const preview = user.page.getByRole('dialog', { name: 'Row Preview' });
  await preview.getByRole('img', { name: 'Criterion YES' }).first().waitFor();
  await row(1).press('ArrowDown');
  await row(2).press('Enter');
  // The open preview has to follow to row 2; its name was read before the preview was opened.
  await preview.getByText(name ?? '', { exact: true }).waitFor();
  await preview.getByRole('button', { name: 'Open linked account' }).click();
  await heading(name ?? '').waitFor();
  await button('View source dataset').click();
  // A trial click checks that the row is visible and uncovered, without pressing it.
  await row(2).click({ trial: true });
});

test('whom one knows comes first, and what one searches for is what one exports', async () => {
  await user.page.getByRole('button', { name: /^Warm/ }).click();
  await row(1)
    .getByRole('link', { name: /^Open LinkedIn profile/ })
    .waitFor();
  const name = (await row(1).getByRole('cell').first().textContent()) ?? '';
  await user.page.getByRole('searchbox', { name: 'Search rows' }).fill(name);
  // Once row 2 is gone the search has taken effect; exporting sooner could catch rows it doesn't
  // match.
  await row(2).waitFor({ state: 'detached' });
  // Listens before the click, so that a quick download isn't missed.
  const download = user.page.waitForEvent('download');
  await button('Export loaded rows to CSV').click();
  const lines = readFileSync(await (await download).path(), 'utf8').split('\r\n');
  expect(lines[0]).toMatch(/^\uFEFFName,Title,/);
  // Exactly one line after the header: the export holds the row found, and no empty line at the
  // end.
  expect(lines.slice(1)).toEqual([expect.stringContaining(`${name},VP of Sales,`)]);
  await button('Clear search').click();
});

test('a file of 10,000 rows becomes a dataset, of which the first 500 are shown', async () => {
  const file = join(user.home, 'Fair visitors.csv');
  // Each name holds doubled quotes, a comma and a line break inside its quotes. The file therefore
  // has 20,001 lines of text but 10,000 rows, and row 0 reads Zoë "Z" 0, then Ltd on a second
  // line.
  const lines = Array.from({ length: 10_000 }, (_, id) => `"Zoë ""Z"" ${id},\nLtd",z${id}.example`);
  writeFileSync(file, `\uFEFFName,Website\n${lines.join('\n')}`);
  writeFileSync(answers, JSON.stringify({ kind: 'showOpenDialog', answer: [file] }));
  await goTo('Home');
  await button('Import CSV').click();
  await user.page.getByText('10000 rows · 2 columns').waitFor();
  // The column was picked by the application; nothing has been pressed here yet.
  expect(await button('Website').getAttribute('aria-pressed')).toBe('true');
  await user.page.getByLabel('Rows to import').fill('10000');
  await button('Import').click();
  await heading('Fair visitors').waitFor();
  await generating().waitFor({ state: 'detached' });
  await user.page.getByText('Showing first 500 of 10000').waitFor();
  expect(await row(1).getByRole('cell').first().textContent()).toBe('Zoë "Z" 0,\nLtd');
});

test('rows stay while the network is away, and the rest arrives when it is back', async () => {
  await describe('Heads of RevOps in London');
  await button('Generate 5 leads').click();
  await row(1).waitFor();
  // The services started later take the same port, so that the running application finds them at
  // the address it knows.
  const { port } = user.services;
  // Stopped as soon as row 1 is there, while others are still to come.
  await user.services.stop();
  await user.page.getByRole('alert').getByText('lost its connection').waitFor();
  expect(await row(1).count()).toBe(1);
  // Put back into user, so that later tests set their faults on the services that run.
  user.services = await runServices({ home: user.home, port, env });
  await row(5).waitFor();
  await user.page.getByRole('alert').waitFor({ state: 'detached' });
});

test('whoever has gone elsewhere meanwhile is told, and not taken away', async () => {
  await describe('Founders in Austin');
  // A second's delay leaves time to go to the chat before the dataset is there.
  await user.services.addFault({ kind: 'slow', delayMs: 1000, path: '*/generate-enhanced-v2' });
  await button('Generate 5 leads').click();
  await goTo('Chat');
  await user.page.getByText('Your dataset “Founders in Austin” is there.').waitFor();
  await user.services.clearFaults();
  // Shows that the notice doesn't cover the composer; nothing is pressed.
  await user.page.getByRole('textbox', { name: 'Message', exact: true }).click({ trial: true });
  // It lies over no button, nor over those of what covers the view.
  await button('Settings').click();
  await button('Close settings').click();
  await button('Open').click();
  await heading('Founders in Austin').waitFor();
});

test('the agent’s dataset opens from its link and stands in the list', async () => {
  await goTo('Chat');
  const composer = user.page.getByRole('textbox', { name: 'Message', exact: true });
  await composer.fill('Find 3 logistics companies in Toronto');
  await composer.press('Enter');
  await user.page.getByRole('link', { name: 'Open the dataset' }).click();
  await row(3).waitFor();
  // The dataset's title is not known beforehand, so it is read here and looked for in the list.
  const name = await user.page.getByRole('heading', { level: 1 }).last().textContent();
  await button('All datasets').click();
  await user.page
    .getByRole('region', { name: 'Today' })
    .getByRole('button', { name: name ?? '' })
    .waitFor();
});
