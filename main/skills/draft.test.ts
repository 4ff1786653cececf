/*
 * Checks the way from a goal to a skill against started services, and then the two steps that read
 * a model's answer on their own: finding the JSON object and turning its fields into a skill. The
 * first test depends on its order, as each stage sets up one more thing that `generateSkill`
 * needs.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { DEMO_USER, startServices } from '../../standins/services';
import { createApiClient } from '../backend/api-client';
import { createAuthService } from '../sign-in/auth-service';
import { extractJSON, generateSkill, readFields } from './draft';

test('a goal becomes a skill with steps', async () => {
  vi.stubEnv('ANTHROPIC_API_KEY', '');
  await expect(generateSkill('x')).rejects.toThrow('Not connected to Tindral backend');
  const services = await startServices();
  onTestFinished(() => services.close());
  // The store never yields a session, so the test begins signed out and "Not authenticated" can be
  // seen before the login.
  const store = {
    persistSession: () => {},
    getStoredSession: () => null,
    clearStoredSession: () => {},
  };
  const auth = createAuthService(services.supabaseUrl, services.anonKey, { store });
  createApiClient(services.apiUrl);
  await expect(generateSkill('x')).rejects.toThrow('Not authenticated');

  await auth.login(DEMO_USER.email, DEMO_USER.password);
  expect(await generateSkill('Every Monday list quiet companies and draft a note')).toEqual({
    name: 'List Quiet Companies and Draft',
    description: 'Every Monday list quiet companies and draft a note',
    category: 'Sales',
    instructions:
      '1. List quiet companies\n2. Draft a note\n3. Show me the result, the most important first',
  });
});

// In the second case the braces inside the string don't count, so the object ends before
// `{"other": 1}`. In the third the loose brace opens a level that is never closed: the depth goes
// 1, 2, 1. In the fourth the string has no end, so the depth stays at 1.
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
  // The name is cut from 120 to 80 characters, a description that is no text becomes empty, a
  // missing category becomes "Custom" and the unknown `icon` is dropped.
  const skill = {
    name: 'x'.repeat(80),
    description: '',
    category: 'Custom',
    instructions: '1. Look',
  };
  expect(readFields(fields)).toEqual(skill);
  // One word for each way to a category: the exact name after trimming and ignoring case, an
  // alias, and a word that every plain object inherits and that must not pass for an alias.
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
