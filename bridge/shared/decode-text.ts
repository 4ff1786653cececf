import { isUtf8 } from 'node:buffer';

/** What Windows-1252 has where Latin-1 has control characters; Node's own decoder leaves those. */
const WINDOWS_SIGNS = '€\x81‚ƒ„…†‡ˆ‰Š‹Œ\x8dŽ\x8f\x90‘’“”•–—˜™š›œ\x9džŸ';

/** Spreadsheets save in UTF-8, in UTF-16 with a mark at the beginning, or as Windows always did. */
export function decodeText(bytes: Uint8Array): string {
  const [first, second, third] = bytes;
  if (first === 0xff && second === 0xfe) return new TextDecoder('utf-16le').decode(bytes);
  if (first === 0xfe && second === 0xff) return new TextDecoder('utf-16be').decode(bytes);
  const text = new TextDecoder().decode(bytes);
  if (isUtf8(bytes)) return text;
  const isMarked = first === 0xef && second === 0xbb && third === 0xbf;
  const isMixed = isMarked || isMostlyWhole(text);
  return Buffer.from(bytes)
    .toString('latin1')
    .replace(isMixed ? UTF8_OR_SIGN : /[\x80-\x9f]/g, (found) =>
      found.length > 1
        ? new TextDecoder().decode(Buffer.from(found, 'latin1'))
        : WINDOWS_SIGNS[found.charCodeAt(0) - 0x80]!,
    );
}

/** Letters in UTF-8, byte by byte, or one that only Windows-1252 can explain. */
const UTF8_OR_SIGN =
  /(?:[\xc2-\xdf][\x80-\xbf]|[\xe0-\xef][\x80-\xbf]{2}|[\xf0-\xf4][\x80-\xbf]{3})+|[\x80-\x9f]/g;

/** A few others are no reason to misread all of them: only letters like "ö" tell the two apart. */
function isMostlyWhole(text: string): boolean {
  const letters = text.replace(/[\0-\x7f]+/g, '');
  return letters.replaceAll('\ufffd', '').length * 2 >= letters.length;
}
