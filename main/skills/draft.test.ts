import { expect, test } from 'vitest';
import { extractJSON, readFields } from './draft';

test.each([
  ['Here it is:\n```json\n{"a": {"b": 1}}\n```', { a: { b: 1 } }],
  ['{"steps": "say \\"{\\" and } then"} {"other": 1}', { steps: 'say "{" and } then' }],
  ['Use { as you like: {"a": 1}', undefined],
  ['{"a": "open', undefined],
  ['no object }', undefined],
])('the first object of %j is found', (text, expected) => {
  expect(extractJSON(text)).toEqual(expected);
});

test("a model's fields become those of a skill", () => {
  const fields = {
    name: `${'x'.repeat(120)}`,
    description: 7,
    instructions: ' 1. Look ',
    icon: 'x',
  };
  const skill = {
    name: 'x'.repeat(80),
    description: '',
    category: 'Custom',
    instructions: '1. Look',
  };
  expect(readFields(fields)).toEqual(skill);
  for (const [category, expected] of [
    [' newsletter', 'Newsletter'],
    ['Outreach', 'Sales'],
    ['constructor', 'Custom'],
  ])
    expect(readFields({ ...fields, category }).category).toBe(expected);
  expect(() => readFields([])).toThrow('Response is not a valid JSON object');
  expect(() => readFields({ name: ' ', instructions: 'x' })).toThrow(
    'Missing or empty "name" field',
  );
  expect(() => readFields({ name: 'x' })).toThrow('Missing or empty "instructions" field');
});
