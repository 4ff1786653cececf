/**
 * Carries values between processes and between a page's worlds with the rules of structured clone:
 * dates, byte arrays, maps, undefined and shared references cross intact; functions and the page's
 * own objects don't.
 *
 * The function is also written into pages as text, so it may use nothing outside itself.
 */
export function createCodec() {
  /** Lets a caller carry what a plain copy can't: functions and promises between two worlds. */
  interface Extension {
    /**
     * Gets functions and promises; what it returns goes into the JSON text as it is, so it must be
     * something `JSON.stringify` can write.
     */
    encode(value: unknown): unknown;
    decode(reference: unknown): unknown;
  }
  // The form of what JSON can't write directly: `$` names the kind, `v` holds the content, and `t`
  // a view's type, a pattern's flags or an error's name.
  type Tagged = { $: string; v?: unknown; t?: string };

  const refuse = () => {
    throw new Error('An object could not be cloned.');
  };

  const toBase64 = (bytes: Uint8Array): string => {
    // The offset and length are needed because a view may show just part of its buffer.
    if (typeof Buffer !== 'undefined')
      return Buffer.from(bytes.buffer, bytes.byteOffset, bytes.byteLength).toString('base64');
    let text = '';
    // Taken in pieces of 32,768 bytes, since each byte becomes an argument of the call and engines
    // limit how many one call may have.
    for (let at = 0; at < bytes.length; at += 0x8000)
      text += String.fromCharCode(...bytes.subarray(at, at + 0x8000));
    return btoa(text);
  };

  const fromBase64 = (text: string): Uint8Array<ArrayBuffer> =>
    Uint8Array.from(atob(text), (character) => character.charCodeAt(0));

  function encode(root: unknown, extension?: Extension): string {
    // Numbers objects in the order they are met, the root being 0. `decode` counts its own objects
    // into `known` in the same order, so both sides must number exactly the same kinds of value,
    // each before its contents.
    const seen = new Map<object, number>();

    const record = (value: object) => {
      // Without a prototype, setting the key `__proto__` stores an ordinary property.
      const copy: Record<string, unknown> = Object.create(null);
      for (const key of Object.keys(value)) copy[key] = pack((value as never)[key]);
      // A record that looks like one of our tags is wrapped, so that it can't be taken for one.
      return Object.hasOwn(copy, '$') ? { $: 'record', v: copy } : copy;
    };

    const pack = (value: unknown): unknown => {
      switch (typeof value) {
        case 'string':
        case 'boolean':
          return value;
        case 'number':
          // JSON would turn NaN and the infinities into null and -0 into 0, so these travel as
          // text: NaN becomes `{ $: 'number', v: 'NaN' }`.
          return Number.isFinite(value) && !Object.is(value, -0)
            ? value
            : { $: 'number', v: Object.is(value, -0) ? '-0' : String(value) };
        case 'undefined':
          return { $: 'undefined' };
        case 'bigint':
          return { $: 'bigint', v: String(value) };
        case 'symbol':
          return refuse();
      }
      if (value === null) return null;
      const object = value as object;
      const reference = seen.get(object);
      // Compared with undefined because 0 is a valid number: a root that holds itself as `self`
      // becomes `{ self: { $: 'same', v: 0 } }`.
      if (reference !== undefined) return { $: 'same', v: reference };
      // Handled before the numbering below, since `decode` doesn't keep what an extension returns;
      // a number used up here would shift the later references.
      if (typeof object === 'function' || object instanceof Promise)
        return extension ? { $: 'extension', v: extension.encode(object) } : refuse();
      seen.set(object, seen.size);

      // `Array.from` also visits the holes of a sparse array, which arrive as undefined.
      if (Array.isArray(object)) return Array.from(object, pack);
      const tag = Object.prototype.toString.call(object).slice(8, -1);
      if (ArrayBuffer.isView(object)) {
        const { buffer, byteOffset, byteLength } = object;
        const type = tag === 'DataView' || tag.endsWith('Array') ? tag : 'Uint8Array';
        // Just the bytes in view are sent: a one-byte view at offset 1 of `[0, 255]` carries 255
        // alone and arrives at offset 0 of a buffer of its own.
        return { $: 'bytes', t: type, v: toBase64(new Uint8Array(buffer, byteOffset, byteLength)) };
      }
      switch (tag) {
        case 'Object':
          return record(object);
        case 'Date':
          // Packed as a number, so that an invalid date's NaN survives.
          return { $: 'date', v: pack((object as Date).getTime()) };
        case 'ArrayBuffer':
          return { $: 'bytes', t: tag, v: toBase64(new Uint8Array(object as ArrayBuffer)) };
        case 'Map':
          return { $: 'map', v: Array.from(object as Map<unknown, unknown>, (e) => e.map(pack)) };
        case 'Set':
          return { $: 'set', v: Array.from(object as Set<unknown>, pack) };
        case 'RegExp':
          return { $: 'regexp', t: (object as RegExp).flags, v: (object as RegExp).source };
        case 'Error': {
          const { name, message, stack } = object as Error;
          return { $: 'error', t: String(name), v: [String(message), String(stack ?? '')] };
        }
      }
      return refuse();
    };

    return JSON.stringify(pack(root));
  }

  function decode(text: string, extension?: Extension): unknown {
    // The counterpart of `seen`: a container goes in before its contents are unpacked, so a
    // reference inside a circle finds its half-filled target.
    const known: object[] = [];
    const keep = <T extends object>(object: T): T => {
      known.push(object);
      return object;
    };

    const record = (source: object) => {
      const copy = keep({});
      for (const [key, value] of Object.entries(source)) {
        // Defined, not assigned: "__proto__" is a name like any other here.
        const property = { value: unpack(value), writable: true, enumerable: true };
        Object.defineProperty(copy, key, { ...property, configurable: true });
      }
      return copy;
    };

    const unpack = (value: unknown): unknown => {
      if (typeof value !== 'object' || value === null) return value;
      if (Array.isArray(value)) {
        const list: unknown[] = keep([]);
        for (const entry of value) list.push(unpack(entry));
        return list;
      }
      // `encode` wraps a record that has its own `$`, so an object without one is plain data and
      // an object with one is a tag.
      if (!Object.hasOwn(value, '$')) return record(value);
      const { $: kind, v, t = '' } = value as Tagged;
      switch (kind) {
        case 'record':
          return record(v as object);
        case 'number':
          return Number(v);
        case 'undefined':
          return undefined;
        case 'bigint':
          return BigInt(v as string);
        case 'same':
          return known[v as number];
        case 'date':
          return keep(new Date(unpack(v) as number));
        case 'bytes': {
          const { buffer } = fromBase64(v as string);
          if (t === 'ArrayBuffer') return keep(buffer);
          const View = (globalThis as never)[t] as new (buffer: ArrayBuffer) => ArrayBufferView;
          return keep(new View(buffer));
        }
        case 'map': {
          const map = keep(new Map());
          for (const [key, entry] of v as [unknown, unknown][]) map.set(unpack(key), unpack(entry));
          return map;
        }
        case 'set': {
          const set = keep(new Set());
          for (const entry of v as unknown[]) set.add(unpack(entry));
          return set;
        }
        case 'regexp':
          return keep(new RegExp(v as string, t));
        case 'error': {
          const [message, stack] = v as [string, string];
          const types: Record<string, ErrorConstructor> = { TypeError, RangeError, SyntaxError };
          // An error named other than these three arrives as a plain `Error`.
          const error = keep(new (types[t] ?? Error)(message));
          Object.defineProperty(error, 'stack', {
            value: stack,
            writable: true,
            configurable: true,
          });
          return error;
        }
        case 'extension':
          return extension ? extension.decode(v) : refuse();
      }
      return refuse();
    };

    return unpack(JSON.parse(text));
  }

  return { encode, decode };
}

export type Codec = ReturnType<typeof createCodec>;
