/*
 * Turns a document's bytes into plain text, by its type. Word and Excel files are unzipped, and
 * their XML is cut into lines and tabs with patterns, not parsed. The structure has to become line
 * breaks and tabs before the remaining tags are stripped.
 */
import { strFromU8, unzipSync } from 'fflate';
import { extractText, getDocumentProxy } from 'unpdf';
import { decodeText } from '../../bridge/shared/decode-text';

/** The text of a document, as a model can read it. */
export async function readDocument(bytes: Buffer, type: string): Promise<string> {
  switch (type) {
    case 'pdf': {
      // PDF.js wants a plain Uint8Array, not a Buffer. The text comes as one string for each page.
      const { text } = await extractText(await getDocumentProxy(new Uint8Array(bytes)));
      return text.map((page, index) => `Page ${index + 1}\n\n${page}`).join('\n\n');
    }
    case 'docx':
      return readWord(bytes);
    case 'xlsx':
      return readExcel(bytes);
    case 'csv':
      return decodeText(bytes);
    default:
      throw new Error('Only PDF, Word, Excel and CSV documents can be read.');
  }
}

/** Such documents are zipped XML. An unpacked part may be far larger than the file. */
const MAX_PART_BYTES = 50 * 1024 * 1024;

function partsOf(bytes: Buffer, isWanted: (name: string) => boolean): Map<string, string> {
  // Decides by the size that the archive declares, before a part is unpacked; a part left out
  // counts as absent.
  const filter = ({ name, originalSize }: { name: string; originalSize: number }) =>
    isWanted(name) && originalSize < MAX_PART_BYTES;
  const parts = Object.entries(unzipSync(bytes, { filter }));
  return new Map(parts.map(([name, part]) => [name, strFromU8(part)]));
}

function readWord(bytes: Buffer): string {
  const xml = partsOf(bytes, (name) => name === 'word/document.xml').get('word/document.xml') ?? '';
  return textIn(xml.replace(/<\/w:(?:p|tr)>/g, '\n').replace(/<w:tab\/>|<\/w:tc>/g, '\t'));
}

/** Each sheet as lines of cells, with tabs between them. */
function readExcel(bytes: Buffer): string {
  const parts = partsOf(bytes, (name) =>
    /^xl\/(?:sharedStrings|worksheets\/[^/]+)\.xml$/.test(name),
  );
  const texts = (parts.get('xl/sharedStrings.xml') ?? '').split('</si>').map(textIn);
  // What remains in the map is then sheets only.
  parts.delete('xl/sharedStrings.xml');
  const cell = ([, attributes = '', content = '']: RegExpExecArray) =>
    attributes.includes('t="s"') ? texts[Number(textIn(content))] : textIn(content);
  const row = (xml: string) =>
    [...xml.matchAll(/<c\b([^>]*[^/])>(.*?)<\/c>/gs)].map(cell).join('\t');
  return [...parts.values()].map((sheet) => sheet.split('</row>').map(row).join('\n')).join('\n\n');
}

const ENTITIES: Record<string, string> = { lt: '<', gt: '>', quot: '"', apos: "'", amp: '&' };

function textIn(xml: string): string {
  // Tags go first, so that a decoded &lt; isn't taken for one. Entities are decoded in a single
  // pass: &amp;lt; becomes &lt; and no further. Unknown names stay as they are.
  return xml
    .replace(/<[^>]*>/g, '')
    .replace(/&(?:#(\d+)|(\w+));/g, (whole, code, name) =>
      code ? String.fromCodePoint(Number(code)) : (ENTITIES[name] ?? whole),
    );
}
