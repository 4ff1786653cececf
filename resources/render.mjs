// Draws the PNG images from their SVG sources: `node resources/render.mjs`. Needs Chromium.
import { readFileSync } from 'node:fs';
import { chromium } from 'playwright-core';

const images = [
  { source: 'bird.svg', target: 'bird.png', size: 128 },
  { source: 'logo.svg', target: 'logo.png', size: 128 },
  { source: 'logo.svg', target: 'icon.png', size: 512 },
];
/**
 * Names are resolved beside this script, so it can be started from any directory.
 */
const file = (/** @type {string} */ name) => new URL(name, import.meta.url);

const browser = await chromium.launch({
  executablePath: process.env.CHROMIUM_PATH ?? '/usr/bin/chromium',
});
for (const { source, target, size } of images) {
  const page = await browser.newPage({ viewport: { width: size, height: size } });
  // The SVG stands inline without a margin, as wide as the viewport, so the screenshot holds the
  // square image alone.
  await page.setContent(`<style>body{margin:0}svg{display:block;width:${size}px}</style>
    ${readFileSync(file(source), 'utf8')}`);
  // `omitBackground` keeps the empty parts transparent instead of white.
  await page.screenshot({ path: file(target).pathname, omitBackground: true });
}
await browser.close();
