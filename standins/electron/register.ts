import { register } from 'node:module';

// Resolves the name `electron` to this folder's module, for every import that follows.
const standIn = new URL('./index.js', import.meta.url).href;
const hook = `export const resolve = (name, context, next) =>
  name === 'electron' ? { url: ${JSON.stringify(standIn)}, shortCircuit: true } : next(name, context);`;
register(`data:text/javascript,${encodeURIComponent(hook)}`);
