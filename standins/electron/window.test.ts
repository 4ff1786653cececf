import { readFileSync } from 'node:fs';
import { createServer, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';
import type { BrowserWindow as ElectronWindow } from 'electron';
import { chromium } from 'playwright-core';
import { afterAll, beforeAll, describe, expect, test, vi } from 'vitest';
import { newFolder } from '../../bridge/shared/folder-fixture';
import { closeBrowser } from './browser';
import { ensureDisplay, type VirtualDisplay } from './display';
import { app, BrowserWindow, clipboard, dialog, ipcMain, protocol, session } from './index';
import { windowSystem } from './screen';
import { words, X11Connection } from './x11-connection';

/**
 * Serves twice: as the preload script of the windows, and as the file on disk that the open
 * dialog's test chooses.
 */
const preload = join(import.meta.dirname, 'preload-fixture.cjs');
const data = newFolder('electron-stand-in');
const pages: Record<string, string> = {
  '/': '<title>First</title><a id="away" href="/away">Away</a><a id="out" href="https://example.test/" target="_blank">Out</a>',
  '/away': '<title>Away</title>',
};

let display: VirtualDisplay | undefined;
let server: Server;
let base: string;
let window: ElectronWindow;
/**
 * Evaluates code in the page of whichever window is current. The type is only a cast, so nothing
 * checks the value. Scripts that would otherwise end in a function or a navigation end in `0` to
 * give back a plain number.
 */
const run = <T>(code: string) => window.webContents.executeJavaScript(code) as Promise<T>;
/**
 * Call this before the action that causes the event, or it may be missed. The promise holds all
 * listener arguments, with the event object at index 0 and the details from index 1.
 */
const event = (name: string) =>
  new Promise<unknown[]>((resolve) =>
    window.webContents.once(name as 'did-navigate', (...args) => resolve(args)),
  );

beforeAll(async () => {
  display = await ensureDisplay();
  // The folder must be known before the browser starts, because a later test reads the debugging
  // port from a file below it.
  app.setPath('userData', data);
  // Port 0 lets the browser pick a free port, which it then writes to `DevToolsActivePort`.
  app.commandLine.appendSwitch('remote-debugging-port', '0');
  server = createServer(({ url }, response) => {
    // The redirect gives the `will-redirect` test its case: the page asks for `/moved`, but the
    // address reported is `/away`.
    if (url === '/moved') response.writeHead(302, { location: '/away' }).end();
    else response.setHeader('content-type', 'text/html').end(pages[url ?? '']);
  }).listen(0, '127.0.0.1');
  protocol.handle('media', (request) => {
    const svg = '<svg xmlns="http://www.w3.org/2000/svg" width="7" height="5"/>';
    const found = request.url.includes('picture');
    return new Response(found ? svg : 'Not found', {
      status: found ? 200 : 404,
      headers: { 'content-type': 'image/svg+xml' },
    });
  });
  // As on macOS: without a listener, the last window would end the test with the application.
  app.on('window-all-closed', () => {});
  await app.whenReady();
  base = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
  window = new BrowserWindow({
    x: 100,
    y: 50,
    width: 600,
    height: 700,
    webPreferences: { preload },
  }) as unknown as ElectronWindow;
  await window.loadURL(`${base}/`);
});

afterAll(async () => {
  // The browser goes first, since it still uses both the server and the display.
  await closeBrowser();
  server.close();
  display?.close();
});

describe('the bridge', () => {
  test('carries dates, bytes and absent values both ways, and refuses functions', async () => {
    // The handler returns its arguments without the event, so a single call tests both directions:
    // the spy records what arrived, and the page examines what came back.
    const seen = vi.fn((_event, ...args) => args);
    ipcMain.handle('echo', seen);
    // The page does the type checks itself and returns only booleans, numbers and arrays, so the
    // result doesn't depend on how `executeJavaScript` carries dates or maps. A length of 2 shows
    // that `null` and `undefined` both kept their places in the list.
    const answer = await run(`api.invoke('echo', new Date(5), new Uint8Array([1, 255]), undefined,
        { list: [null, undefined], map: new Map([['a', 1n]]) })
      .then(([date, bytes, absent, record]) => [date instanceof Date && date.getTime(),
        bytes instanceof Uint8Array && [...bytes], absent === undefined,
        'list' in record && record.list.length, record.map.get('a') === 1n])`);
    expect(answer).toEqual([5, [1, 255], true, 2, true]);
    expect(seen.mock.calls[0]!.slice(1)).toEqual([
      new Date(5),
      new Uint8Array([1, 255]),
      undefined,
      { list: [null, undefined], map: new Map([['a', 1n]]) },
    ]);
    const refusal = run(`api.invoke('echo', () => 1)`);
    await expect(refusal).rejects.toThrow('An object could not be cloned.');
  });

  test("tells a handler's error, and a missing handler, in Electron's words", async () => {
    vi.spyOn(console, 'error').mockImplementation(() => {});
    ipcMain.handle('fails', () => {
      throw new TypeError('No such lead');
    });
    // The rejection is caught inside the page, so the text compared is the one that page code
    // would see.
    const message = (channel: string) =>
      run(`api.invoke('${channel}').catch((error) => error.message)`);
    expect(await message('fails')).toBe(
      "Error invoking remote method 'fails': TypeError: No such lead",
    );
    expect(await message('nothing')).toBe(
      "Error invoking remote method 'nothing': Error: No handler registered for 'nothing'",
    );
    vi.restoreAllMocks();
  });

  test('delivers events in order until the page stops listening', async () => {
    // `heard` and `stop` are assigned without a declaration, which makes them globals that the
    // later scripts can still reach.
    await run(`heard = []; stop = api.on('news', (value) => heard.push(value)); 0`);
    window.webContents.send('news', 1);
    window.webContents.send('news', { two: new Date(2) });
    // Waiting here makes sure that the page has unsubscribed before 3 is sent; 3 must then be
    // absent from the list.
    await run('stop()');
    window.webContents.send('news', 3);
    expect(await run('JSON.stringify(heard)')).toBe('[1,{"two":"1970-01-01T00:00:00.002Z"}]');
  });

  test('is there before the page runs, frozen, and hides the preload from it', async () => {
    // `typeof` gives `'undefined'` for a name that doesn't exist instead of throwing, so hidden
    // names can be probed directly.
    expect(
      await run(`[Object.isFrozen(api), typeof require, typeof ipcRenderer, typeof preloadOnly]`),
    ).toEqual([true, 'undefined', 'undefined', 'undefined']);
  });

  test('names the frame a message comes from', async () => {
    // The listener is in place before the page sends. It compares frames by identity, so
    // `senderFrame` must be the very object that `mainFrame` returns.
    const sender = new Promise<unknown[]>((resolve) =>
      ipcMain.once('hello', ({ senderFrame }) =>
        resolve([senderFrame === window.webContents.mainFrame, senderFrame?.url]),
      ),
    );
    await run(`api.send('hello')`);
    expect(await sender).toEqual([true, `${base}/`]);
  });
});

describe('the page', () => {
  test('gets what the application serves at its own scheme', async () => {
    // Both outcomes resolve, so a failed image yields `'error'` rather than a rejected script.
    const load = (name: string) =>
      run(`new Promise((resolve) => {
        const image = new Image();
        image.onload = () => resolve([image.naturalWidth, image.naturalHeight]);
        image.onerror = () => resolve('error');
        image.src = 'media://${name}.svg';
      })`);
    expect(await load('picture')).toEqual([7, 5]);
    expect(await load('missing')).toBe('error');
  });

  test('goes only where the application lets it, redirected or not', async () => {
    const refuse = (event: { preventDefault(): void }) => event.preventDefault();
    for (const [name, address] of [
      ['will-navigate', `${base}/away`],
      ['will-redirect', `${base}/away`],
    ] as const) {
      // Two one-time listeners hear the same event: this one records the address, the next one
      // cancels. Neither is left over for the click after the loop, which is therefore allowed
      // through.
      const asked = event(name);
      window.webContents.once(name as 'will-navigate', refuse);
      const target = name === 'will-redirect' ? '/moved' : '/away';
      await run(`location.href = '${target}'; 0`);
      expect((await asked)[1]).toBe(address);
      expect(await run('document.title')).toBe('First');
    }
    const arrived = event('did-finish-load');
    await run(`document.getElementById('away').click()`);
    await arrived;
    expect(window.webContents.getURL()).toBe(`${base}/away`);
    await window.loadURL(`${base}/`);
  });

  test('opens no window by itself: the application is asked', async () => {
    const asked: string[] = [];
    window.webContents.setWindowOpenHandler(({ url }) => {
      asked.push(url);
      return { action: 'deny' };
    });
    await run(`document.getElementById('out').click(); window.open('mailto:a@example.test')`);
    // The handler may be told after the script has returned, hence the polling. The order of the
    // addresses counts too.
    await expect.poll(() => asked).toEqual(['https://example.test/', 'mailto:a@example.test']);
    expect(BrowserWindow.getAllWindows()).toHaveLength(1);
  });

  test('has the permissions that the application gives it', async () => {
    // This check allows `media` as a whole and refuses `geolocation`. The request handler below
    // tells the microphone from the camera: it agrees only when the first media type is `audio`.
    session.defaultSession.setPermissionCheckHandler((_, permission) => permission === 'media');
    session.defaultSession.setPermissionRequestHandler((_contents, _permission, answer, details) =>
      answer('mediaTypes' in details && details.mediaTypes?.[0] === 'audio'),
    );
    // Loads the page anew with both handlers in place.
    await window.loadURL(`${base}/`);
    const state = (name: string) =>
      run(`navigator.permissions.query({ name: '${name}' }).then(({ state }) => state)`);
    await expect.poll(() => state('microphone')).toBe('granted');
    expect(await state('camera')).toBe('denied');
    expect(await state('geolocation')).toBe('denied');
  });

  test('captures only what the application grants', async () => {
    // Gives the sorted kinds of the tracks, or the error's name on refusal. Each track is stopped
    // as it is listed, so no capture outlives the test.
    const capture = () =>
      run(`navigator.mediaDevices.getDisplayMedia({ video: true, audio: true })
        .then((stream) => stream.getTracks().map((track) => (track.stop(), track.kind)).sort(),
          (error) => error.name)`);
    session.defaultSession.setDisplayMediaRequestHandler((_, answer) => answer(null));
    expect(await capture()).toBe('NotAllowedError');
    // Grants the asking frame itself as the picture and the system's sound as the audio, so one
    // track of each kind must arrive.
    session.defaultSession.setDisplayMediaRequestHandler(({ frame }, answer) =>
      answer({ video: frame!, audio: 'loopback' }),
    );
    expect(await capture()).toEqual(['audio', 'video']);
  });

  test('finds in the clipboard what the application put there', async () => {
    // The accented letter and the curly quotes would expose a wrong text encoding on the way.
    await clipboard.writeText('Zoë’s “list”');
    await run(`document.body.append(field = document.createElement('textarea')); field.focus()`);
    await window.webContents.executeJavaScript('0');
    const contents = window.webContents as unknown as {
      command(method: string, params: object): Promise<unknown>;
    };
    // Modifier 2 is Ctrl in the DevTools protocol. `commands` names the editing action that goes
    // with the key.
    const paste = { type: 'keyDown', key: 'v', modifiers: 2, commands: ['paste'] };
    await contents.command('Input.dispatchKeyEvent', paste);
    expect(await run('field.value')).toBe('Zoë’s “list”');
  });

  test('that cannot be reached is reported', async () => {
    // Listening on port 0 and then closing gives an address where nothing answers, so the
    // connection is refused.
    const closed = createServer().listen(0, '127.0.0.1');
    await new Promise((resolve) => closed.once('listening', resolve));
    const address = `http://127.0.0.1:${(closed.address() as AddressInfo).port}/`;
    await new Promise((resolve) => closed.close(resolve));
    const failed = event('did-fail-load');
    await expect(window.loadURL(address)).rejects.toMatchObject({
      code: 'ERR_CONNECTION_REFUSED',
      errno: -102,
    });
    // Index 0 is the event object; the slice keeps the code, the description and the address.
    expect((await failed).slice(1, 4)).toEqual([-102, 'ERR_CONNECTION_REFUSED', address]);
    await window.loadURL(`${base}/`);
  });
});

describe('the window', () => {
  const place = () => run('[innerWidth, innerHeight, screenX, screenY]');

  test('is where the application puts it, and comes back from hiding and full size', async () => {
    expect(await place()).toEqual([600, 700, 100, 50]);
    window.maximize();
    await expect.poll(() => run('innerWidth')).toBeGreaterThan(1000);
    window.unmaximize();
    // Only `x` and `width` are given, so y must stay 50 and the height 700, as they were before
    // maximizing.
    window.setBounds({ x: 200, width: 500 });
    await expect.poll(place).toEqual([500, 700, 200, 50]);
    window.hide();
    window.show();
    await expect.poll(place).toEqual([500, 700, 200, 50]);
  });

  test('asks its user questions, and for files, and waits for the answers', async () => {
    const [port] = readFileSync(join(data, 'chromium', 'DevToolsActivePort'), 'utf8').split('\n');
    const driver = await chromium.connectOverCDP(`http://127.0.0.1:${port}`);
    // Dialogs appear as browser pages and are found by their title. Throwing makes `waitFor` try
    // again, for up to 30 seconds.
    const question = (title: string) =>
      vi.waitFor(async () => {
        for (const page of driver.contexts()[0]!.pages())
          if ((await page.title()) === title) return page;
        throw new Error('The question is not there yet');
      }, 30_000);

    // Not awaited here, because the promise settles only once the button is clicked. The response
    // is the button's index: `Yes` is 1.
    const answer = dialog.showMessageBox({ message: 'Sure?', buttons: ['No', 'Yes'], cancelId: 0 });
    await (await question('Sure?')).getByRole('button', { name: 'Yes' }).click();
    expect((await answer).response).toBe(1);

    const opened = dialog.showOpenDialog({ title: 'Open', properties: ['openFile'] });
    const open = await question('Open');
    // The driver's own way makes a file in memory; the user's choice is one on the disk.
    const devTools = await open.context().newCDPSession(open);
    // Evaluating `input` yields a handle to the page's file field, whose `objectId` tells the next
    // command where to put the file.
    const { result } = await devTools.send('Runtime.evaluate', { expression: 'input' });
    const choice = { files: [preload], objectId: result.objectId };
    await devTools.send('DOM.setFileInputFiles', choice);
    await open.getByRole('button', { name: 'Open', exact: true }).click();
    expect(await opened).toEqual({ canceled: false, filePaths: [preload] });

    const filters = [{ name: 'Skill', extensions: ['skill'] }];
    const saved = dialog.showSaveDialog({ title: 'Save', filters });
    const save = await question('Save');
    // The name is typed without an extension; the filter must add it, turning `mine` into
    // `mine.skill`.
    await save.getByLabel('File').fill(join(data, 'mine'));
    await save.getByRole('button', { name: 'Save' }).click();
    expect(await saved).toEqual({ canceled: false, filePath: join(data, 'mine.skill') });
    // This ends the driver's connection, while the browser and the window stay for the next test.
    await driver.close();
  });

  test('stays when the application cancels its closing, and goes when it does not', async () => {
    const lastClosed = new Promise<void>((resolve) => app.once('window-all-closed', resolve));
    // The listener cancels one closing only, so the second press meets no objection.
    const cancelled = new Promise<void>((resolve) =>
      window.once('close', (event) => {
        event.preventDefault();
        resolve();
      }),
    );
    await closeAsUser();
    await cancelled;
    expect(await run('document.title')).toBe('First');
    await closeAsUser();
    await lastClosed;
    expect(window.isDestroyed()).toBe(true);
  });

  test('can be opened anew after the last one has closed', async () => {
    // Replaces the shared variable, so `run` now speaks to the new window. `Awayobject` is the
    // title `Away` joined to `typeof api`, which proves that the preload ran again.
    window = new BrowserWindow({ webPreferences: { preload } }) as unknown as ElectronWindow;
    await window.loadURL(`${base}/away`);
    expect(await run('document.title + typeof api')).toBe('Awayobject');
  });
});

test('what it does not hold is named', () => {
  // A missing member must fail with its own name in the message, and an event that is never
  // emitted must fail on subscribing instead of staying silent.
  expect(() => (app as unknown as { moveToFolder(): void }).moveToFolder()).toThrow(
    /has no app\.moveToFolder/,
  );
  expect(() => window.on('will-resize', () => {})).toThrow(/never emits "will-resize"/);
});

/** What a window manager sends when the first window's close button is pressed. */
async function closeAsUser(): Promise<void> {
  const x11 = (await X11Connection.open())!;
  const id = (await windowSystem()!.find('w1'))!;
  const atom = async (name: string) => {
    // The name's length is a 16-bit number, so one byte is enough for these short names; the two
    // bytes after it are padding.
    const head = Buffer.from([name.length, 0, 0, 0]);
    return (await x11.ask(16, 0, Buffer.concat([head, Buffer.from(name)])))!.readUInt32LE(8);
  };
  // The first word packs event type 33, a client message, with format 32 in the second byte. With
  // the four zeros added below, the event fills the 32 bytes that the protocol requires.
  const message = [33 | (32 << 8), id, await atom('WM_PROTOCOLS'), await atom('WM_DELETE_WINDOW')];
  x11.send(25, 0, words(id, 0, ...message, 0, 0, 0, 0));
}
