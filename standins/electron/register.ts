import Module, { register } from 'node:module';
import { fileURLToPath } from 'node:url';

// Resolves the name `electron` to this folder's module, for every import that follows.
const standIn = new URL('./index.js', import.meta.url);
const hook = `export const resolve = (name, context, next) =>
  name === 'electron' ? { url: ${JSON.stringify(standIn.href)}, shortCircuit: true } : next(name, context);`;
register(`data:text/javascript,${encodeURIComponent(hook)}`);

// Libraries that are older than `import` ask in their own way.
const loader = Module as unknown as { _resolveFilename(name: string, ...rest: unknown[]): string };
const resolve = loader._resolveFilename;
loader._resolveFilename = (name, ...rest) =>
  name === 'electron' ? fileURLToPath(standIn) : resolve.call(loader, name, ...rest);
