import { isUtf8 } from 'node:buffer';

/** What Windows-1252 has where Latin-1 has control characters; Node's own decoder leaves those. */
const WINDOWS_SIGNS = '€\x81‚ƒ„…†‡ˆ‰Š‹Œ\x8dŽ\x8f\x90‘’“”•–—˜™š›œ\x9džŸ';

/**
 * Spreadsheets save in UTF-8, in UTF-16 with a mark at the beginning, or as Windows always did. What
 * is no text in any of these, such as an Excel file, is refused with a sentence for whoever chose it.
 */
export function decodeText(bytes: Uint8Array): string {
  const text = decode(bytes);
  if (text.includes('\0')) throw new Error(NO_TEXT);
  return text;
}

function decode(bytes: Uint8Array): string {
  const [first, second, third] = bytes;
  if (first === 0xff && second === 0xfe) return new TextDecoder('utf-16le').decode(bytes);
  if (first === 0xfe && second === 0xff) return new TextDecoder('utf-16be').decode(bytes);
  const text = new TextDecoder().decode(bytes);
  const isMarked = first === 0xef && second === 0xbb && third === 0xbf;
  if (isMarked || isUtf8(bytes) || isMostlyWhole(text)) return text;
  return Buffer.from(bytes)
    .toString('latin1')
    .replace(/[\x80-\x9f]/g, (sign) => WINDOWS_SIGNS[sign.charCodeAt(0) - 0x80]!);
}

/** A few damaged signs are no reason to misread all others: only letters like "ö" tell the two apart. */
function isMostlyWhole(text: string): boolean {
  const letters = text.replace(/[\0-\x7f]+/g, '');
  return letters.replaceAll('\ufffd', '').length * 2 >= letters.length;
}

const NO_TEXT =
  'This file is no CSV file, whatever its name says, or was saved in a way that can\'t be read. Save it as "CSV UTF-8" in your spreadsheet program, and pick it again.';
