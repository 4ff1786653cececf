/** A web address that is safe to open; sources are often named without their scheme. */
export function safeHttpHref(text: string): string | null {
  const url = parse(text);
  return url && /^https?:$/.test(url.protocol) ? url.href : null;
}

/** The host of an address, without its "www.". */
export function hostnameOf(text: string): string {
  return parse(text)?.hostname.replace(/^www\./, '') ?? '';
}

function parse(text: string): URL | null {
  const address = /^[a-z]+:\/\//i.test(text) ? text : `https://${text}`;
  return URL.canParse(address) ? new URL(address) : null;
}
