import { shell } from 'electron';

/** Hands an address to the system's program for it. One of another scheme is refused with a log line. */
export async function openOutside(
  url: string,
  schemes: string[],
  openExternal: (url: string) => Promise<void> = shell.openExternal,
): Promise<void> {
  let protocol: string;
  try {
    ({ protocol } = new URL(url));
  } catch {
    console.warn(`Blocked opening invalid URL: ${url}`);
    return;
  }
  if (schemes.includes(protocol)) await openExternal(url);
  else console.warn(`Blocked opening URL with disallowed protocol: ${protocol}`);
}
