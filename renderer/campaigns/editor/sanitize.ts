import DOMPurify from 'dompurify';

const ALLOWED_TAGS = ['p', 'br', 'strong', 'b', 'em', 'i', 'u', 's', 'strike', 'a'].concat([
  'ul',
  'ol',
  'li',
  'h1',
  'h2',
  'h3',
  'blockquote',
  'hr',
  'span',
  'div',
]);
const ALLOWED_ATTR = ['href', 'title', 'rel'];
/** Web and mail addresses, and those without a scheme. */
const ALLOWED_URI_REGEXP = /^(?:(?:https?|mailto):|[^a-z]|[a-z+.-]+(?:[^a-z+.\-:]|$))/i;

/** The HTML of an e-mail with nothing in it but text, its look and harmless links. */
export function sanitize(html: string): string {
  return DOMPurify.sanitize(html, {
    ALLOWED_TAGS,
    ALLOWED_ATTR,
    ALLOWED_URI_REGEXP,
    ALLOW_DATA_ATTR: false,
    ALLOW_ARIA_ATTR: false,
  });
}

export const isSafeAddress = (address: string): boolean => ALLOWED_URI_REGEXP.test(address);

/** A link as it works in a mail: a bare host or mail address gets its scheme. */
export function linkAddress(typed: string): string {
  const address = typed.trim();
  if (/^[a-z0-9-]+(\.[a-z0-9-]+)+(:\d+)?([/?#]|$)/i.test(address)) return `https://${address}`;
  return /^[^\s@:/{]+@[^\s@:/]+$/.test(address) ? `mailto:${address}` : address;
}
