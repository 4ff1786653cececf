import { isUtf8 } from 'node:buffer';

/** What Windows-1252 has where Latin-1 has control characters; Node's own decoder leaves those. */
const WINDOWS_SIGNS = '€\x81‚ƒ„…†‡ˆ‰Š‹Œ\x8dŽ\x8f\x90‘’“”•–—˜™š›œ\x9džŸ';

/** Spreadsheets save in UTF-8, in UTF-16 with a mark at the beginning, or as Windows always did. */
export function decodeText(bytes: Uint8Array): string {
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
