// Holds the direction of imports between folders: the page and the main process meet only in the
// bridge, nothing of the product knows the stand-ins, and a screen reaches another only through its
// index file. The shell of the main process is what its features stand on.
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
  return Object.keys(ALLOWED).flatMap((folder) =>
    readdirSync(join(root, folder), { recursive: true, encoding: 'utf8' })
      .filter((name) => /\.tsx?$/.test(name) && !/(\.test|-fixture)\.tsx?$/.test(name))
      .flatMap((name) => checkFile(join(folder, name))),
  );
}

/** @returns {string[]} */
function checkFile(/** @type {string} */ file) {
  const source = readFileSync(join(root, file), 'utf8');
  const targets = [...source.matchAll(/(?:from|import)\s*\(?\s*['"](\.[^'"]*)['"]/g)];
  return targets.flatMap(([, target = '']) => {
    const imported = relative(root, join(root, dirname(file), target));
    const problem = judge(file.split(sep), imported.split(sep));
    return problem ? [`${file} imports ${imported}: ${problem}`] : [];
  });
}

/** @returns {string | undefined} what is wrong with the import, if anything */
export function judge(/** @type {string[]} */ from, /** @type {string[]} */ to) {
  const [folder = '', feature = ''] = from;
  const [target = '', targetFeature = '', ...rest] = to;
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
