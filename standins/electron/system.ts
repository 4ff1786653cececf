import { spawn } from 'node:child_process';
import { appendFileSync, existsSync } from 'node:fs';
import { dirname } from 'node:path';
import type { Clipboard, DesktopCapturer, PowerMonitor, Shell, SystemPreferences } from 'electron';
import { BrowserWindow } from './browser-window';
import { PlatformObject } from './emitter';
import { strict } from './strict';

/** Hands an address or a file to whatever the desktop opens it with. */
function openWithDesktop(target: string): Promise<void> {
  const opener = process.platform === 'darwin' ? 'open' : 'xdg-open';
  return new Promise((resolve, reject) => {
    const child = spawn(opener, [target], { stdio: 'ignore', detached: true });
    child.on('error', () => reject(new Error(`Failed to open: ${target}`)));
    child.on('spawn', () => {
      child.unref();
      resolve();
    });
  });
}

export const shell = strict<Shell>('shell', {
  async openExternal(url: string) {
    const { href, protocol } = new URL(url);
    if (!['https:', 'http:', 'mailto:'].includes(protocol))
      throw new Error(`The Electron stand-in doesn't open ${protocol} addresses`);
    // For tests: what would have been opened, one address a line.
    const log = process.env.TINDRAL_OPEN_EXTERNAL_LOG;
    if (log) appendFileSync(log, `${href}\n`);
    else await openWithDesktop(href);
  },
  async openPath(path: string) {
    if (!existsSync(path)) return `${path} doesn't exist`;
    return openWithDesktop(path).then(
      () => '',
      (error: Error) => error.message,
    );
  },
  showItemInFolder(path: string) {
    const log = process.env.TINDRAL_OPEN_EXTERNAL_LOG;
    if (log) appendFileSync(log, `${dirname(path)}\n`);
    else openWithDesktop(dirname(path)).catch((error: Error) => console.error(error.message));
  },
});

export const clipboard = strict<Clipboard>('clipboard', {
  async writeText(text: string) {
    const [window] = BrowserWindow.getAllWindows();
    await window?.webContents.command('Runtime.evaluate', {
      expression: copyScript(text),
      userGesture: true,
    });
  },
});

/** Copies through the page's own copy event, which no permission and no focus stands before. */
const copyScript = (text: string) => `{
  const copy = (event) => {
    event.clipboardData.setData('text/plain', ${JSON.stringify(text)});
    event.preventDefault();
    event.stopImmediatePropagation();
  };
  window.addEventListener('copy', copy, { capture: true, once: true });
  document.execCommand('copy');
  window.removeEventListener('copy', copy, { capture: true });
}`;

const checkEvery = 5000;

/** Notices a sleep by the gap that it leaves between two clocks, one of which stands still. */
class PowerMonitorStandIn extends PlatformObject {
  constructor() {
    super('powerMonitor', ['resume']);
    this.once('newListener', () => {
      const gap = () => Date.now() - performance.now();
      let last = gap();
      setInterval(() => {
        const slept = gap() - last > checkEvery;
        last = gap();
        if (slept) this.emit('resume');
      }, checkEvery).unref();
    });
  }
}

export const powerMonitor = new PowerMonitorStandIn() as unknown as PowerMonitor;

/** Only macOS keeps these; elsewhere Electron says "granted" too. */
export const systemPreferences = strict<SystemPreferences>('systemPreferences', {
  getMediaAccessStatus: () => 'granted',
  askForMediaAccess: async () => true,
  isTrustedAccessibilityClient: () => true,
});

/** Only macOS is asked for pictures of its screens. */
export const desktopCapturer = strict<DesktopCapturer>('desktopCapturer', {
  getSources: async () => [],
});
