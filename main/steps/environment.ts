import { app, session } from 'electron';
import { registerMediaProtocol } from '../agent/media/media-scheme';
import { loadEnvFile } from '../backend/environment';
import { setDockIcon, stayInDock } from '../shell/dock';
import { getMainWindow } from '../shell/window';

const PROXY_VARIABLES = [
  'http_proxy',
  'https_proxy',
  'HTTP_PROXY',
  'HTTPS_PROXY',
  'ALL_PROXY',
  'all_proxy',
];

export function prepareEnvironment(): void {
  registerMediaProtocol();
  answerDisplayCapture();
  app.setName('Tindral Assistant');
  if (!app.isPackaged) setDockIcon();
  // A proxy meant for the terminal must not carry the user's calls; a settings file may name one.
  for (const name of PROXY_VARIABLES) delete process.env[name];
  loadEnvFile();
}

/** A recording hears what the computer plays: the main window may capture itself with that sound. */
function answerDisplayCapture(): void {
  session.defaultSession.setDisplayMediaRequestHandler((request, answer) => {
    const window = getMainWindow();
    const frame = request.frame;
    if (!frame || !window || window.isDestroyed() || frame !== window.webContents.mainFrame) {
      return answer(null);
    }
    answer({ video: frame, audio: 'loopback' });
    setTimeout(() => {
      stayInDock();
      const current = getMainWindow();
      if (current && !current.isDestroyed()) current.showInactive();
    }, 200);
  });
}
