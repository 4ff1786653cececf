/*
 * Feeds the reader a PDF fixture and tiny Office files zipped on the spot, holding only the parts
 * that the reader looks at.
 */
import { strToU8, zipSync } from 'fflate';
import { expect, test } from 'vitest';
import { readDocument } from './documents';
import { pdf } from './pdf-fixture';

const zip = (parts: Record<string, string>) =>
  Buffer.from(
    zipSync(Object.fromEntries(Object.entries(parts).map(([name, xml]) => [name, strToU8(xml)]))),
  );
// In the sheet, cells marked t="s" hold an index into the shared strings, so 1 gives Ada, while
// the unmarked 7 stands for itself.
test.each([
  ['pdf', pdf, 'Page 1\n\nOakline pays'],
  [
    'docx',
    zip({
      'word/document.xml':
        '<w:p><w:r><w:t>R&amp;D</w:t></w:r></w:p><w:p><w:t>by</w:t><w:tab/><w:t>May</w:t></w:p>',
    }),
    'R&D\nby\tMay\n',
  ],
  [
    'xlsx',
    zip({
      'xl/sharedStrings.xml': '<sst><si><t>Name</t></si><si><t>Ada</t></si></sst>',
      'xl/worksheets/sheet1.xml':
        '<row><c r="A1" t="s"><v>0</v></c></row><row><c r="A2" t="s"><v>1</v></c><c r="B2"><v>7</v></c></row>',
    }),
    'Name\nAda\t7\n',
  ],
])('the text of a %s document', async (type, bytes, text) => {
  expect(await readDocument(bytes, type)).toBe(text);
});
