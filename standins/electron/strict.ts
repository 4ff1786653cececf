const harmless = new Set([
  'then',
  'toJSON',
  'asymmetricMatch',
  'nodeType',
  '$$typeof',
  'constructor',
]);

/**
 * Refuses loudly what this stand-in doesn't hold. `owner` is the documented name of the object, so
 * that the message says what to add.
 */
export function strict<T>(owner: string, members: object): T {
  return new Proxy(members, {
    get(target, name, receiver) {
      if (typeof name === 'string' && !(name in target) && !harmless.has(name))
        throw new Error(
          `The Electron stand-in has no ${owner}.${name}. Add it in standins/electron.`,
        );
      return Reflect.get(target, name, receiver);
    },
  }) as T;
}
