import { hostOf } from '../../app/addresses';
/** A web address that is safe to open; sources are often named without their scheme. */
export function safeHttpHref(text: string): string | null {
  const address = withScheme(text);
  if (!URL.canParse(address)) return null;
  const { protocol, href } = new URL(address);
  return /^https?:$/.test(protocol) ? href : null;
}

/** The host of an address, without its "www.". */
export function hostnameOf(text: string): string {
  return hostOf(withScheme(text)) ?? '';
}

const withScheme = (text: string) => (/^[a-z]+:\/\//i.test(text) ? text : `https://${text}`);
