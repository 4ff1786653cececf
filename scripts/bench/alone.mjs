import { pathToFileURL } from 'node:url';
import { findBrowser } from '../setup.mjs';

/** @typedef {import('../bench.mjs').Row} Row */

/**
 * Runs a benchmark by itself when its file is the program.
 * @param {string} url of the file
 * @param {() => Promise<Row[]>} bench
 */
export async function runAlone(url, bench) {
  if (process.argv[1] && url === pathToFileURL(process.argv[1]).href) console.table(await bench());
}

/**
 * The same for one that needs a browser.
 * @param {string} url
 * @param {(browser: import('playwright-core').Browser) => Promise<Row[]>} bench
 */
export function runInBrowser(url, bench) {
  return runAlone(url, async () => {
    const { chromium } = await import('playwright-core');
    const browser = await chromium.launch({
      executablePath: findBrowser(),
      args: ['--no-sandbox'],
    });
    const rows = await bench(browser);
    await browser.close();
    return rows;
  });
}
