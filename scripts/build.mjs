// Builds everything into dist/: the main process, the preload scripts, the page and the stand-ins.
// `node scripts/build.mjs [name…]` builds only the named parts.
import { readFileSync } from 'node:fs';
import { builtinModules } from 'node:module';
import { dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { build, loadEnv } from 'vite';

const root = join(dirname(fileURLToPath(import.meta.url)), '..');
const path = (/** @type {string} */ relative) => join(root, relative);
const builtins = [...builtinModules, ...builtinModules.map((name) => `node:${name}`)];

/** A bundle that Node or Electron's main process runs. */
function nodeBundle(
  /** @type {string} */ outDir,
  /** @type {Record<string, string>} */ input,
  /** @type {string[]} */ outside = [],
) {
  const external = ['electron', ...outside];
  return {
    // Everything but the platform goes into the bundle: it starts faster from one file.
    ssr: { noExternal: true, external },
    build: {
      ssr: true,
      outDir: path(outDir),
      emptyOutDir: true,
      target: 'node20',
      minify: false,
      sourcemap: true,
      rollupOptions: {
        input: Object.fromEntries(Object.entries(input).map(([name, file]) => [name, path(file)])),
        external: [...external, ...builtins],
        output: { format: 'es', entryFileNames: '[name].js', chunkFileNames: '[name].js' },
      },
    },
  };
}

/** A sandboxed preload script: one CommonJS file that may require nothing but electron. */
function preloadBundle(/** @type {string} */ name) {
  return {
    build: {
      outDir: path('dist/bridge'),
      // Its neighbours are built at the same time.
      emptyOutDir: false,
      target: 'chrome120',
      minify: false,
      lib: { entry: path(`bridge/${name}.ts`), formats: ['cjs'], fileName: () => `${name}.cjs` },
      rollupOptions: { external: ['electron'] },
    },
  };
}

async function pageBundle() {
  const { default: react } = await import('@vitejs/plugin-react');
  const { version } = JSON.parse(readFileSync(path('package.json'), 'utf8'));
  return {
    define: { 'import.meta.env.VITE_VERSION': JSON.stringify(version) },
    root: path('renderer'),
    envDir: root,
    base: './',
    plugins: [react(), allowFilms()],
    build: { outDir: path('dist/renderer'), emptyOutDir: true, target: 'chrome120' },
  };
}

/** Lets the page embed the films whose addresses this build sets, and nothing else. */
function allowFilms() {
  const films = Object.entries(loadEnv('production', root, 'VITE_'))
    .filter(([name, url]) => name.endsWith('_VIDEO_URL') && URL.canParse(url))
    .map(([, url]) => new URL(url).origin);
  return {
    name: 'allow-films',
    transformIndexHtml: (/** @type {string} */ html) =>
      films.length > 0
        ? html.replace("; base-uri 'none'", `; frame-src ${films.join(' ')}; base-uri 'none'`)
        : html,
  };
}

/** @type {Record<string, () => any>} */
const parts = {
  main: () => nodeBundle('dist/main', { index: 'main/index.ts' }),
  bridge: () => preloadBundle('preload'),
  widget: () => preloadBundle('recording-widget-preload'),
  overlay: () => preloadBundle('detection-overlay-preload'),
  renderer: pageBundle,
  electron: () =>
    nodeBundle('dist/standins/electron', {
      index: 'standins/electron/index.ts',
      register: 'standins/electron/register.ts',
      display: 'standins/electron/display.ts',
      paths: 'standins/electron/paths.ts',
      'single-instance': 'standins/electron/single-instance.ts',
    }),
  services: () => nodeBundle('dist/standins/services', { index: 'standins/services/main.ts' }),
  gateway: () =>
    nodeBundle('dist/standins/gateway', { index: 'standins/gateway/main.ts' }, ['playwright-core']),
};

const names = process.argv.length > 2 ? process.argv.slice(2) : Object.keys(parts);
const unknown = names.find((name) => !parts[name]);
if (unknown) {
  console.error(`No such part: ${unknown}. There are ${Object.keys(parts).join(', ')}.`);
  process.exit(2);
}
await Promise.all(
  names.map(async (name) =>
    build({ configFile: false, logLevel: 'warn', root, ...(await parts[name]?.()) }),
  ),
);
