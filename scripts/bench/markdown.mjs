// How fast a conversation opens and a long reply grows, in a real browser. `npm run bench` runs
// it with the others; on its own: `node scripts/bench/markdown.mjs`.
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { fileURLToPath, pathToFileURL } from 'node:url';
import { findBrowser } from '../setup.mjs';

const renderer = fileURLToPath(new URL('../../renderer', import.meta.url));

/**
 * @param {import('playwright-core').Browser} browser
 * @returns {Promise<{ name: string, value: number, budget: number, unit: string }[]>}
 */
export async function benchMarkdown(browser) {
  const outDir = await mkdtemp(join(tmpdir(), 'tindral-bench-'));
  const server = await serve(outDir);
  const page = await browser.newPage({ viewport: { width: 600, height: 900 } });
  try {
    await page.goto(`${server.resolvedUrls?.local[0]}chat/bench.html`);
    await page.waitForFunction('window.bench');
    /** @type {{ first: number, all: number }[]} */
    const openings = [];
    for (let time = 0; time < 5; time++) openings.push(await page.evaluate('bench.open()'));
    const { frames, touched } = await page.evaluate('bench.stream()');
    return [
      {
        name: 'Open a conversation of 100 long messages, median',
        value: part(
          openings.map(({ first }) => first),
          0.5,
        ),
        budget: 100,
        unit: 'ms',
      },
      {
        name: 'Draw the rest of it, median',
        value: part(
          openings.map(({ all }) => all),
          0.5,
        ),
        budget: 3000,
        unit: 'ms',
      },
      {
        name: 'Grow a reply of 32 kB, p95 of a frame',
        value: part(frames, 0.95),
        budget: 8,
        unit: 'ms',
      },
      { name: 'Other messages redrawn meanwhile', value: touched, budget: 0, unit: '' },
    ];
  } finally {
    await page.close();
    await server.close();
    await rm(outDir, { recursive: true });
  }
}

async function serve(/** @type {string} */ outDir) {
  const { build, preview } = await import('vite');
  const { default: react } = await import('@vitejs/plugin-react');
  const common = { configFile: /** @type {const} */ (false), root: renderer };
  // Whatever else has run in this process: what is measured is what users get.
  process.env.NODE_ENV = 'production';
  await build({
    ...common,
    logLevel: 'error',
    plugins: [react()],
    build: { outDir, rollupOptions: { input: join(renderer, 'chat/bench.html') } },
  });
  return preview({ ...common, build: { outDir }, preview: { port: 0, host: '127.0.0.1' } });
}

function part(/** @type {number[]} */ times, /** @type {number} */ share) {
  return times.toSorted((a, b) => a - b)[Math.floor(times.length * share)] ?? 0;
}

if (process.argv[1] && import.meta.url === pathToFileURL(process.argv[1]).href) {
  const { chromium } = await import('playwright-core');
  const browser = await chromium.launch({
    executablePath: findBrowser(),
    args: ['--no-sandbox'],
  });
  console.table(await benchMarkdown(browser));
  await browser.close();
}
