/*
 * Checks the titles that `summarizeAsTask` makes from requests, one table row per path through it:
 * a verb with its object, a question with or without a topic, a plain clause, and text cut for
 * length.
 */
import { expect, test } from 'vitest';
import { summarizeAsTask } from './summarize-as-task';

// "Hey there" loses just "Hey", so the clause before the comma is "there". "find it" is no verb
// match, because an object needs three characters, and comes out through the clause path.
test.each([
  [
    'Hey, can you please find 20 marketing leads in Boston and then email them',
    'Find 20 marketing leads in Boston',
  ],
  ['SEARCH FOR investors in fintech.', 'Search for investors in fintech'],
  ['Help me to write a follow-up for the pricing call', 'Write a follow-up for the pricing call'],
  ['Hey there, find leads in Denver', 'There'],
  [
    'research the competitive landscape of mid-market logistics software vendors in Europe',
    'Research the competitive landscape of mid-market logistics',
  ],
  ['What meetings do I have tomorrow?', 'Check meetings'],
  ['Could I get a list of leads', 'Check leads'],
  ['Is there anything new today?', 'Question'],
  ['quarterly pipeline review notes, with numbers', 'Quarterly pipeline review notes'],
  [
    'Thx. Then compile everything into a one-page brief for the board and our investors',
    'Thx. Then compile everything into a one-page brief f...',
  ],
  ['find it', 'Find it'],
  ['find leads in Rome\nbecause we open there', 'Find leads in Rome'],
  ['a'.repeat(60), `A${'a'.repeat(54)}`],
])('"%s" is "%s"', (request, title) => {
  expect(summarizeAsTask(request)).toBe(title);
});
