/*
 * Sends values through `encode` and `decode` and holds the copies against what `structuredClone`
 * gives. The first test covers kinds of value that plain JSON would lose or change, the second
 * covers cycles, a `__proto__` key and the refusal of functions.
 */
import { expect, test } from 'vitest';
import { createCodec } from './clone';

const { encode, decode } = createCodec();

test('copies what structured clone copies', () => {
  const shared = { name: 'both' };
  const values = {
    numbers: [Number.NaN, -0, Number.POSITIVE_INFINITY, 1.5],
    absent: undefined,
    date: new Date(Number.NaN),
    bytes: new Uint8Array([0, 255]).subarray(1),
    words: new Uint16Array([1, 65535]),
    buffer: new ArrayBuffer(2),
    map: new Map<unknown, unknown>([[{ key: 1 }, new Set([2n])]]),
    pattern: /a"b/gi,
    error: new RangeError('too far'),
    looksLikeATag: { $: 'date', v: 5 },
    shared: [shared, shared],
  };
  const copy = decode(encode(values)) as typeof values;
  expect(copy).toEqual(structuredClone(values));
  expect(copy.shared[0]).toBe(copy.shared[1]);
});

test('keeps circles, takes no prototype from outside, and refuses functions', () => {
  const circle: { self?: unknown } = {};
  circle.self = circle;
  const copy = decode(encode(circle)) as typeof circle;
  expect(copy.self).toBe(copy);
  // `JSON.parse` makes `__proto__` an own property, where an object literal would set the
  // prototype, so the key really passes through `encode`.
  const outside = JSON.parse('{"__proto__": {"admin": true}}');
  expect((decode(encode(outside)) as { admin?: boolean }).admin).toBeUndefined();
  expect(() => encode({ deep: [() => 1] })).toThrow('An object could not be cloned.');
});
