// How the accounts feel with ten thousand of them. `npm run bench` runs it with the others; on its own:
// `node scripts/bench/accounts.mjs`.

import { existsSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { strToU8, zipSync } from 'fflate';
import { newHome } from '../run-app.mjs';
import { runAlone } from './alone.mjs';
import { importSource, prepareDocument, withApp } from './bench-app.mjs';

const ACCOUNTS = 10_000;
const ACTIVITIES = 30_000;

/** @returns {Promise<import('../bench.mjs').Row[]>} */
export async function benchAccounts() {
  const home = newHome();
  const answers = join(home, 'dialog-answers');
  await fillBook(home);
  return withApp({ home, env: { TINDRAL_DIALOG_ANSWERS: answers } }, async ({ page }) => {
    const button = (/** @type {string} */ name) => page.getByRole('button', { name, exact: true });
    await button('Accounts').waitFor();
    // A real backend has its data at hand; the local one reads it when it is first asked.
    await page.evaluate('api.tindral.apiProxy("GET", "/accounts/entities/counts")');
    const firstRows = await page.evaluate(timeFirstRows);
    const letters = await page.evaluate(timeLetters);
    const delay = await longestAnswerAfterChange(page);

    const archive = join(home, 'export.zip');
    writeFileSync(archive, zipSync({ 'Connections.csv': strToU8(connections(ACCOUNTS)) }));
    writeFileSync(answers, JSON.stringify({ kind: 'showOpenDialog', answer: [archive] }));
    await button('Import from LinkedIn').click();
    await button('Re-import').waitFor();
    const imported = await time(async () => {
      await button('Re-import').click();
      await page.getByText(`Imported ${ACCOUNTS} new connections`).waitFor();
    });
    const table = join(home, 'connections.csv');
    writeFileSync(answers, JSON.stringify({ kind: 'showSaveDialog', answer: table }));
    const exported = await time(async () => {
      await button('Export CSV').click();
      while (!existsSync(table)) await page.waitForTimeout(20);
    });
    return [
      { name: 'First rows of 10,000 accounts, after the click', value: firstRows, budget: 200 },
      { name: 'A letter typed into their search, slowest', value: letters, budget: 50 },
      { name: 'Any other answer after a change, slowest', value: delay, budget: 50 },
      { name: 'Import 10,000 LinkedIn connections', value: imported, budget: 5000 },
      { name: 'Export them', value: exported, budget: 10_000 },
    ].map((row) => ({ ...row, unit: 'ms' }));
  });
}

/** The demo user's accounts, many times over. */
async function fillBook(/** @type {string} */ home) {
  const module = await importSource('standins/services/backend/demo-accounts.ts');
  const { accounts, activities } = module.demoAccounts();
  const again = (/** @type {any[]} */ list, /** @type {number} */ count) =>
    Array.from({ length: count }, (_, index) => {
      const round = Math.floor(index / list.length);
      const one = list[index % list.length];
      return { ...one, id: round ? `${one.id}-${round}` : one.id, key: `${one.key}:${round}` };
    });
  await prepareDocument(home, 'accounts', {
    accounts: again(accounts, ACCOUNTS),
    activities: again(activities, ACTIVITIES),
  });
}

/** Runs in the page. */
function timeFirstRows() {
  const start = performance.now();
  /** @type {HTMLElement} */ (document.querySelector('[aria-label="Accounts"]')).click();
  return new Promise((resolve) => {
    const look = () => {
      if (document.querySelector('[aria-label^="Open "]')) resolve(performance.now() - start);
      else requestAnimationFrame(look);
    };
    look();
  });
}

/** Runs in the page: from a letter to the frame that shows it, also while answers come in. */
async function timeLetters() {
  const field = /** @type {HTMLInputElement} */ (
    document.querySelector('[aria-label="Search accounts"]')
  );
  const { set } = Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value') ?? {};
  let slowest = 0;
  for (const text of [...'oak line'].map((_, index, all) => all.slice(0, index + 1).join(''))) {
    const start = performance.now();
    set?.call(field, text);
    field.dispatchEvent(new Event('input', { bubbles: true }));
    await new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)));
    slowest = Math.max(slowest, performance.now() - start);
    await new Promise((resolve) => setTimeout(resolve, 400));
  }
  return slowest;
}

/** Renames an account and asks for something small until the change has long been written. */
async function longestAnswerAfterChange(/** @type {import('playwright-core').Page} */ page) {
  return page.evaluate(async () => {
    const ask = async (
      /** @type {Parameters<typeof window.api.tindral.apiProxy>} */ ...request
    ) => {
      const start = performance.now();
      const { data } = /** @type {any} */ (await window.api.tindral.apiProxy(...request));
      return { data, took: performance.now() - start };
    };
    const { data } = await ask('GET', '/accounts/entities?limit=1');
    await ask('PATCH', `/accounts/entities/${data.entities[0].id}`, { display_name: 'Renamed' });
    let slowest = 0;
    for (const start = performance.now(); performance.now() - start < 3000; ) {
      slowest = Math.max(slowest, (await ask('GET', '/feature-access/status')).took);
    }
    return slowest;
  });
}

function connections(/** @type {number} */ count) {
  const rows = Array.from(
    { length: count },
    (_, index) =>
      `New,Person ${index},https://www.linkedin.com/in/new-${index},,Engines,Analyst,05 Mar 2024`,
  );
  return ['First Name,Last Name,URL,Email Address,Company,Position,Connected On', ...rows].join(
    '\n',
  );
}

async function time(/** @type {() => Promise<void>} */ work) {
  const start = performance.now();
  await work();
  return performance.now() - start;
}

await runAlone(import.meta.url, benchAccounts);
