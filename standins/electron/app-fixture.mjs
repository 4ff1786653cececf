/*
 * Prints a word at each step of an application with one window, so its output shows the order of
 * events. A second instance says so and quits.
 */
import { app, BrowserWindow } from 'electron';

const say = (...words) => console.log(words.join(' '));

if (!app.requestSingleInstanceLock()) {
  say('second');
  app.quit();
} else {
  app.on('second-instance', (_event, argv) => say('launched', argv.at(-1)));
  for (const name of ['before-quit', 'will-quit', 'quit']) app.on(name, () => say(name));
  app.on('window-all-closed', () => app.quit());
  app.whenReady().then(async () => {
    const window = new BrowserWindow();
    window.on('closed', () => say('closed'));
    await window.loadURL('data:text/html,Hello');
    say('shown');
  });
}
