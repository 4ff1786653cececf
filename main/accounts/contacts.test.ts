/*
 * Checks how records of loose shape become contacts: which keys are understood, what is found in
 * free text and which records are left out. Each case lists only the fields it is about.
 */
import { expect, test } from 'vitest';
import { normalizeContacts } from './contacts';

// Where two keys mean the same field, the later one wins, as with mail and email. A blank email
// counts as none, so the notes are searched instead.
test.each([
  [{ 'Full Name': ' Ada Maria Byron ' }, { first_name: 'Ada', last_name: 'Maria Byron' }],
  [{ name: 'Ada' }, { display_name: 'Ada', first_name: null, last_name: null }],
  [
    { first_name: 'A', name: 'Ada Byron' },
    { display_name: 'Ada Byron', last_name: null },
  ],
  [
    {
      'E-Mail': 'a@b.co',
      'Given-Name': 'Ada',
      'JOB TITLE': 'Analyst',
      ' Organisation ': 'Engines',
    },
    { email: 'a@b.co', first_name: 'Ada', title: 'Analyst', company: 'Engines' },
  ],
  [{ mail: 'old@b.co', email: 'new@b.co' }, { email: 'new@b.co' }],
  [{ email: '  ', notes: 'write to ada@engines.example.' }, { email: 'ada@engines.example' }],
  [
    { about: 'see https://www.linkedin.com/in/ada-b/ there' },
    { linkedin_url: 'https://www.linkedin.com/in/ada-b/' },
  ],
  [{ phone: 15550123 }, { phone: '15550123', confidence_state: 'provisional', source: 'openclaw' }],
])('%j', (raw, expected) => {
  expect(normalizeContacts(raw)).toEqual([expect.objectContaining(expected)]);
});

test('what names nobody is left out, and long texts cost no time', () => {
  const started = performance.now();
  const long = { notes: `${'a'.repeat(1_000_000)} @` };
  // A bare string isn't a record even if it is an address, and a company alone names no person.
  expect(normalizeContacts([null, 5, 'ada@b.co', { company: 'Engines' }, long])).toEqual([]);
  expect(normalizeContacts(null)).toEqual([]);
  // The plain pattern takes minutes over it.
  expect(performance.now() - started).toBeLessThan(5000);
});
