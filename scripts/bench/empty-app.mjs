// An application that does nothing but open a window: what the platform itself takes.
import { fileURLToPath } from 'node:url';
import { app, BrowserWindow } from 'electron';

app.commandLine.appendSwitch('remote-debugging-port', process.env.TINDRAL_CDP_PORT ?? '9222');
app.whenReady().then(() => {
  const window = new BrowserWindow({ width: 600, height: 800 });
  window.loadFile(fileURLToPath(new URL('./empty.html', import.meta.url)));
});
app.on('window-all-closed', () => app.quit());
