// Opens the application with services of its own, signed in as the demo user.
import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { runnerImport } from 'vite';
import { newHome, runApp, runServices, servicesEnv } from '../run-app.mjs';

const root = fileURLToPath(new URL('../..', import.meta.url));

/** @typedef {Awaited<ReturnType<typeof runApp>>} App */

/**
 * @template Result
 * @param {{ home?: string, env?: Record<string, string> }} options
 * @param {(app: App) => Promise<Result>} measure
 */
export async function withApp({ home = newHome(), env }, measure) {
  const services = await runServices({ home });
  const app = await runApp({ home, env: { ...servicesEnv(services), ...env } });
  try {
    await app.page.evaluate('api.auth.login("demo@tindral.local", "tindral-demo")');
    return await measure(app);
  } finally {
    await app.quit();
    await services.stop();
  }
}

/** A module of the repository, as it stands in TypeScript. */
export async function importSource(/** @type {string} */ path) {
  const { module } = await runnerImport(`${root}${path}`, { configFile: false, root });
  return module;
}

/**
 * Writes what the services are to know of the demo user when they start.
 * @param {string} home
 * @param {string} name of the document
 * @param {object} content
 */
export async function prepareDocument(home, name, content) {
  const { DEMO_USER } = await importSource('standins/services/demo.ts');
  mkdirSync(join(home, 'services'), { recursive: true });
  writeFileSync(join(home, `services/${name}-${DEMO_USER.id}.json`), JSON.stringify(content));
}
