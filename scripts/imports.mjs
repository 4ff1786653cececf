// Holds the direction of imports between folders: the page and the main process meet only in the
// bridge, nothing of the product knows the stand-ins, and a screen reaches another only through its
// index file. The shell of the main process is what its features stand on. What only helps tests and
// benchmarks is named "…-fixture": it may use everything, and nothing of the product may use it.
import { readdirSync, readFileSync } from 'node:fs';
import { dirname, join, relative, sep } from 'node:path';
import { root } from './setup.mjs';

/** @type {Record<string, string[]>} folder → the folders it may import from */
const ALLOWED = {
  main: ['main', 'bridge'],
  bridge: ['bridge'],
  renderer: ['renderer', 'bridge', 'resources'],
};
/** Folders of the page that every screen may use freely. */
const COMMON = ['app', 'ui'];
/** Who may use the main view. */
const HOLDERS = ['app', 'main-view'];

/** @returns {string[]} a sentence for each import that goes the wrong way */
export function wrongImports() {
  const imports = Object.keys(ALLOWED).flatMap((folder) =>
    readdirSync(join(root, folder), { recursive: true, encoding: 'utf8' })
      .filter((name) => /\.tsx?$/.test(name) && !/(\.test|-fixture)\.tsx?$/.test(name))
      .flatMap((name) => importsOf(join(folder, name))),
  );
  const wrong = imports.flatMap(([file, imported]) => {
    const problem = judge(file.split(sep), imported.split(sep));
    return problem ? [`${file} imports ${imported}: ${problem}`] : [];
  });
  const circle = findCircle(
    imports.map(([file, imported]) => [featureOf(file), featureOf(imported)]),
  );
  return circle ? [...wrong, `These screens import each other: ${circle.join(' → ')}`] : wrong;
}

/** @returns {[string, string][]} the file with each of those that it imports */
function importsOf(/** @type {string} */ file) {
  const source = readFileSync(join(root, file), 'utf8');
  const targets = [...source.matchAll(/(?:from|import)\s*\(?\s*['"](\.[^'"]*)['"]/g)];
  return targets.map(([, target = '']) => [
    file,
    relative(root, join(root, dirname(file), target)),
  ]);
}

/** @returns {string} the screen that a file belongs to, or nothing */
function featureOf(/** @type {string} */ file) {
  const [folder, feature = ''] = file.split(sep);
  return folder === 'renderer' && !COMMON.includes(feature) ? feature : '';
}

/** @returns {string[] | undefined} names that lead back to the first one */
export function findCircle(/** @type {string[][]} */ imports) {
  /** @type {Map<string, Set<string>>} */
  const targets = new Map();
  for (const [from = '', to = ''] of imports)
    if (from && to && from !== to) targets.set(from, (targets.get(from) ?? new Set()).add(to));
  const done = new Set();
  /** @returns {string[] | undefined} */
  const follow = (/** @type {string} */ name, /** @type {string[]} */ path) => {
    if (path.includes(name)) return [...path.slice(path.indexOf(name)), name];
    if (done.has(name)) return undefined;
    for (const next of targets.get(name) ?? []) {
      const circle = follow(next, [...path, name]);
      if (circle) return circle;
    }
    done.add(name);
    return undefined;
  };
  for (const name of targets.keys()) {
    const circle = follow(name, []);
    if (circle) return circle;
  }
  return undefined;
}

/** @returns {string | undefined} what is wrong with the import, if anything */
export function judge(/** @type {string[]} */ from, /** @type {string[]} */ to) {
  const [folder = '', feature = ''] = from;
  const [target = '', targetFeature = '', ...rest] = to;
  if (/-fixture(\.\w+)?$/.test(to.join('/'))) return 'only tests and benchmarks may use a fixture';
  if (!ALLOWED[folder]?.includes(target)) return `${folder} may not use ${target}`;
  if (folder === 'main' && feature === 'shell' && target === 'main' && targetFeature !== 'shell') {
    return 'every feature stands on the shell: it may know none';
  }
  if (target === 'renderer' && targetFeature === 'main-view' && !HOLDERS.includes(feature)) {
    return 'the main view holds the features together: none may know it';
  }
  if (target !== 'renderer' || feature === targetFeature || COMMON.includes(targetFeature)) return;
  if (rest.length > 0 && rest.join('/') !== 'index') {
    return `use renderer/${targetFeature} through its index`;
  }
}
