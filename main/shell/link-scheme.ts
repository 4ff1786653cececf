import { resolve } from 'node:path';
import { app } from 'electron';
import { focusMainWindow } from './window';

const PROTOCOL = 'tindral';

/** Links that come before the application can act on them. */
const early: string[] = [];
let open = (link: string): void => void early.push(link);

/**
 * Takes the single-instance lock. Answers true when another instance holds it; that one then hears
 * of this launch, acts on the link among its arguments and comes to the front.
 */
export function setupSingleInstance(): boolean {
  if (!app.requestSingleInstanceLock()) return true;
  app.on('second-instance', (_event, args) => {
    const link = args.find((argument) => argument.startsWith(`${PROTOCOL}://`));
    if (link) open(link);
    focusMainWindow();
  });
  return false;
}

/** Makes this application the system's handler of its links. */
export function registerProtocol(): void {
  const script = process.argv[1];
  if (app.isPackaged) app.setAsDefaultProtocolClient(PROTOCOL);
  else if (script) app.setAsDefaultProtocolClient(PROTOCOL, process.execPath, [resolve(script)]);

  // macOS may deliver the link that launched the application before it is ready.
  app.on('open-url', (event, url) => {
    event.preventDefault();
    open(url);
  });
}

/** Hands links over from now on, first those that came early. */
export function onLink(handler: (link: string) => void): void {
  open = handler;
  early.splice(0).forEach(handler);
}
