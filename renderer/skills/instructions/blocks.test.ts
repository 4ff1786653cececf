/*
 * Checks how parseBlocks splits instructions, by turning each block into a short string and
 * comparing the lists. The strings carry the fields of each block type, so a wrong level, number
 * or marker shows up as well as a wrong type.
 */
import { expect, test } from 'vitest';
import { type InstructionBlock, parseBlocks } from './blocks';

/** One word a block, with what it holds. */
const show = (block: InstructionBlock): string => {
  switch (block.type) {
    case 'blank':
      return 'blank';
    case 'code':
      return `code ${block.lang}: ${block.lines.join('|')}`;
    case 'heading':
      return `h${block.level}: ${block.text}`;
    case 'step':
      return [
        `${block.number}: ${block.text}`,
        ...block.subs.map(({ marker, text }) => `${marker || '-'} ${text}`),
      ].join(' / ');
    default:
      return `${block.type}: ${block.text}`;
  }
};

// A detail needs two leading whitespace characters, so " a. b" and a single tab before "c. d" fall
// into a paragraph. In the code case "```gone" only closes the first block and its word is
// dropped, while "``` sh " opens the next, which runs to the end of the text.
test.each([
  ['', []],
  [' \n\n ', ['blank']],
  ['1. A\n   a. b\n  – c\n2) D', ['1: A / a b / - c', '2: D']],
  ['01. A\n a. b\n\tc. d', ['01: A', 'paragraph: a. b c. d']],
  ['1. A\n- b\n\n   - c', ['1: A', 'bullet: b', 'blank', 'bullet: c']],
  ['1. A\n   B. c\n  2. D', ['1: A', 'paragraph: B. c', '2: D']],
  [
    'one\n  two\nthree\n#four\n##### five\n# six',
    ['paragraph: one two three', 'paragraph: #four', 'paragraph: ##### five', 'h1: six'],
  ],
  ['```js\n  a\n```gone\n``` sh \nb\n', ['code js:   a', 'code sh: b|']],
  ['text\n1. \n- \nmore', ['paragraph: text', 'paragraph: 1. ', 'paragraph: -  more']],
])('%j is laid out as %j', (text, expected) => {
  expect(parseBlocks(text).map(show)).toEqual(expected);
});
