const ALLOWED_SCHEMES = ['http', 'https', 'mailto', 'tel'];

/** Empties every address that a reply has no business pointing to. */
export function markdownUrlTransform(url: string): string {
  if (url.startsWith('tindral://')) return url;
  const colon = url.indexOf(':');
  if (colon < 0) return url;
  return ALLOWED_SCHEMES.includes(url.slice(0, colon).toLowerCase()) ? url : '';
}

export type InAppLinkTarget =
  { kind: 'tab'; tab: string } | { kind: 'dataset' | 'campaign'; id: string };

/** Where a link inside the application leads. */
export function parseInAppLink(href: string): InAppLinkTarget | undefined {
  const [, kind, name] = /^tindral:\/\/(tab|dataset|campaign)\/([\w-]+)\/?$/.exec(href) ?? [];
  if (!kind || !name) return undefined;
  return kind === 'tab' ? { kind, tab: name } : { kind: kind as 'dataset' | 'campaign', id: name };
}
