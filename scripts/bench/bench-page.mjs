// Opens a page of the renderer's that measures itself, built as users get it.
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';

const renderer = fileURLToPath(new URL('../../renderer', import.meta.url));

/** @typedef {import('../bench.mjs').Row} Row */

/**
 * @param {import('playwright-core').Browser} browser
 * @param {string} path of the page in the renderer's folder
 * @param {(page: import('playwright-core').Page) => Promise<Row[]>} measure
 */
export async function withBenchPage(browser, path, measure) {
  const outDir = await mkdtemp(join(tmpdir(), 'tindral-bench-'));
  const server = await serve(path, outDir);
  const page = await browser.newPage({ viewport: { width: 600, height: 900 } });
  try {
    await page.goto(`${server.resolvedUrls?.local[0]}${path}`);
    await page.waitForFunction('window.bench');
    return await measure(page);
  } finally {
    await page.close();
    await server.close();
    await rm(outDir, { recursive: true });
  }
}

async function serve(/** @type {string} */ path, /** @type {string} */ outDir) {
  const { build, preview } = await import('vite');
  const { default: react } = await import('@vitejs/plugin-react');
  const common = { configFile: /** @type {const} */ (false), root: renderer };
  // Whatever else has run in this process: what is measured is what users get.
  process.env.NODE_ENV = 'production';
  await build({
    ...common,
    logLevel: 'error',
    plugins: [react()],
    build: { outDir, rollupOptions: { input: join(renderer, path) } },
  });
  return preview({ ...common, build: { outDir }, preview: { port: 0, host: '127.0.0.1' } });
}

/** The value below which this share of all lies: 0.5 gives the median. */
export function part(/** @type {number[]} */ times, /** @type {number} */ share) {
  return times.toSorted((a, b) => a - b)[Math.floor(times.length * share)] ?? 0;
}
